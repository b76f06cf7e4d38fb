#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/color/SourceColor.h"
#include "core/export/ExportFileWriter.h"
#include "core/export/svg/SVGExportError.h"
#include "core/model/ArtboardArtwork.h"
#include "platform/base/Data.h"
#include "platform/base/EnumText.h"

namespace zerafin {

struct SVGExportOptions {
    enum class Area { artboard, artwork };
    enum class TextPolicy { outlines, live, embedded };
    enum class Scale { standard, blender };  // blender: ten millimetres a point

    Area area = Area::artboard;
    TextPolicy text = TextPolicy::outlines;
    Scale scale = Scale::standard;
    std::optional<SourceColor> background;  // transparent when absent

    bool operator==(const SVGExportOptions&) const = default;
};

// The texts are the titles that the user chooses from, too.
inline constexpr std::pair<SVGExportOptions::Area, std::string_view> svgExportAreaTexts[] = {
    {SVGExportOptions::Area::artboard, "Artboard Bounds"},
    {SVGExportOptions::Area::artwork, "Artwork Bounds"},
};
constexpr const auto& enumTexts(SVGExportOptions::Area) {
    return svgExportAreaTexts;
}

inline constexpr std::pair<SVGExportOptions::TextPolicy, std::string_view> svgTextPolicyTexts[] = {
    {SVGExportOptions::TextPolicy::outlines, "Outline Text"},
    {SVGExportOptions::TextPolicy::live, "Live text (requires fonts)"},
    {SVGExportOptions::TextPolicy::embedded, "Embed Fonts"},
};
constexpr const auto& enumTexts(SVGExportOptions::TextPolicy) {
    return svgTextPolicyTexts;
}

inline constexpr std::pair<SVGExportOptions::Scale, std::string_view> svgExportScaleTexts[] = {
    {SVGExportOptions::Scale::standard, "Standard"},
    {SVGExportOptions::Scale::blender, "Metric"},
};
constexpr const auto& enumTexts(SVGExportOptions::Scale) {
    return svgExportScaleTexts;
}

struct SVGExportResult {
    Data data;
    std::vector<std::string> warnings;  // sentences for the user, sorted
};

// One artboard as one SVG document that needs no other file. Strokes become filled shapes and
// gradients lists of sRGB stops, so that every reader shows what the canvas shows. What can't be
// written faithfully refuses the export. Safe on any thread.
namespace SVGExporter {

inline constexpr std::size_t maximumBytes = 64 << 20;

// Throws SVGExportError and FontEmbeddingError.
SVGExportResult export_(const ArtboardArtwork&, const SVGExportOptions&);

// As ExportFileWriter does it, but refusals are SVGExportError.
void write(const SVGExportResult&, const std::filesystem::path& destination,
           const ExportFileWriter::Paths& protecting, bool replaceExisting = false);
void writeBatch(const std::vector<ExportFileWriter::Output>&,
                const ExportFileWriter::Paths& protecting);

}  // namespace SVGExporter

}  // namespace zerafin
