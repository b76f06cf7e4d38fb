#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "platform/base/ClosedRange.h"
#include "platform/base/Data.h"
#include "platform/base/EnumText.h"
#include "platform/color/Color.h"
#include "platform/json/Value.h"
#include "platform/json/Writer.h"

namespace zerafin {

struct GamutMappedColor;  // core/color/OKLabColor.h
struct OKLabColor;

// A colour in the space it came from. It is converted only where it is shown, exported or compared.
//
// Any values can be held; isValid() tells whether they are a colour. Operations on one that isn't
// give nothing.
struct SourceColor {
    enum class Space : std::uint8_t {
        sRGB,
        displayP3,
        extendedSRGB,
        linearSRGB,
        gray,
        iccRGB,
        iccGray,
        iccCMYK,
        lab,
        oklch,
    };

    // How a colour is shown in sRGB and Display P3, where that isn't plain conversion.
    enum class PreviewEncoding : std::uint8_t {
        pdfCMYKGroup,  // as an 8-bit pixel of a page that blends in CMYK
    };

    // The numbers of one colour, kept in place. No space has more than four: of a longer list five
    // remain, so that it stays invalid.
    class Components {
      public:
        using value_type = double;
        using const_iterator = const double*;

        constexpr Components() = default;
        constexpr Components(std::initializer_list<double> list) {
            assign(list.begin(), list.size());
        }
        constexpr explicit Components(std::span<const double> list) {
            assign(list.data(), list.size());
        }

        constexpr std::size_t size() const { return count; }
        constexpr bool empty() const { return count == 0; }
        constexpr double& operator[](std::size_t i) { return values[i]; }
        constexpr const double& operator[](std::size_t i) const { return values[i]; }
        constexpr double* begin() { return values.data(); }
        constexpr double* end() { return values.data() + count; }
        constexpr const double* begin() const { return values.data(); }
        constexpr const double* end() const { return values.data() + count; }
        constexpr operator std::span<const double>() const { return {begin(), count}; }

        constexpr void push_back(double value) {
            if (count < values.size()) values[count++] = value;
        }
        constexpr bool operator==(const Components&) const = default;  // unused values are 0

      private:
        constexpr void assign(const double* list, std::size_t size) {
            for (std::size_t i = 0; i < size; ++i) push_back(list[i]);
        }

        std::array<double, 5> values{};
        std::uint8_t count = 0;
    };

    Space space = Space::sRGB;
    Components components = {0, 0, 0};
    double alpha = 1;
    std::optional<PreviewEncoding> previewEncoding;  // iccCMYK only
    std::optional<Data> iccProfile;                  // of the three ICC spaces, and of no other

    static constexpr std::size_t maximumProfileBytes = 1 << 20;
    static const SourceColor legacyInk;

    static SourceColor rgb(double red, double green, double blue, double alpha = 1) {
        return {.components = {red, green, blue}, .alpha = alpha};
    }
    // Six or eight digits, with or without "#", white space around them ignored.
    static std::optional<SourceColor> fromHex(std::string_view);
    // Nothing for a space that has no counterpart here (Lab).
    static std::optional<SourceColor> from(const Color&);

    bool isValid() const;
    std::string hex() const;  // "#RRGGBB" or "#RRGGBBAA"; empty unless valid and sRGB
    // Can be written as plain red, green and blue.
    bool isLegacy() const { return space == Space::sRGB && !iccProfile; }

    // The raw components whatever the space; gray answers all three.
    double red() const { return components.empty() ? 0 : components[0]; }
    double green() const {
        return components.size() == 1 ? components[0] : components.size() > 1 ? components[1] : 0;
    }
    double blue() const { return components.size() > 2 ? components[2] : red(); }

    // The colour for drawing and matching, unclamped; absent exactly when this one is invalid. Lab
    // and OKLCH become extended linear sRGB.
    std::optional<Color> platformColor() const;
    std::optional<ColorSpace> colorSpace() const;
    std::optional<std::string> profileName() const;
    // The profile for CMYK numbers that come without one.
    static const Data& defaultCMYKProfile();

    // An ICC target needs a profile, no other takes one. Lab and OKLCH enter sRGB and Display P3 by
    // reducing chroma, everything else by clamping.
    std::optional<SourceColor> converted(Space target,
                                         const std::optional<Data>& profile = {}) const;
    bool outsideSRGB() const;

    // What to show on a screen of the target space, sRGB or Display P3.
    std::optional<Color> previewColor(Space target) const;
    // The same for a colour with a preview encoding alone.
    std::optional<Color> groupPreviewColor(Space target) const;

    std::optional<OKLabColor> okLab() const;
    std::optional<GamutMappedColor> gamutMapped(Space target) const;
    // Mixed in OKLab with premultiplied alpha, into linearSRGB. Fractions 0 and 1 give the colours
    // themselves.
    std::optional<SourceColor> interpolated(const SourceColor& other, double fraction) const;

    bool operator==(const SourceColor&) const = default;
};

// In the order of declaration.
inline constexpr std::pair<SourceColor::Space, std::string_view> sourceColorSpaceTexts[] = {
    {SourceColor::Space::sRGB, "srgb"},
    {SourceColor::Space::displayP3, "display-p3"},
    {SourceColor::Space::extendedSRGB, "extended-srgb"},
    {SourceColor::Space::linearSRGB, "linear-srgb"},
    {SourceColor::Space::gray, "gray-gamma22"},
    {SourceColor::Space::iccRGB, "icc-rgb"},
    {SourceColor::Space::iccGray, "icc-gray"},
    {SourceColor::Space::iccCMYK, "icc-cmyk"},
    {SourceColor::Space::lab, "lab-d50"},
    {SourceColor::Space::oklch, "oklch-d65"},
};
constexpr const auto& enumTexts(SourceColor::Space) {
    return sourceColorSpaceTexts;
}

inline constexpr std::pair<SourceColor::PreviewEncoding, std::string_view> previewEncodingTexts[] =
    {
        {SourceColor::PreviewEncoding::pdfCMYKGroup, "pdf-cmyk-group"},
};
constexpr const auto& enumTexts(SourceColor::PreviewEncoding) {
    return previewEncodingTexts;
}

std::string_view title(SourceColor::Space);
std::span<const std::string_view> labels(SourceColor::Space);  // one for each component
std::span<const ClosedRange<double>> componentRanges(SourceColor::Space);
std::string_view componentHint(SourceColor::Space);  // the ranges, in one line
bool isPerceptual(SourceColor::Space);
bool usesICC(SourceColor::Space);

// Facts for the decoder, from its context. Without one, preview encodings are allowed.
struct AllowsPreviewEncoding {
    bool value;
};

// Profiles are written as identifiers when the context holds a ColorProfileTable, and in full when
// it doesn't. Throw NativeDocumentError::invalidContent for what is no colour.
void encode(json::Writer&, const SourceColor&);
void decode(const json::Value&, SourceColor&);

}  // namespace zerafin
