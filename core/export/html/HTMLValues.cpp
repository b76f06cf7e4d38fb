/*
 * Writes colours, strings, text and boxes the way CSS and HTML expect them, and decides which
 * objects these can show without an image. The two decisions at the end are also preconditions:
 * code that builds a box or live text relies on what they have tested. The functions keep no
 * state; only the colour conversion adds to a set of warnings that the caller passes in.
 */
#include "core/export/html/HTMLValues.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

#include "core/export/svg/SVGValues.h"
#include "platform/base/Text.h"

namespace zerafin {

using SVGExporter::number;

std::string HTMLExporter::cssColor(const SourceColor& color, std::set<std::string>& warnings) {
    const Color shown = SVGExporter::outputColor(color);
    // Asks the original colour, because the converted one no longer tells.
    if (color.outsideSRGB())
        warnings.insert(
            "Colors outside sRGB are converted to sRGB with gamut mapping or clipping. Native "
            "values remain intact.");
    std::string text = "rgba(";
    // The components run from 0 to 1 and CSS counts to 255, so 0.5 becomes 127.5. Alpha stays as
    // it is.
    for (int i = 0; i < 3; i++) text += number(shown.components[i] * 255) + ",";
    return text + number(shown.alpha) + ")";
}

std::string HTMLExporter::cssString(std::string_view text) {
    const std::u16string units = utf16(text);
    std::string escaped = "\"";
    // Every character becomes a hexadecimal escape, so quotes, backslashes and line breaks can't
    // end the string. The space closes the escape, or a following digit would be read as part of
    // it: "A1" becomes \41 \31 with a space after each.
    for (std::size_t i = 0; i < units.size(); i++) {
        std::uint32_t scalar = units[i];
        // For example, D83D and DE00 give 10000 + F400 + 200 = 1F600. The second half is read
        // without a test, so the pairs must be complete.
        if (scalar >= 0xD800 && scalar < 0xDC00)  // the first half of a pair
            scalar = 0x10000 + ((scalar - 0xD800) << 10) + (units[++i] - 0xDC00);
        char digits[8];
        const auto end = std::to_chars(std::begin(digits), std::end(digits), scalar, 16).ptr;
        escaped.append("\\").append(digits, end).append(" ");
    }
    return escaped + "\"";
}

std::string HTMLExporter::htmlText(std::string_view text) {
    std::string escaped = SVGExporter::escapedXML(text);
    for (std::size_t at = 0; (at = escaped.find('\0', at)) != escaped.npos;)
        escaped.replace(at, 1, "\uFFFD");
    return escaped;
}

std::string HTMLExporter::cssBoxStyle(const DrawingObject& object) {
    const Rect box = object.geometry.bounds();
    const ObjectTransform& t = object.transform;
    // The translation is where the box's corner ends up, not that of the transform. A box at (10,
    // 20) scaled by 2 gets matrix(2,0,0,2,20,40). This needs a transform origin at the element's
    // top left corner.
    const Point place = t.applying(box.origin());
    std::string matrix;
    for (const double entry : {t.a, t.b, t.c, t.d, place.x, place.y})
        matrix += (matrix.empty() ? "" : ",") + number(entry);
    return "width:" + number(box.extentX()) + "px;height:" + number(box.extentY()) +
           "px;opacity:" + number(object.appearance.opacity) + ";transform:matrix(" + matrix + ");";
}

bool HTMLExporter::isCSSBoxCandidate(const DrawingObject& object) {
    return object.geometry.cornerRadius() && object.appearance.stroke.isNone() &&
           !object.appearance.fill.gradient();
}

const NativeText* HTMLExporter::simpleHTMLText(const DrawingObject& object) {
    const auto isPrintableASCII = [](char c) { return c >= ' ' && c <= '~'; };
    const auto* text = object.geometry.as<NativeText>();
    // The order matters: the first run is only looked at once there is text with exactly one. Line
    // breaks aren't printable, so such text has a single line.
    const bool isSimple = text && text->runs.size() == 1 && text->missingFonts().empty() &&
                          text->runs[0].spacingStyle() == TextSpacing{} &&
                          std::ranges::all_of(text->runs[0].text, isPrintableASCII) &&
                          object.appearance.stroke.isNone() && object.appearance.fill.solid();
    return isSimple ? text : nullptr;
}

}  // namespace zerafin
