#pragma once

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "core/color/SourceColor.h"
#include "core/export/svg/SVGExportError.h"
#include "core/model/Paint.h"
#include "platform/base/Geometry.h"
#include "platform/draw/DrawingContext.h"
#include "platform/path/Path.h"

namespace zerafin {

// What one SVG export gathers beside the drawing itself.
struct SVGWriterState {
    bool thinsGradients = false;  // writes only the stops that make a difference
    std::string definitions;
    int gradientCount = 0;
    std::set<std::string> warnings;
    // The gradients whose stops are written, by where their colours are kept.
    std::unordered_map<const ColorRamp::Stop*, std::pair<ColorRamp, int>> writtenRamps;
};

// How values are written in SVG, and some of them in HTML and CSS.
namespace SVGExporter {

// "0", "1.0", "-12.25", "1e-05"
std::string number(double);
std::string matrixText(const AffineTransform&);
// For element content and for values in quotes.
std::string escapedXML(std::string_view);
// Some control characters can't be in an XML file, not even escaped.
bool containsNonXMLCharacter(std::string_view);

// As it is shown in sRGB, within its gamut. Throws SVGExportError::colorConversion.
Color outputColor(const SourceColor&);

// Throws SVGExportError::invalidArtwork.
std::string pathData(const Path&);

struct ColorValue {
    std::string color;
    double opacity;
};
ColorValue colorValue(const SourceColor&, SVGWriterState&);

// The attributes that fill an element. Bounds are those of the painted geometry; the transform
// leads from its coordinates to the element's. Throws SVGExportError::colorConversion.
std::string paintAttributes(const Paint&, const AffineTransform&, const Rect& bounds,
                            SVGWriterState&);

}  // namespace SVGExporter

}  // namespace zerafin
