#pragma once

#include <cstddef>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/color/SourceColor.h"
#include "core/export/html/HTMLExportError.h"
#include "core/export/svg/SVGExporter.h"
#include "core/model/ArtboardArtwork.h"
#include "platform/base/Data.h"
#include "platform/files/Task.h"

namespace zerafin {

struct HTMLExportOptions {
    using TextPolicy = SVGExportOptions::TextPolicy;

    TextPolicy text = TextPolicy::outlines;
    std::optional<SourceColor> background;  // of every artboard
    // Preserved PDF pages and text that can't be written otherwise become pictures.
    bool allowRasterFallback = false;

    bool operator==(const HTMLExportOptions&) const = default;
};

struct HTMLExportArtboard {
    std::string name;
    ArtboardArtwork artwork;  // what is visible, bottom first
};

struct HTMLExportResult {
    // By path in the folder: "index.html", "styles.css", "export-report.txt" and those in
    // "assets/".
    std::map<std::string, Data> files;
    std::vector<std::string> warnings;  // sentences for the user, sorted
};

// Artboards as a static web page, one below the other, with a style sheet, pictures for what CSS
// can't show, and a report that tells how every object was written. One point is one CSS pixel.
// Only reference images are left out.
namespace HTMLExporter {

inline constexpr std::size_t maximumBytes = 128 << 20;  // of all files
inline constexpr std::size_t maximumFiles = 4096;
inline constexpr double maximumCoordinate = 1'000'000;

// On the main thread. Throws HTMLExportError, Cancelled, and the errors of the SVG and PNG exports
// and of embedding fonts.
HTMLExportResult export_(const std::vector<HTMLExportArtboard>&, const HTMLExportOptions&,
                         const Task&);

// Makes a new folder that is there completely or not at all. It must not contain one of the files
// to protect, the documents that the page was made of. Throws HTMLExportError, Cancelled and the
// errors of the file system.
void write(const HTMLExportResult&, const std::filesystem::path& folder,
           const std::vector<std::filesystem::path>& protecting, const Task&);

}  // namespace HTMLExporter

}  // namespace zerafin
