/*
 * Turns model values into the text of an SVG document: numbers, matrices, colours, path data and
 * fills. A solid paint is written in place by paintAttributes, while a gradient goes through
 * defineGradient, which appends an element to state.definitions and is then referred to by its
 * number. SVGWriterState also collects the warnings and the colour ramps already written, so the
 * calls for one document have to share one state. A colour that can't be converted or a point that
 * isn't finite ends in SVGExportError.
 */
#include "core/export/svg/SVGValues.h"

#include <algorithm>
#include <cmath>

#include "core/export/svg/SVGExporter.h"
#include "core/render/GradientRenderer.h"
#include "platform/base/NumberText.h"
#include "platform/base/Text.h"

namespace zerafin {
namespace {

using SVGExporter::number;

// Takes components from 0 to 1 and leaves out the fourth, as opacity travels in attributes of its
// own.
std::string colorText(const std::array<double, 4>& sRGB) {
    const auto percent = [&](int i) { return number(sRGB[i] * 100) + "%"; };
    return "rgb(" + percent(0) + "," + percent(1) + "," + percent(2) + ")";
}

std::string stopElements(const ColorRamp& ramp) {
    std::string text;
    for (const ColorRamp::Stop& stop : ramp.stops()) {
        text += "<stop offset=\"" + number(stop.location) + "\" stop-color=\"" +
                colorText(stop.components) + "\" stop-opacity=\"" + number(stop.alpha) + "\"/>\n";
    }
    return text;
}

// Where the gradient lies, in the unit box of what is painted.
std::string placeAttributes(const GradientPaint& gradient) {
    const auto attribute = [](const char* name, double value) {
        return " " + std::string(name) + "=\"" + number(value) + "\"";
    };
    const Point start = gradient.start, end = gradient.end;
    if (gradient.kind == GradientPaint::Kind::linear)
        return attribute("x1", start.x) + attribute("y1", start.y) + attribute("x2", end.x) +
               attribute("y2", end.y);
    // The matrix in defineGradient stretches y by the aspect, so y is divided by it here and the
    // circle becomes an ellipse around the true centre. With aspect 2, start (0.5, 0.5) and end
    // (0.5, 1), cy and r are both 0.25; stretched, they are 0.5 again and the ellipse passes
    // through the end point.
    const double aspect = gradient.radialAspect;
    return attribute("cx", start.x) + attribute("cy", start.y / aspect) +
           attribute("r", std::hypot(end.x - start.x, (end.y - start.y) / aspect));
}

// Adds the definition and gives its number.
int defineGradient(const GradientPaint& gradient, const AffineTransform& transform,
                   const Rect& bounds, SVGWriterState& state) {
    const auto ramp = GradientRenderer::gradient(gradient, SourceColor::Space::sRGB);
    if (!ramp) throw SVGExportError(SVGExportError::colorConversion);
    state.warnings.insert(std::string(title(gradient.interpolation)) +
                          " gradients are approximated by dense managed sRGB stops, including hard "
                          "stops and transparency.");
    if (std::ranges::any_of(gradient.stops,
                            [](const GradientStop& stop) { return stop.color.outsideSRGB(); }))
        state.warnings.insert(
            "Source gradient colors/profiles are converted and gamut mapped to sRGB; native source "
            "values remain intact.");

    const bool isRadial = gradient.kind == GradientPaint::Kind::radial;
    const std::string name = isRadial ? "radialGradient" : "linearGradient";
    // Applied from left to right: aspect, unit box to bounds, then the caller's transform. With
    // minX 10 and a width of 100, x 0.5 lands at 60 before that transform.
    const AffineTransform place =
        AffineTransform::scale(1, isRadial ? gradient.radialAspect : 1)
            .concatenating({bounds.extentX(), 0, 0, bounds.extentY(), bounds.minX(), bounds.minY()})
            .concatenating(transform);
    const int index = ++state.gradientCount;
    state.definitions += "<" + name + " id=\"paint-" + std::to_string(index) +
                         "\" gradientUnits=\"userSpaceOnUse\" gradientTransform=\"" +
                         SVGExporter::matrixText(place) + "\" spreadMethod=\"pad\"" +
                         placeAttributes(gradient);
    // A thousand stops are a hundred kilobytes, so objects of the same colours share them.
    const auto [written, isNew] =
        state.writtenRamps.try_emplace(ramp->stops().data(), *ramp, index);
    // An earlier entry stays as it is, so if gradients 1, 2 and 3 share their stops, both 2 and 3
    // link to paint-1. Position and matrix are already in each start tag, and only the stops are
    // inherited.
    if (isNew)
        state.definitions += ">\n" + stopElements(state.thinsGradients ? ramp->thinned() : *ramp) +
                             "</" + name + ">\n";
    else
        state.definitions += " xmlns:xlink=\"http://www.w3.org/1999/xlink\" xlink:href=\"#paint-" +
                             std::to_string(written->second.second) + "\"/>\n";
    return index;
}

}  // namespace

// Negative zero equals zero as well, so both come out as a plain 0.
std::string SVGExporter::number(double value) {
    return value == 0 ? "0" : numberText(value);
}

std::string SVGExporter::matrixText(const AffineTransform& t) {
    return "matrix(" + number(t.a) + " " + number(t.b) + " " + number(t.c) + " " + number(t.d) +
           " " + number(t.tx) + " " + number(t.ty) + ")";
}

// Going byte by byte suits UTF-8, whose multibyte characters contain no ASCII bytes. Text that is
// already escaped is escaped again.
std::string SVGExporter::escapedXML(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        switch (c) {
            case '&':
                escaped += "&amp;";
                break;
            case '<':
                escaped += "&lt;";
                break;
            case '>':
                escaped += "&gt;";
                break;
            case '"':
                escaped += "&quot;";
                break;
            case '\'':
                escaped += "&apos;";
                break;
            default:
                escaped += c;
        }
    }
    return escaped;
}

// The bytes have to be compared as unsigned: as negative values, those of "é" would count as
// control characters. U+FFFE and U+FFFF are valid UTF-8 but not allowed in XML.
bool SVGExporter::containsNonXMLCharacter(std::string_view text) {
    return !isUTF8(text) ||
           std::ranges::any_of(
               text,
               [](unsigned char c) { return c < ' ' && c != '\t' && c != '\n' && c != '\r'; }) ||
           text.find("\uFFFE") != text.npos || text.find("\uFFFF") != text.npos;
}

Color SVGExporter::outputColor(const SourceColor& color) {
    const auto shown = color.previewColor(SourceColor::Space::sRGB);
    if (!shown) throw SVGExportError(SVGExportError::colorConversion);
    return shown->converted(ColorSpace::sRGB());
}

std::string SVGExporter::pathData(const Path& path) {
    constexpr char letters[] = {'M', 'L', 'Q', 'C', 'Z'};  // by kind
    std::string data;
    for (const PathElement& element : path.elements()) {
        data += letters[element.kind];
        for (int i = 0; i < element.pointCount(); i++) {
            const Point p = element.points[i];
            if (!p.isFinite()) throw SVGExportError(SVGExportError::invalidArtwork);
            data.append(number(p.x)).append(" ").append(number(p.y)).append(" ");
        }
        // Checked after each element, so that a huge path stops soon after the limit and not once
        // it is complete.
        if (data.size() > maximumBytes) throw SVGExportError(SVGExportError::invalidArtwork);
    }
    return data;
}

SVGExporter::ColorValue SVGExporter::colorValue(const SourceColor& color, SVGWriterState& state) {
    const Color shown = outputColor(color);
    if (color.outsideSRGB())
        state.warnings.insert(
            "Colors outside sRGB are gamut mapped or clipped for SVG; native source values and "
            "profiles remain intact.");
    return {colorText(shown.components), color.alpha};
}

// Each call with a gradient adds a definition, even for a paint seen before. An absent paint needs
// an explicit none, since SVG fills with black by default.
std::string SVGExporter::paintAttributes(const Paint& paint, const AffineTransform& transform,
                                         const Rect& bounds, SVGWriterState& state) {
    if (const GradientPaint* gradient = paint.gradient())
        return "fill=\"url(#paint-" +
               std::to_string(defineGradient(*gradient, transform, bounds, state)) + ")\"";
    const SolidPaint* solid = paint.solid();
    if (!solid) return "fill=\"none\"";
    const ColorValue value = colorValue(solid->color, state);
    return "fill=\"" + value.color + "\" fill-opacity=\"" + number(value.opacity) + "\"";
}

}  // namespace zerafin
