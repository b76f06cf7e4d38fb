#include "core/color/ColorPlaneRaster.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "core/color/ColorPickerDraft.h"
#include "core/color/OKLabColor.h"
#include "platform/color/Colorimetry.h"

namespace zerafin {

namespace {

constexpr int maximumSide = 1024;

// Linear light to 8 bits of the sRGB curve, without computing the curve.
class ByteEncoder {
  public:
    ByteEncoder() {
        for (int value = 0; value < 256; ++value)
            least[value] = value == 0 ? 0 : linearFromEncoded((value - 0.5) / 255);
        int value = 0;
        for (int i = 0; i < steps; ++i) {
            while (value < 255 && least[value + 1] <= static_cast<double>(i) / steps) ++value;
            start[i] = static_cast<std::uint8_t>(value);
        }
    }

    std::uint8_t operator()(double linear) const {
        if (!(linear > 0)) return 0;
        if (linear >= 1) return 255;
        const int value = start[static_cast<int>(linear * steps)];
        return static_cast<std::uint8_t>(value + (value < 255 && linear >= least[value + 1]));
    }

  private:
    static constexpr int steps = 4096;  // so many that none holds more than one change of value

    std::array<double, 256> least;
    std::array<std::uint8_t, steps> start;
};

// To linear components of the target.
ColorMatrix targetFromXYZ(SourceColor::Space target) {
    return target == SourceColor::Space::displayP3 ? linearDisplayP3FromXYZ : linearSRGBFromXYZ;
}

// Brings OKLab colours into the target's gamut, many at a time, as OKLabColor::gamutMapped does
// one.
//
// Along a line of constant lightness and hue each linear component is a cubic polynomial of the
// share of chroma that is kept. Several colours are searched side by side, without branches, so
// that the compiler makes vector instructions of it.
class GamutMapper {
  public:
    explicit GamutMapper(SourceColor::Space target)
        : targetFromLMS(targetFromXYZ(target) * xyzFromLMS) {}

    // Replaces each colour by its linear components.
    void map(std::vector<ColorVector>& colors) {
        for (std::size_t i = 0; i < colors.size(); ++i) {
            const auto& lab = colors[i];
            const auto linear = targetFromLMS * cubed(rootLMSFromOKLab * lab);
            if (!isInGamut(linear)) add(lab, i);
            colors[i] = linear;
            if (pending == lanes) reduceChroma(colors);
        }
        reduceChroma(colors);
    }

  private:
    static constexpr int lanes = 8, searchSteps = 32;

    static ColorVector cubed(const ColorVector& v) {
        return {v[0] * v[0] * v[0], v[1] * v[1] * v[1], v[2] * v[2] * v[2]};
    }

    bool isInGamut(const ColorVector& linear) const {
        return std::ranges::all_of(linear, [&](double v) { return v >= lowest && v <= highest; });
    }

    void add(const ColorVector& lab, std::size_t index) {
        const double lightness = std::clamp(lab[0], 0.0, 1.0);
        const auto chroma = rootLMSFromOKLab * ColorVector{0, lab[1], lab[2]};
        const auto gray = rootLMSFromOKLab * ColorVector{lightness, 0, 0};
        for (int i = 0; i < 3; ++i) {
            ColorVector row = targetFromLMS[i];
            double terms[4]{};
            for (int cone = 0; cone < 3; ++cone) {
                const double g = gray[cone], c = chroma[cone];
                terms[0] += row[cone] * g * g * g;
                terms[1] += row[cone] * 3 * g * g * c;
                terms[2] += row[cone] * 3 * g * c * c;
                terms[3] += row[cone] * c * c * c;
            }
            for (int power = 0; power < 4; ++power) polynomials[i][power][pending] = terms[power];
        }
        indices[pending++] = index;
    }

    double component(int i, int lane, double share) const {
        const auto& p = polynomials[i];
        return p[0][lane] + share * (p[1][lane] + share * (p[2][lane] + share * p[3][lane]));
    }

    void reduceChroma(std::vector<ColorVector>& colors) {
        double low[lanes]{}, high[lanes];
        std::ranges::fill(high, 1);
        for (int step = 0; step < searchSteps; ++step)
            for (int lane = 0; lane < lanes; ++lane) {
                const double middle = (low[lane] + high[lane]) * 0.5;
                double least = highest, greatest = lowest;
                for (int i = 0; i < 3; ++i) {
                    const double value = component(i, lane, middle);
                    least = std::min(least, value);
                    greatest = std::max(greatest, value);
                }
                const bool fits = least >= lowest && greatest <= highest;
                low[lane] = fits ? middle : low[lane];
                high[lane] = fits ? high[lane] : middle;
            }
        for (int lane = 0; lane < pending; ++lane)
            for (int i = 0; i < 3; ++i) colors[indices[lane]][i] = component(i, lane, low[lane]);
        pending = 0;
    }

    // The tolerance of encoded components, in linear light.
    const double lowest = linearFromEncoded(-1e-7), highest = linearFromEncoded(1 + 1e-7);
    const ColorMatrix targetFromLMS;

    double polynomials[3][4][lanes] = {};
    std::size_t indices[lanes];
    int pending = 0;
};

using Row = std::vector<ColorVector>;  // in linear light

struct Plane {
    const SourceColor& source;
    int horizontalComponent, verticalComponent;
    ClosedRange<double> horizontalRange, verticalRange;
    SourceColor::Space target;
    int width, height;

    // The same component on both axes.
    bool hasAlikeRows() const { return horizontalComponent == verticalComponent; }

    SourceColor::Components components(int x, int y) const {
        const auto at = [](const ClosedRange<double>& range, int i, int count) {
            return range.lower + i * ((range.upper - range.lower) / std::max(count - 1, 1));
        };
        auto result = source.components;
        result[verticalComponent] = at(verticalRange, y, height);
        result[horizontalComponent] = at(horizontalRange, x, width);
        return result;
    }
};

ColorVector okLab(SourceColor::Space space, const SourceColor::Components& c) {
    if (space == SourceColor::Space::lab) {
        const auto lab = OKLabColor::fromXYZD65(xyzFromLab({c[0], c[1], c[2]}));
        return {lab.lightness, lab.a, lab.b};
    }
    const double hue = std::fmod(c[2], 360) * (std::numbers::pi / 180);
    return {c[0], c[1] * std::cos(hue), c[1] * std::sin(hue)};
}

// Converts colours of one space into linear light of the target.
class Matcher {
    static constexpr ColorMatrix p3FromSRGB =
        keepingWhite(linearDisplayP3FromXYZ * xyzFromLinearSRGB);

  public:
    Matcher(const ColorSpace& from, SourceColor::Space target)
        : target(target), toLinear(from, ColorSpace::extendedLinearSRGB()) {}

    void convert(std::span<const SourceColor::Components> colors, Row& row) {
        source.clear();
        for (const auto& color : colors) source.insert(source.end(), color.begin(), color.end());
        row.resize(colors.size());
        toLinear.convert(source, std::span(row.front().data(), 3 * row.size()), row.size());
        if (target == SourceColor::Space::displayP3)
            for (auto& color : row) color = p3FromSRGB * color;
    }

  private:
    SourceColor::Space target;
    ColorConversion toLinear;
    std::vector<double> source;
};

// `fill` computes one row after the other, from the bottom up.
template <class Fill>
Image paint(const Plane& plane, Fill fill) {
    static const ByteEncoder encoded;
    const std::size_t rowBytes = plane.width * 4u;
    std::vector<std::uint8_t> pixels(rowBytes * plane.height);
    Row row(plane.width);
    for (int y = 0; y < plane.height; ++y) {
        auto* pixel = &pixels[(plane.height - 1 - y) * rowBytes];
        if (y > 0 && plane.hasAlikeRows()) {
            std::copy_n(pixel + rowBytes, rowBytes, pixel);
            continue;
        }
        fill(y, row);
        for (const auto& color : row) {
            for (const double component : color) *pixel++ = encoded(component);
            *pixel++ = 255;
        }
    }
    const auto& space = plane.target == SourceColor::Space::displayP3 ? ColorSpace::displayP3()
                                                                      : ColorSpace::sRGB();
    return Image(plane.width, plane.height, space, std::move(pixels));
}

Image paintPerceptual(const Plane& plane) {
    GamutMapper mapper(plane.target);
    return paint(plane, [&](int y, Row& row) {
        for (int x = 0; x < plane.width; ++x)
            row[x] = okLab(plane.source.space, plane.components(x, y));
        mapper.map(row);
    });
}

// The light of red, green and blue adds up, so that one row and one column are all there is to
// convert.
Image paintRGB(const Plane& plane, const ColorSpace& space) {
    Matcher matcher(space, plane.target);
    std::vector<SourceColor::Components> colors;
    for (int x = 0; x < plane.width; ++x) {
        colors.push_back(plane.components(x, 0));
        if (!plane.hasAlikeRows()) colors.back()[plane.verticalComponent] = 0;
    }
    Row bottom, left;
    matcher.convert(colors, bottom);
    colors.clear();
    for (int y = 0; y < plane.height; ++y) {
        colors.push_back({0, 0, 0});
        if (!plane.hasAlikeRows())
            colors.back()[plane.verticalComponent] =
                plane.components(0, y)[plane.verticalComponent];
    }
    matcher.convert(colors, left);
    return paint(plane, [&](int y, Row& row) {
        for (int x = 0; x < plane.width; ++x)
            for (int i = 0; i < 3; ++i) row[x][i] = bottom[x][i] + left[y][i];
    });
}

Image paintOther(const Plane& plane, const ColorSpace& space) {
    Matcher matcher(space, plane.target);
    std::vector<SourceColor::Components> colors(plane.width);
    return paint(plane, [&](int y, Row& row) {
        for (int x = 0; x < plane.width; ++x) colors[x] = plane.components(x, y);
        matcher.convert(colors, row);
    });
}

}  // namespace

std::optional<Image> ColorPlaneRaster::image(const SourceColor& source, int horizontalComponent,
                                             int verticalComponent,
                                             ClosedRange<double> horizontalRange,
                                             ClosedRange<double> verticalRange,
                                             SourceColor::Space target, int width, int height) {
    if (target != SourceColor::Space::sRGB && target != SourceColor::Space::displayP3)
        return std::nullopt;
    constexpr ClosedRange<int> sides{1, maximumSide};
    if (!sides.contains(width) || !sides.contains(height) || !source.isValid()) return std::nullopt;

    const auto isUsable = [&](int component, const ClosedRange<double>& range) {
        const auto allowed = ColorPickerDraft::componentRange(source.space, component);
        return allowed && allowed->contains(range.lower) && allowed->contains(range.upper);
    };
    if (!isUsable(horizontalComponent, horizontalRange) ||
        !isUsable(verticalComponent, verticalRange))
        return std::nullopt;

    const Plane plane{source,
                      horizontalComponent,
                      verticalComponent,
                      horizontalRange,
                      verticalRange,
                      target,
                      width,
                      height};
    if (isPerceptual(source.space)) return paintPerceptual(plane);
    const auto space = source.colorSpace();
    if (!space) return std::nullopt;
    const bool isNamedRGB = !usesICC(source.space) && source.components.size() == 3;
    return isNamedRGB ? paintRGB(plane, *space) : paintOther(plane, *space);
}

}  // namespace zerafin
