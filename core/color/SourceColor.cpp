/*
 * Checks colours given in various spaces and converts between them. A table holds the title,
 * labels and ranges of each space, and validity means that the numbers fit the ranges and that the
 * space, with its ICC profile if it has one, can be resolved. Conversions to Lab and OKLCH go
 * through XYZ at D65, which xyzD65 computes for a valid colour; those to other spaces mostly go
 * through the platform's Color. CMYK colours with a preview encoding take a path of their own to
 * the screen, through the group colours of their profile's entry.
 */
#include "core/color/SourceColor.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <numbers>

#include "core/color/ICCProfile.h"
#include "core/color/OKLabColor.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

using Space = SourceColor::Space;

// Both arrays have four places whatever the space. The labels say how many count, and ranges
// beyond them are never handed out.
struct SpaceFacts {
    std::string_view title;
    std::array<std::string_view, 4> labels;  // the last one is empty but for inks
    std::array<ClosedRange<double>, 4> ranges;
};

// The places left out are empty strings, at which labels() stops.
constexpr std::array<std::string_view, 4> rgbLabels = {"R", "G", "B"}, grayLabels = {"Gray"};
// 65504 is the greatest finite value of a 16-bit float.
constexpr ClosedRange<double> unit = {0, 1}, halfFloat = {-65504, 65504};

// By space, in the order of declaration.
constexpr SpaceFacts facts[] = {
    {"sRGB", rgbLabels, {unit, unit, unit}},
    {"Display P3", rgbLabels, {unit, unit, unit}},
    {"Extended sRGB", rgbLabels, {halfFloat, halfFloat, halfFloat}},
    {"Linear sRGB (extended)", rgbLabels, {halfFloat, halfFloat, halfFloat}},
    {"Gray · gamma 2.2", grayLabels, {unit}},
    {"ICC RGB", rgbLabels, {unit, unit, unit}},
    {"ICC Gray", grayLabels, {unit}},
    {"ICC CMYK", {"C", "M", "Y", "K"}, {unit, unit, unit, unit}},
    {"Lab · D50", {"L", "a", "b"}, {{{0, 100}, {-1000, 1000}, {-1000, 1000}}}},
    {"OKLCH · D65", {"L", "C", "H"}, {{{0, 1}, {0, 4}, {-1e12, 1e12}}}},
};

// Read in both directions: from() looks for the platform's space and colorSpace() for ours. ICC
// spaces are missing because they depend on a profile, Lab and OKLCH because they reach the
// platform as linear sRGB.
constexpr std::pair<Space, const ColorSpace& (*)()> namedSpaces[] = {
    {Space::sRGB, ColorSpace::sRGB},
    {Space::displayP3, ColorSpace::displayP3},
    {Space::extendedSRGB, ColorSpace::extendedSRGB},
    {Space::linearSRGB, ColorSpace::extendedLinearSRGB},
    {Space::gray, ColorSpace::genericGray},
};

// The enum value is the index, so a new space needs its row at the same position in the table.
const SpaceFacts& factsOf(Space space) {
    return facts[static_cast<std::size_t>(space)];
}

// Looks at the numbers alone. Whether the profile exists and suits the space is left to
// colorSpace(), which lets platformColor() do both checks without resolving the space twice.
bool hasSoundNumbers(const SourceColor& color) {
    if (color.previewEncoding && color.space != Space::iccCMYK) return false;
    const auto ranges = componentRanges(color.space);
    if (color.components.size() != ranges.size() || !unit.contains(color.alpha)) return false;
    for (std::size_t i = 0; i < color.components.size(); ++i)
        if (!ranges[i].contains(color.components[i])) return false;
    return true;
}

// For ICC spaces only, since anything else would come out as CMYK.
ColorModel modelOf(Space iccSpace) {
    return iccSpace == Space::iccRGB    ? ColorModel::rgb
           : iccSpace == Space::iccGray ? ColorModel::gray
                                        : ColorModel::cmyk;
}

ColorVector firstThree(const SourceColor::Components& c) {
    return {c[0], c[1], c[2]};
}

// The middle row gives the luminance and adds up to 1, so equal components v have the luminance v.
// withNeutralBlack relies on that.
constexpr ColorMatrix xyzFromLinearRec2020 = {{
    {63426534.0 / 99577255, 20160776.0 / 139408157, 47086771.0 / 278816314},
    {26158966.0 / 99577255, 472592308.0 / 697040785, 8267143.0 / 139408157},
    {0, 19567812.0 / 697040785, 295819943.0 / 278816314},
}};
// The inverse of the matrix above.
constexpr ColorMatrix linearRec2020FromXYZ = {{
    {30757411.0 / 17917100, -6372589.0 / 17917100, -4539589.0 / 17917100},
    {-19765991.0 / 29648200, 47925759.0 / 29648200, 467509.0 / 29648200},
    {792561.0 / 44930125, -1921689.0 / 44930125, 42328811.0 / 44930125},
}};

// In the extended space a colour outside sRGB keeps components below 0 or above 1 instead of
// losing them.
ColorVector linearLight(const Color& color) {
    const auto rgb = color.converted(ColorSpace::extendedLinearSRGB()).components;
    return {rgb[0], rgb[1], rgb[2]};
}

// The black of measured screens and scanners isn't quite neutral.
bool hasTintedBlack(const ColorSpace& space) {
    constexpr double visible = 1e-5;
    // No ink is paper white, not black, so this says nothing about CMYK, and the caller doesn't
    // ask for it.
    const auto [least, greatest] = std::ranges::minmax(linearLight({space}));
    return greatest - least > visible;
}

// Of a colour with a profile. Inks lie within Rec. 2020. Compensation for the black point takes the
// darkest ones out of it, or leaves them and other blacks a trace of a hue. In OKLab that would be
// vivid, with all that is mixed from it.
ColorVector withNeutralBlack(const ColorVector& xyz, const ColorSpace& space) {
    constexpr double dark = 0.008;  // the hue fades below
    ColorVector linear = linearRec2020FromXYZ * xyz;
    // A negative component means that the colour lies outside Rec. 2020; cutting it off brings it
    // back to the edge.
    for (double& v : linear) v = std::max(v, 0.0);
    const double most = std::ranges::max(linear);
    // Inks always go on, if only for the cut above. Other colours return untouched unless they are
    // dark and their profile has a tinted black.
    if (space.model() != ColorModel::cmyk && (most >= dark || !hasTintedBlack(space))) return xyz;

    // The second component of XYZ is Y, the luminance.
    const double light = (xyzFromLinearRec2020 * linear)[1];
    // Draws the components towards the gray of the same luminance, which therefore stays as it is.
    // With most at 0.004 the factor is 0.5 and half of the tint remains; from 0.008 on it is 1 and
    // nothing changes, so there is no step at the limit.
    for (double& v : linear) v = light + std::min(1.0, most / dark) * (v - light);
    return xyzFromLinearRec2020 * linear;
}

// Of a valid colour.
ColorVector xyzD65(const SourceColor& color) {
    const auto& c = color.components;
    switch (color.space) {
        case Space::sRGB:
        case Space::extendedSRGB:
            return xyzFromLinearSRGB * linearFromEncoded(firstThree(c));
        case Space::displayP3:
            return xyzFromLinearDisplayP3 * linearFromEncoded(firstThree(c));
        case Space::linearSRGB:
            return xyzFromLinearSRGB * firstThree(c);
        case Space::lab:
            return xyzFromLab(firstThree(c));
        case Space::oklch: {
            // Whole turns are taken off while the hue is in degrees, as multiplying 1e12 by pi
            // first would cost precision. A negative rest such as -30 needs no care, since sine
            // and cosine give the same as for 330.
            const double hue = std::fmod(c[2], 360) * std::numbers::pi / 180;
            return OKLabColor{c[0], c[1] * std::cos(hue), c[1] * std::sin(hue)}.xyzD65();
        }
        default: {
            // There is a value because the colour is valid. platformColor() calls xyzD65 in turn,
            // but only for Lab and OKLCH, which have cases above, so the two can't call each other
            // forever.
            const Color source = *color.platformColor();
            const ColorVector linear = linearLight(source);
            // Some profiles give black as noise around zero, which roots would make large.
            const auto [least, greatest] = std::ranges::minmax(linear);
            // Only noise with a negative part is taken for black: {-3e-8, 2e-8, 0} becomes zero,
            // while a faint colour without negative components is kept.
            if (least < 0 && std::max(-least, greatest) < 1e-7) return {};
            const ColorVector xyz = xyzFromLinearSRGB * linear;
            return source.space.isICC() ? withNeutralBlack(xyz, source.space) : xyz;
        }
    }
}

// Turns a result that left the ranges of its space into nothing.
std::optional<SourceColor> ifValid(SourceColor color) {
    if (!color.isValid()) return std::nullopt;
    return color;
}

std::optional<SourceColor> perceptualColor(const ColorVector& xyz, Space target, double alpha) {
    SourceColor color{.space = target, .alpha = alpha};
    if (target == Space::oklch) {
        const OKLabColor lab = OKLabColor::fromXYZD65(xyz);
        color.components = {lab.lightness, lab.chroma(), lab.hue()};
    } else {
        const ColorVector lab = labFromXYZ(xyz);
        color.components = {lab[0], lab[1], lab[2]};
    }
    // Rounding may carry white and black a little over the edge.
    const auto& range = factsOf(target).ranges[0];
    double& lightness = color.components[0];
    // An OKLCH lightness of 1.000004 becomes 1. One of 1.01 is no rounding error; it stays and is
    // refused by ifValid.
    if (lightness >= range.lower - 1e-5 && lightness <= range.upper + 1e-5)
        lightness = range.clamp(lightness);
    return ifValid(color);
}

}  // namespace

constinit const SourceColor SourceColor::legacyInk = {.components = {0.12, 0.13, 0.16}};

std::string_view title(Space space) {
    return factsOf(space).title;
}

std::span<const std::string_view> labels(Space space) {
    const auto& all = factsOf(space).labels;
    // Ink has no empty label, so find reaches the end and all four are returned.
    return {all.begin(), std::find(all.begin(), all.end(), std::string_view())};
}

std::span<const ClosedRange<double>> componentRanges(Space space) {
    // Counting the labels keeps both lists equally long: one entry for gray, three for RGB, four
    // for inks.
    return std::span(factsOf(space).ranges).first(labels(space).size());
}

std::string_view componentHint(Space space) {
    // The limits are written out here and have to follow the ranges in the table.
    switch (space) {
        case Space::extendedSRGB:
        case Space::linearSRGB:
            return "Source components −65504…65504; alpha 0…1.";
        case Space::lab:
            return "D50 · L 0…100; a/b −1000…1000.";
        case Space::oklch:
            return "D65 · L 0…1; C 0…4; H degrees ±1e12 (wraps for preview).";
        default:
            return "Source components 0…1 (CMYK: 1 = 100%).";
    }
}

bool isPerceptual(Space space) {
    return space == Space::lab || space == Space::oklch;
}
bool usesICC(Space space) {
    return space == Space::iccRGB || space == Space::iccGray || space == Space::iccCMYK;
}

std::optional<SourceColor> SourceColor::fromHex(std::string_view text) {
    text = trimmed(text);
    if (text.starts_with('#')) text.remove_prefix(1);
    if (text.size() != 6 && text.size() != 8) return std::nullopt;

    // With six digits the loop leaves alpha at 1.
    std::array<double, 4> values = {0, 0, 0, 1};
    for (std::size_t i = 0; i < text.size(); i += 2) {
        unsigned byte = 0;
        const auto end = text.data() + i + 2;
        // from_chars stops at the first character that isn't a hex digit. For "1G" it succeeds
        // with 1 but ends one short, so the position is compared and not just the error.
        if (std::from_chars(text.data() + i, end, byte, 16).ptr != end) return std::nullopt;
        values[i / 2] = byte / 255.0;
    }
    return rgb(values[0], values[1], values[2], values[3]);
}

std::optional<SourceColor> SourceColor::from(const Color& platformColor) {
    const ColorSpace& source = platformColor.space;
    SourceColor color{.alpha = platformColor.alpha};
    if (source.isICC()) {
        // Whatever is neither gray nor RGB is called CMYK for now. If the profile has yet another
        // model, ifValid refuses it, since colorSpace() compares the two.
        color.space = source.model() == ColorModel::gray  ? Space::iccGray
                      : source.model() == ColorModel::rgb ? Space::iccRGB
                                                          : Space::iccCMYK;
        color.iccProfile = source.iccProfile();
    } else {
        const auto named =
            std::find_if(std::begin(namedSpaces), std::end(namedSpaces),
                         [&](const auto& entry) { return entry.second() == source; });
        if (named == std::end(namedSpaces)) return std::nullopt;
        color.space = named->first;
    }
    // The platform's colour may have more places than its space has components, and validity asks
    // for the exact number.
    color.components =
        Components(std::span(platformColor.components).first(source.componentCount()));
    return ifValid(color);
}

bool SourceColor::isValid() const {
    return hasSoundNumbers(*this) && colorSpace();
}

std::string SourceColor::hex() const {
    // Other spaces give an empty string rather than a converted colour; a caller who wants one has
    // to call converted() first.
    if (space != Space::sRGB || !isValid()) return {};
    std::string text = "#";
    const auto append = [&](double value) {
        // Two digits and the terminator. Validity keeps the value within 0 and 1, so the byte is
        // at most FF.
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02X",
                      static_cast<unsigned>(std::lround(value * 255)));
        text += digits;
    };
    for (const double component : components) append(component);
    // Left out when opaque, which fromHex reads back as 1.
    if (alpha != 1) append(alpha);
    return text;
}

std::optional<ColorSpace> SourceColor::colorSpace() const {
    if (usesICC(space)) {
        const auto entry = iccProfile ? ICCProfile::entry(*iccProfile) : nullptr;
        // Without the comparison of models, three RGB components could be read with a profile for
        // gray or inks.
        if (!entry || !entry->space || entry->space->model() != modelOf(space)) return std::nullopt;
        return entry->space;
    }
    // A profile on a space that doesn't use one makes the colour invalid.
    if (iccProfile) return std::nullopt;
    for (const auto& [named, platformSpace] : namedSpaces)
        if (named == space) return platformSpace();
    return ColorSpace::extendedLinearSRGB();  // where Lab and OKLCH are converted to
}

std::optional<Color> SourceColor::platformColor() const {
    if (!hasSoundNumbers(*this)) return std::nullopt;
    auto target = colorSpace();
    if (!target) return std::nullopt;
    Color color{std::move(*target), {}, alpha};
    if (isPerceptual(space)) {
        // May lie outside 0 to 1, which the extended linear space from colorSpace() can hold.
        const ColorVector linear = linearSRGBFromXYZ * xyzD65(*this);
        std::copy(linear.begin(), linear.end(), color.components.begin());
    } else {
        std::copy(components.begin(), components.end(), color.components.begin());
    }
    return color;
}

std::optional<std::string> SourceColor::profileName() const {
    const auto source = colorSpace();
    if (!source || source->name().empty()) return std::nullopt;
    return source->name();
}

const Data& SourceColor::defaultCMYKProfile() {
    return ColorSpace::genericCMYK().iccProfile();
}

std::optional<SourceColor> SourceColor::converted(Space target,
                                                  const std::optional<Data>& profile) const {
    if (!isValid()) return std::nullopt;
    // Comes before any arithmetic, so a colour that is already in the target keeps its exact
    // numbers.
    if (target == space && profile == iccProfile) return *this;
    if (profile && !usesICC(target)) return std::nullopt;

    const bool isScreen = target == Space::sRGB || target == Space::displayP3;
    // Has to precede the general path, which would convert the inks by the profile alone and
    // disregard the encoding.
    if (previewEncoding && isScreen) {
        const auto preview = groupPreviewColor(target);
        if (!preview) return std::nullopt;
        return SourceColor{.space = target,
                           .components = Components(std::span(preview->components).first(3)),
                           .alpha = alpha};
    }
    if (isPerceptual(target)) return perceptualColor(xyzD65(*this), target, alpha);
    // A perceptual colour may be far outside the screen's gamut, so it is mapped into it here
    // instead of being left to the platform's conversion.
    if (isPerceptual(space) && isScreen) {
        const auto mapped = gamutMapped(target);
        if (!mapped) return std::nullopt;
        return mapped->color;
    }

    // Carries the profile before it has components, because colorSpace() needs it to find the
    // target.
    SourceColor result{.space = target, .alpha = alpha, .iccProfile = profile};
    const auto targetSpace = result.colorSpace();
    // Some profiles can be converted from but not to.
    if (!targetSpace || !targetSpace->isDestination()) return std::nullopt;
    const Color matched = platformColor()->converted(*targetSpace);
    result.components =
        Components(std::span(matched.components).first(targetSpace->componentCount()));
    return ifValid(result);
}

bool SourceColor::outsideSRGB() const {
    // An invalid colour counts as outside, so true doesn't mean that the colour could be
    // converted.
    if (!isValid()) return true;
    const ColorVector shown = encodedFromLinear(linearSRGBFromXYZ * xyzD65(*this));
    // The tolerance applies to encoded values: 1.000005 still counts as inside, 1.0001 doesn't.
    return !std::ranges::all_of(shown, [](double v) { return v >= -0.00001 && v <= 1.00001; });
}

std::optional<Color> SourceColor::previewColor(Space target) const {
    if (previewEncoding) return groupPreviewColor(target);
    // These stay in their own space whatever the target is.
    if (!isPerceptual(space)) return platformColor();
    const auto mapped = gamutMapped(target);
    if (!mapped) return std::nullopt;
    return mapped->color.platformColor();
}

std::optional<Color> SourceColor::groupPreviewColor(Space target) const {
    // Checks for itself what converted() has checked already, since previewColor() calls it with a
    // colour that may be invalid.
    if (!hasSoundNumbers(*this) || space != Space::iccCMYK || !iccProfile) return std::nullopt;
    const auto entry = ICCProfile::entry(*iccProfile);
    if (!entry || !entry->space || entry->space->model() != ColorModel::cmyk) return std::nullopt;
    // Any target but Display P3 is shown as sRGB.
    const ColorSpace& screen =
        target == Space::displayP3 ? ColorSpace::displayP3() : ColorSpace::sRGB();
    return entry->groupColors.convertedColor(components, *entry->space, screen, alpha);
}

std::optional<OKLabColor> SourceColor::okLab() const {
    if (previewEncoding) {
        // Measures the colour as it is shown. What converted() returns is a plain Display P3
        // colour without the encoding, so the inner call doesn't come back here.
        const auto shown = converted(Space::displayP3);
        return shown ? shown->okLab() : std::nullopt;
    }
    if (!isValid()) return std::nullopt;
    return OKLabColor::fromXYZD65(xyzD65(*this));
}

std::optional<GamutMappedColor> SourceColor::gamutMapped(Space target) const {
    const auto lab = okLab();
    return lab ? lab->gamutMapped(target, alpha) : std::nullopt;
}

std::optional<SourceColor> SourceColor::interpolated(const SourceColor& other,
                                                     double fraction) const {
    if (!unit.contains(fraction)) return std::nullopt;
    // Before the shortcuts below, so that an end without an OKLab value gives nothing even at
    // fraction 0 or 1.
    const auto from = okLab(), to = other.okLab();
    if (!from || !to) return std::nullopt;
    // The ends come back as they are, in their own space and with their profile. Only what lies
    // between becomes linear sRGB.
    if (fraction == 0) return *this;
    if (fraction == 1) return other;

    const double mixedAlpha = (1 - fraction) * alpha + fraction * other.alpha;
    // Each end counts by its alpha. Halfway from alpha 1 to 0.5 the mixed alpha is 0.75 and the
    // weight 0.25 / 0.75, a third. Towards a fully transparent colour the weight is 0, so its
    // hidden components don't tint the mix. If both are transparent, the plain fraction avoids
    // dividing by zero.
    const double weight = mixedAlpha > 0 ? fraction * other.alpha / mixedAlpha : fraction;
    const auto mix = [&](double a, double b) { return a + (b - a) * weight; };
    const OKLabColor mixed{mix(from->lightness, to->lightness), mix(from->a, to->a),
                           mix(from->b, to->b)};
    const ColorVector linear = linearSRGBFromXYZ * mixed.xyzD65();
    // The extended range matters, as a mix of two vivid colours may lie outside sRGB.
    return ifValid({.space = Space::linearSRGB,
                    .components = {linear[0], linear[1], linear[2]},
                    .alpha = mixedAlpha});
}

}  // namespace zerafin
