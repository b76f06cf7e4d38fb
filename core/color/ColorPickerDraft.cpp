/*
 * Applies the edits of a colour picker to a working colour. Component and alpha edits change a
 * copy and pass it to setColor, which stores it only if it is valid. A change of space goes
 * through a conversion instead, and the working colour is replaced only when that succeeds.
 */
#include "core/color/ColorPickerDraft.h"

namespace zerafin {

namespace {

// Spaces that need no profile get none.
std::optional<Data> usualProfile(SourceColor::Space space) {
    switch (space) {
        case SourceColor::Space::iccCMYK:
            return SourceColor::defaultCMYKProfile();
        case SourceColor::Space::iccGray:
            return ColorSpace::genericGray().iccProfile();
        case SourceColor::Space::iccRGB:
            return ColorSpace::sRGB().iccProfile();
        default:
            return std::nullopt;
    }
}

}  // namespace

bool ColorPickerDraft::setSpace(SourceColor::Space space, std::optional<Data> profile) {
    // Without a new profile the same space is no change. Converting anyway would replace the
    // colour's own ICC profile by the usual one.
    if (space == working.space && !profile) return true;
    auto converted = working.converted(space, profile ? profile : usualProfile(space));
    if (!converted) return false;
    working = std::move(*converted);
    return true;
}

bool ColorPickerDraft::setComponent(int index, double value) {
    // Checked before the copy is indexed; the value itself is judged by setColor.
    if (index < 0 || index >= static_cast<int>(working.components.size())) return false;
    auto edited = working;
    edited.components[index] = value;
    return setColor(edited);
}

bool ColorPickerDraft::setColor(const SourceColor& color) {
    if (!color.isValid()) return false;
    working = color;
    return true;
}

bool ColorPickerDraft::setAlpha(double alpha) {
    auto edited = working;
    edited.alpha = alpha;
    return setColor(edited);
}

std::optional<ClosedRange<double>> ColorPickerDraft::componentRange(SourceColor::Space space,
                                                                    int index) {
    const auto ranges = componentRanges(space);
    // Also covers a negative index.
    if (index < 0 || index >= static_cast<int>(ranges.size())) return std::nullopt;
    return ranges[index];
}

}  // namespace zerafin
