#pragma once

#include <filesystem>

#include "core/import/IllustratorImportResult.h"

namespace zerafin::IllustratorImporter {

// Reads a PDF-compatible Illustrator file or a PDF file into native documents. A failure is told in
// the result. Run it in a worker: a hostile file may take all the time and memory there is.
IllustratorImportResult prepare(const std::filesystem::path&, bool padArtboards);

}  // namespace zerafin::IllustratorImporter
