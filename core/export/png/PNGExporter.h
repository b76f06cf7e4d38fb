#pragma once

#include <cstddef>
#include <string>
#include <vector>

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

// The picture of an artboard, without its reference images. Throws PNGExportError and Cancelled.
PNGExportResult export_(const ArtboardArtwork&, const PNGExportOptions&, const Task&);

}  // namespace PNGExporter

}  // namespace zerafin
