#pragma once

#include <cstddef>
#include <filesystem>
#include <string>
#include <vector>

#include "core/export/ExportFileWriter.h"
#include "core/export/png/PNGExportError.h"
#include "core/export/png/PNGExportOptions.h"
#include "core/model/ArtboardArtwork.h"
#include "platform/base/Data.h"
#include "platform/files/Task.h"

namespace zerafin {

struct PNGExportResult {
    Data data;  // the whole file
    int width = 0, height = 0;
    std::vector<std::string> warnings;  // sentences for the user, sorted
};

namespace PNGExporter {

inline constexpr std::size_t maximumBytes = 128 << 20;

// The picture of an artboard, without its reference images. On any thread. Throws PNGExportError
// and Cancelled.
PNGExportResult export_(const ArtboardArtwork&, const PNGExportOptions&, const Task&);

// In the place of any file that is there. Fails as ExportFileWriter does.
void write(const PNGExportResult&, const std::filesystem::path& destination,
           const ExportFileWriter::Paths& protecting);
// All of them or none; nothing that exists is replaced.
void writeBatch(const std::vector<ExportFileWriter::Output>&,
                const ExportFileWriter::Paths& protecting);

}  // namespace PNGExporter

}  // namespace zerafin
