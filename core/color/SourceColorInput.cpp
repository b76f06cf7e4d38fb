/*
 * Turns colour components into the text of a field, and typed text back into colours. A value is
 * scaled to the units of its field, trimmed for display, and scaled back when it is set; typed
 * arithmetic is evaluated within the range first and then takes the same way. Hex text is compared
 * in sRGB and brought into the space of the old colour. Input that matches what is shown gives
 * back the old colour, so precision beyond the display isn't lost.
 */
#include "core/color/SourceColorInput.h"

#include <algorithm>
#include <cmath>

#include "core/color/ColorPickerDraft.h"
#include "platform/base/NumberText.h"
#include "platform/base/NumericExpression.h"
#include "platform/base/Text.h"

namespace zerafin::SourceColorInput {

namespace {

constexpr std::string_view hexDigits = "0123456789abcdefABCDEF";
constexpr int maximumHexDigits = 8;
constexpr std::size_t rgbDigits = 6;

double unitFactor(SourceColor::Space space) {
    return usesRGBByteUnits(space) ? 255 : 1;
}

bool isHexDigit(char c) {
    return hexDigits.find(c) != hexDigits.npos;
}

// Signed, so that the room computed in hexInsertion can fall below zero instead of wrapping
// around.
int hexDigitCount(std::string_view text) {
    return static_cast<int>(std::ranges::count_if(text, isHexDigit));
}

// Colours with a preview encoding keep it, and are clamped in place of being mapped.
std::optional<SourceColor> expressed(const SourceColor& color, const SourceColor& inTermsOf) {
    if (!inTermsOf.previewEncoding) return color.converted(inTermsOf.space, inTermsOf.iccProfile);
    const auto source = color.platformColor();
    const auto space = inTermsOf.colorSpace();
    // A profile may lead only out of its inks. Then nothing can be matched into it, and the edit
    // is refused.
    if (!source || !space || !space->isDestination()) return std::nullopt;
    const auto matched = source->converted(*space);
    // The copy keeps space, profile and preview encoding; only alpha and the numbers are replaced.
    auto result = inTermsOf;
    result.alpha = color.alpha;
    for (std::size_t i = 0; i < result.components.size(); ++i)
        result.components[i] = ClosedRange<double>{0, 1}.clamp(matched.components[i]);
    if (!result.isValid()) return std::nullopt;
    return result;
}

}  // namespace

bool usesRGBByteUnits(SourceColor::Space space) {
    // Gray and CMYK drop out by their count, the perceptual spaces although they have three
    // components.
    return !isPerceptual(space) && labels(space).size() == 3;
}

std::optional<double> componentValue(const SourceColor& color, int index) {
    if (index < 0 || index >= static_cast<int>(color.components.size()) || !color.isValid())
        return std::nullopt;
    return color.components[index] * unitFactor(color.space);
}

std::optional<std::string> componentText(const SourceColor& color, int index) {
    const auto value = componentValue(color, index);
    if (!value) return std::nullopt;
    auto text = fixedText(*value, usesRGBByteUnits(color.space) ? 3 : 4);
    // The text has a fraction, so only zeros behind the point go: "51.000" becomes "51." and then
    // "51". A tiny negative value such as -0.00004 arrives at "-0", which loses its sign below.
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

std::optional<SourceColor> settingComponent(const SourceColor& color, int index, double value) {
    const auto current = componentValue(color, index);
    if (!std::isfinite(value) || !current) return std::nullopt;
    // An OKLCH chroma of 0.123456 is shown as 0.1235, so setting 0.1235 keeps 0.123456. The text
    // exists whenever the value does, so it can be dereferenced here.
    if (value == *current || NumericExpression::parse(*componentText(color, index)) == value)
        return color;

    auto edited = color;
    edited.components[index] = value / unitFactor(color.space);
    if (!edited.isValid()) return std::nullopt;
    return edited;
}

std::optional<SourceColor> editingComponent(const SourceColor& color, int index,
                                            std::string_view expression) {
    const auto range = ColorPickerDraft::componentRange(color.space, index);
    if (!range) return std::nullopt;
    const double factor = unitFactor(color.space);
    // The limits are in the units of the field: for sRGB "300" is held at 255, which is then
    // stored as 1. Without this step settingComponent would refuse it.
    const auto value =
        NumericExpression::evaluate(expression, {range->lower * factor, range->upper * factor});
    if (!value) return std::nullopt;
    return settingComponent(color, index, *value);
}

std::optional<std::string> hexText(const SourceColor& color) {
    const auto converted = color.converted(SourceColor::Space::sRGB);
    if (!converted) return std::nullopt;
    return converted->hex().substr(1);
}

std::string hexInsertion(std::string_view inserted, std::string_view prefix,
                         std::string_view suffix) {
    std::string taken;
    if (suffix.starts_with('#')) return taken;
    // Between "12345" and "6" there is room for 8 - 5 - 1 = 2 digits, so "abc" gives "ab".
    int capacity = maximumHexDigits - hexDigitCount(prefix) - hexDigitCount(suffix);
    for (const char c : inserted) {
        // Skipped characters don't count as a start: "x#12" still gives "#12".
        if (c == '#' && prefix.empty() && taken.empty()) {
            taken += c;
        } else if (isHexDigit(c) && capacity > 0) {
            taken += c;
            --capacity;
        }
    }
    return taken;
}

std::optional<SourceColor> settingHex(const SourceColor& color, std::string_view text) {
    auto current = hexText(color);
    auto typed = SourceColor::fromHex(text);
    if (!current || !typed) return std::nullopt;
    // An opaque colour is shown with six digits. With its alpha added, eight typed digits can be
    // compared too.
    if (current->size() == rgbDigits) *current += "FF";

    auto digits = trimmed(text);
    if (digits.starts_with('#')) digits.remove_prefix(1);
    const bool hasAlpha = digits.size() > rgbDigits;
    // Compares as many digits as were typed, so six digits say nothing about alpha.
    const auto isShown = [&](std::string_view typedDigits) {
        return asciiLowercased(typedDigits) ==
               asciiLowercased(std::string_view(*current).substr(0, typedDigits.size()));
    };
    if (isShown(digits)) return color;
    // Only alpha differs. The components stay as they are, since taking them from the text would
    // round them to bytes.
    if (isShown(digits.substr(0, rgbDigits))) {
        auto edited = color;
        edited.alpha = typed->alpha;
        return edited;
    }
    if (!hasAlpha) typed->alpha = color.alpha;
    return expressed(*typed, color);
}

}  // namespace zerafin::SourceColorInput
