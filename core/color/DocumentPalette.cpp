/*
 * Decides whether a palette can take more swatches, is well formed and has the content of the
 * built-in one. hasBuiltInContent compares with BundledPalettes::essentials() up to rounding;
 * isValid uses it to refuse a false mark, restoringBundledID to set a missing one. The mark alone
 * makes a palette read-only, so editableCopy only has to clear it.
 */
#include "core/color/DocumentPalette.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "core/color/BundledPalettes.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumNameBytes = 256;

// The numbers of the built-in palette are computed, so that a document from another machine may
// differ in their last digits. Such a palette keeps its own numbers: the document's paints hold the
// same ones, and a paint linked to a swatch has to equal it.
constexpr double roundingTolerance = 1e-9;

// b is a copy: components within the tolerance take the value of a, and == then compares the whole
// colour. A difference of 1e-12 disappears this way, one of 1e-6 remains and makes the colours
// differ.
bool isSame(const SourceColor& a, SourceColor b) {
    if (a.components.size() != b.components.size()) return false;
    for (std::size_t i = 0; i < a.components.size(); ++i)
        if (std::abs(a.components[i] - b.components[i]) <= roundingTolerance)
            b.components[i] = a.components[i];
    return a == b;
}

bool isSame(const PaletteSwatch& a, const PaletteSwatch& b) {
    return a.id == b.id && a.name == b.name && isSame(a.color, b.color);
}

bool isSame(const GradientSwatch& a, GradientSwatch b) {
    // The loop below indexes both lists by the same i, so the counts have to match first.
    if (a.gradient.stops.size() != b.gradient.stops.size()) return false;
    auto& stops = b.gradient.stops.edit();
    for (std::size_t i = 0; i < stops.size(); ++i)
        if (isSame(a.gradient.stops[i].color, stops[i].color))
            stops[i].color = a.gradient.stops[i].color;
    return a == b;
}

template <class Swatch>
bool areSame(const SharedList<Swatch>& a, const SharedList<Swatch>& b) {
    // Lists with the same storage need no comparison of their elements. Otherwise length and order
    // count too: the same swatches in another order are not the same palette.
    return a.sharesStorage(b) ||
           std::ranges::equal(a, b, [](const Swatch& x, const Swatch& y) { return isSame(x, y); });
}

// Documents from before there were built-in gradients have none.
bool hasBuiltInContent(const DocumentPalette& palette) {
    const auto& builtIn = BundledPalettes::essentials();
    return palette.name == builtIn.name && areSame(palette.swatches, builtIn.swatches) &&
           (palette.gradientSwatches.empty() ||
            areSame(palette.gradientSwatches, builtIn.gradientSwatches));
}

}  // namespace

bool DocumentPalette::canAddColors(int count) const {
    // Subtracting from the limit can't overflow, however large count is. With 255 swatches there
    // is room for 1 more, but not for 2.
    return !isReadOnly() && count >= 1 &&
           count <= maximumSwatches - static_cast<int>(swatches.size());
}

bool DocumentPalette::canAddGradient() const {
    return !isReadOnly() && gradientSwatches.size() < maximumSwatches;
}

bool DocumentPalette::validName(std::string_view name) {
    // Trimming serves only to find blank names; a name keeps its outer spaces. The limit counts
    // bytes, so "ö" uses up two of them.
    return !trimmed(name).empty() && name.size() <= maximumNameBytes && isUTF8(name) &&
           !containsControlCharacters(name);
}

bool DocumentPalette::isValid() const {
    if (bundledID && !hasBuiltInContent(*this)) return false;
    if (!validName(name)) return false;
    if (swatches.size() > maximumSwatches || gradientSwatches.size() > maximumSwatches)
        return false;

    // One set serves both lists, so a colour swatch and a gradient swatch can't share an id
    // either. insert() reports false for an id it has already seen.
    std::unordered_set<UUID> ids;
    const auto isUsable = [&](const auto& swatch) {
        return ids.insert(swatch.id).second && validName(swatch.name);
    };
    return std::ranges::all_of(
               swatches,
               [&](const auto& swatch) { return isUsable(swatch) && swatch.color.isValid(); }) &&
           std::ranges::all_of(gradientSwatches, [&](const auto& swatch) {
               return isUsable(swatch) && swatch.gradient.isValid();
           });
}

DocumentPalette DocumentPalette::editableCopy(std::optional<std::string> newName) const {
    auto copy = *this;
    copy.bundledID.reset();
    copy.name = newName ? std::move(*newName) : name + " Copy";
    return copy;
}

DocumentPalette DocumentPalette::restoringBundledID() const {
    auto restored = *this;
    // A palette that already has its mark is not compared again.
    if (!bundledID && hasBuiltInContent(*this)) restored.bundledID = BundledID::essentials;
    return restored;
}

}  // namespace zerafin
