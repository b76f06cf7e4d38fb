#pragma once

#include <optional>
#include <span>
#include <string>

#include "core/import/PDFImportFont.h"
#include "core/text/NativeText.h"

namespace zerafin {

// The outline of a glyph: empty for a blank one, nothing if it shows something else than an
// outline.
std::optional<Path> provenOutline(const Font&, GlyphID, const AffineTransform& placement = {});

// Why native text would not show what the PDF shows, or nothing if it does. `origins` are where the
// PDF puts its glyphs, in points from the start of the line. Tolerant, it accepts glyphs that look
// the same though their outlines were drawn otherwise.
std::optional<std::string> checkNativeShaping(const NativeText&,
                                              std::span<const PDFImportFont::Glyph>,
                                              std::span<const double> origins, const PDFImportFont&,
                                              bool tolerant);

}  // namespace zerafin
