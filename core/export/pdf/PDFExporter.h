#pragma once

#include <string>
#include <vector>

#include "core/export/pdf/PDFExportError.h"
#include "core/model/ArtboardArtwork.h"
#include "platform/base/Data.h"
#include "platform/files/Task.h"

namespace zerafin {

struct PDFExportResult {
    // The whole document. ExportFileWriter::write() puts it in place and never over a source.
    Data data;
    std::vector<std::string> warnings;  // sentences for the user, sorted
};

namespace PDFExporter {

// A page for each artboard, in their order. Everything stays a vector drawing but pictures, and
// text that mixes coloured glyphs with a gradient. Reference images are drawn where the artwork has
// any; DocumentSession::artworkForExport() leaves them out. On any thread. Throws PDFExportError
// and Cancelled.
PDFExportResult export_(const std::vector<ArtboardArtwork>&, const Task&);

}  // namespace PDFExporter

}  // namespace zerafin
