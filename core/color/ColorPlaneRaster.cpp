/*
 * Paints a colour plane as opaque bytes. The entry point at the end checks its input, describes
 * the picture as a Plane and picks a painter by colour space. Each painter gives paint a function
 * that fills one row in linear light of the target; paint encodes it and places it in the image.
 * The painters differ in how they save conversions: perceptual colours are computed directly and
 * brought into gamut in batches, RGB planes are added up from a row and a column, profiles go
 * through a coarse table, and alike rows are computed once.
 */
#include "core/color/ColorPlaneRaster.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "core/color/ColorPickerDraft.h"
#include "core/color/OKLabColor.h"
#include "platform/color/ByteEncoder.h"
#include "platform/color/Colorimetry.h"

namespace zerafin {

namespace {

// Limits the pixels to 1024 × 1024 × 4 bytes, 4 MiB.
constexpr int maximumSide = 1024;

// Brings OKLab colours into the target's gamut, many at a time, as OKLabColor::gamutMapped does
// one.
//
// Along a line of constant lightness and hue each linear component is a cubic polynomial of the
// share of chroma that is kept. Several colours are searched side by side, without branches, so
// that the compiler makes vector instructions of it.
class GamutMapper {
  public:
    // One combined matrix spares a multiplication per colour.
    explicit GamutMapper(const ColorMatrix& targetFromXYZ)
        : targetFromLMS(targetFromXYZ * xyzFromLMS) {}

    // The small tolerance spares colours that only rounding has put outside from the search. NaN
    // counts as outside.
    bool isInGamut(const ColorVector& linear) const {
        return std::ranges::all_of(linear, [&](double v) { return v >= lowest && v <= highest; });
    }

    // OKLab is linear in the cube roots of the cone responses, so they are cubed before the matrix
    // for light applies.
    ColorVector linear(const OKLabColor& color) const {
        auto lms = rootLMSFromOKLab * ColorVector{color.lightness, color.a, color.b};
        for (double& v : lms) v = v * v * v;
        return targetFromLMS * lms;
    }

    // The result is there after finish().
    void reduceChroma(const OKLabColor& color, ColorVector& result) {
        // The cube of each cone's root, gray + share × chroma, multiplied out.
        const double gray = std::clamp(color.lightness, 0.0, 1.0);
        // Lightness adds the same amount to each cone's root, so lightness 0 here leaves only what
        // the chroma contributes.
        const auto chroma = rootLMSFromOKLab * ColorVector{0, color.a, color.b};
        // Holds powers 0 to 3 of each cone's chroma part; power 0 is 1.
        ColorVector terms[4] = {{1, 1, 1}};
        for (int power = 1; power < 4; ++power)
            for (int cone = 0; cone < 3; ++cone)
                terms[power][cone] = terms[power - 1][cone] * chroma[cone];
        // The binomial factors of (gray + share × chroma)³. A gray of 0.5 gives 0.125, 0.75, 1.5
        // and 1.
        const double factors[4] = {gray * gray * gray, 3 * gray * gray, 3 * gray, 1};
        for (int power = 0; power < 4; ++power) {
            // The matrix is linear, so it can be applied to each coefficient before the share is
            // known.
            const auto linear = targetFromLMS * terms[power];
            for (int i = 0; i < 3; ++i) polynomials[i][power][pending] = factors[power] * linear[i];
        }
        // Only the address is kept: the result must stay in place until finish() has written it.
        results[pending++] = &result;
        if (pending == lanes) finish();
    }

    // Halves the interval of shares for all lanes at once. Share 0 is a gray between black and
    // white and fits, so low starts at a share that is allowed. Idle lanes are computed along but
    // not written, and a call with nothing pending is harmless.
    void finish() {
        double low[lanes] = {}, high[lanes];
        std::ranges::fill(high, 1);
        for (int step = 0; step < searchSteps; ++step)
            for (int lane = 0; lane < lanes; ++lane) {
                // After 24 halvings the interval is 2^-24 wide, about 0.00000006 of the chroma.
                const double middle = (low[lane] + high[lane]) * 0.5;
                // Both start within the limits, so only a component's value can fail the test.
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
        // Takes low, the greatest share found to fit; high may lie just outside.
        for (int lane = 0; lane < pending; ++lane)
            for (int i = 0; i < 3; ++i) (*results[lane])[i] = component(i, lane, low[lane]);
        pending = 0;
    }

  private:
    static constexpr int lanes = 8;
    static constexpr int searchSteps = 24;  // enough for 8 bits

    // Horner's scheme: three multiplications and no powers.
    double component(int i, int lane, double share) const {
        const auto& p = polynomials[i];
        return p[0][lane] + share * (p[1][lane] + share * (p[2][lane] + share * p[3][lane]));
    }

    // The tolerance of encoded components, in linear light.
    const double lowest = linearFromEncoded(-1e-7), highest = linearFromEncoded(1 + 1e-7);
    const ColorMatrix targetFromLMS;

    // By component, power and lane. The lanes come last so that the same coefficient of
    // neighbouring colours is adjacent in memory, ready for one vector.
    double polynomials[3][4][lanes] = {};
    // Not owned; the first `pending` entries count.
    ColorVector* results[lanes];
    int pending = 0;
};

using Row = std::vector<ColorVector>;  // in linear light

// Evenly spaced values of one component. A range may run backwards, which makes the step negative:
// 1 to 0.25 over 4 points steps by -0.25.
struct Axis {
    int component;
    double start, step;
    int count;

    // A single point lies on the lower end, and the maximum avoids a division by zero.
    Axis(int component, const ClosedRange<double>& range, int count)
        : component(component),
          start(range.lower),
          step((range.upper - range.lower) / std::max(count - 1, 1)),
          count(count) {}

    // With fewer points over the same range.
    Axis reduced(int most) const {
        // The upper end is recovered from the step. 611 points over 0 to 1 become 257 with a step
        // of 1/256, and an axis that is short enough keeps its count.
        return {component, {start, start + step * (count - 1)}, std::min(count, most)};
    }
};

// Refers to the source without owning it, so a plane must not outlive the call it is made for.
struct Plane {
    const SourceColor& source;
    SourceColor::Space target;
    Axis horizontal, vertical;

    bool hasAlikeRows() const { return horizontal.component == vertical.component; }

    SourceColor::Components components(int x, int y) const {
        auto result = source.components;
        // Vertical goes first so that the horizontal value wins when both are the same component.
        // That is what makes such rows alike.
        result[vertical.component] = vertical.start + y * vertical.step;
        result[horizontal.component] = horizontal.start + x * horizontal.step;
        return result;
    }
};

// `fill` computes one row after the other, from the bottom up.
template <class Fill>
Image paint(const Plane& plane, Fill fill) {
    // One for each painter, since each passes its own type of function; it is made at the first
    // use and kept.
    static const ByteEncoder encoded;
    const std::size_t rowBytes = plane.horizontal.count * 4u;
    std::vector<std::uint8_t> pixels(rowBytes * plane.vertical.count);
    Row row(plane.horizontal.count);
    for (int y = 0; y < plane.vertical.count; ++y) {
        // Rows count from the bottom but are stored from the top: in a height of 23, row 0 is
        // stored as row 22.
        auto* pixel = &pixels[(plane.vertical.count - 1 - y) * rowBytes];
        // The row painted before lies one row further on in memory, so it is copied and `fill`
        // runs just once.
        if (y > 0 && plane.hasAlikeRows()) {
            std::copy_n(pixel + rowBytes, rowBytes, pixel);
            continue;
        }
        fill(y, row);
        for (const auto& color : row) {
            // sRGB and Display P3 share one transfer curve, so a single encoder serves both
            // targets.
            for (const double component : color) *pixel++ = encoded(component);
            *pixel++ = 255;
        }
    }
    const auto& space = plane.target == SourceColor::Space::displayP3 ? ColorSpace::displayP3()
                                                                      : ColorSpace::sRGB();
    return Image(plane.horizontal.count, plane.vertical.count, space, std::move(pixels));
}

Image paintPerceptual(const Plane& plane) {
    // From here on the two targets differ only by this matrix.
    const auto& targetFromXYZ =
        plane.target == SourceColor::Space::displayP3 ? linearDisplayP3FromXYZ : linearSRGBFromXYZ;
    GamutMapper mapper(targetFromXYZ);
    return paint(plane, [&](int y, Row& row) {
        for (int x = 0; x < plane.horizontal.count; ++x) {
            const auto c = plane.components(x, y);
            // Lab passes through XYZ and enters OKLab only if it has to be mapped. Other spaces
            // are read as lightness, chroma and a hue in degrees.
            if (plane.source.space == SourceColor::Space::lab) {
                const auto xyz = xyzFromLab({c[0], c[1], c[2]});
                row[x] = targetFromXYZ * xyz;
                if (!mapper.isInGamut(row[x]))
                    mapper.reduceChroma(OKLabColor::fromXYZD65(xyz), row[x]);
            } else {
                // Drops whole turns first: 750 becomes 30, -390 becomes -30.
                const double hue = std::fmod(c[2], 360) * (std::numbers::pi / 180);
                const OKLabColor color{c[0], c[1] * std::cos(hue), c[1] * std::sin(hue)};
                row[x] = mapper.linear(color);
                if (!mapper.isInGamut(row[x])) mapper.reduceChroma(color, row[x]);
            }
        }
        // Up to seven colours may still wait in a batch. They have to be written before paint
        // encodes the row and reuses it.
        mapper.finish();
    });
}

// Converts a list of colours in one call, which needs at least one colour. The extended space
// keeps values below 0 and above 1, so Display P3 colours outside sRGB survive until the matrix.
Row linearLight(const std::vector<SourceColor::Components>& colors, const ColorSpace& space,
                SourceColor::Space target) {
    static constexpr ColorMatrix p3FromSRGB =
        keepingWhite(linearDisplayP3FromXYZ * xyzFromLinearSRGB);
    std::vector<double> numbers;
    // Lays the components end to end, colour after colour.
    for (const auto& color : colors) numbers.insert(numbers.end(), color.begin(), color.end());
    Row row(colors.size());
    // The output treats the row as plain doubles, three to a colour, so ColorVector must hold
    // exactly three without padding.
    ColorConversion(space, ColorSpace::extendedLinearSRGB())
        .convert(numbers, std::span(row.front().data(), 3 * row.size()), row.size());
    if (target == SourceColor::Space::displayP3)
        for (auto& color : row) color = p3FromSRGB * color;
    return row;
}

// For planes whose rows are alike: only the colours of row 0 are converted.
Image paintRow(const Plane& plane, const ColorSpace& space) {
    std::vector<SourceColor::Components> colors;
    for (int x = 0; x < plane.horizontal.count; ++x) colors.push_back(plane.components(x, 0));
    return paint(plane, [&](int, Row& row) { row = linearLight(colors, space, plane.target); });
}

// The light of red, green and blue adds up, so that one row and one column are all there is to
// convert.
Image paintRGB(const Plane& plane, const ColorSpace& space) {
    // `bottom` keeps the horizontal and the fixed component, `left` only the vertical one. For red
    // across, blue upwards and green fixed at 0.5 they hold (red, 0.5, 0) and (0, 0, blue). At
    // 1024 × 1024 that makes 2048 conversions instead of a million.
    std::vector<SourceColor::Components> bottom, left(plane.vertical.count, {0, 0, 0});
    for (int x = 0; x < plane.horizontal.count; ++x) {
        bottom.push_back(plane.components(x, 0));
        // Otherwise the vertical component's lowest value would be added to each row as well.
        bottom.back()[plane.vertical.component] = 0;
    }
    for (int y = 0; y < plane.vertical.count; ++y)
        left[y][plane.vertical.component] = plane.components(0, y)[plane.vertical.component];

    const Row columns = linearLight(bottom, space, plane.target),
              rows = linearLight(left, space, plane.target);
    return paint(plane, [&](int y, Row& row) {
        for (int x = 0; x < plane.horizontal.count; ++x)
            for (int i = 0; i < 3; ++i) row[x][i] = columns[x][i] + rows[y][i];
    });
}

// The light of a profile's colours changes evenly over small steps, so that a table of them is
// enough.
Image paintProfile(const Plane& plane, const ColorSpace& space) {
    // 257 points make 256 steps, at most 66,049 conversions. A side of 257 pixels or fewer keeps
    // its own points and is not interpolated.
    constexpr int tableSide = 257;
    const Plane table{plane.source, plane.target, plane.horizontal.reduced(tableSide),
                      plane.vertical.reduced(tableSide)};
    std::vector<Row> rows;
    std::vector<SourceColor::Components> colors(table.horizontal.count);
    for (int y = 0; y < table.vertical.count; ++y) {
        for (int x = 0; x < table.horizontal.count; ++x) colors[x] = table.components(x, y);
        rows.push_back(linearLight(colors, space, plane.target));
    }

    struct Place {
        int lower, upper;
        double weight;  // of the upper entry
    };
    // Finds the table entries around a pixel. Pixel 100 of 611 lies at 100 × 256 / 610 = 41.97,
    // between entries 41 and 42 with a weight of 0.97. The last pixel falls on entry 256, where
    // the minimum stops the upper index from leaving the table.
    const auto place = [](int i, int count, int tableCount) {
        const double at = i * (tableCount - 1.0) / std::max(count - 1, 1);
        const int lower = static_cast<int>(at);
        return Place{lower, std::min(lower + 1, tableCount - 1), at - lower};
    };
    const auto mix = [](const ColorVector& a, const ColorVector& b, double weight) {
        return ColorVector{std::lerp(a[0], b[0], weight), std::lerp(a[1], b[1], weight),
                           std::lerp(a[2], b[2], weight)};
    };
    // The places across are the same in every row, so they are worked out once.
    std::vector<Place> columns;
    for (int x = 0; x < plane.horizontal.count; ++x)
        columns.push_back(place(x, plane.horizontal.count, table.horizontal.count));
    Row mixed(table.horizontal.count);
    return paint(plane, [&](int y, Row& row) {
        // Two table rows are mixed first, at table width, and the result is then stretched to the
        // picture's width. That saves mixing vertically for each pixel.
        const auto [lower, upper, weight] = place(y, plane.vertical.count, table.vertical.count);
        for (int x = 0; x < table.horizontal.count; ++x)
            mixed[x] = mix(rows[lower][x], rows[upper][x], weight);
        for (int x = 0; x < plane.horizontal.count; ++x)
            row[x] = mix(mixed[columns[x].lower], mixed[columns[x].upper], columns[x].weight);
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
    // paint and linearLight rely on at least one pixel each way.
    if (!sides.contains(width) || !sides.contains(height) || !source.isValid()) return std::nullopt;

    // Tests each end by itself, so a range that runs backwards is fine. It also refuses a
    // component that the space doesn't have, before anything is indexed with it.
    const auto isUsable = [&](int component, const ClosedRange<double>& range) {
        const auto allowed = ColorPickerDraft::componentRange(source.space, component);
        return allowed && allowed->contains(range.lower) && allowed->contains(range.upper);
    };
    if (!isUsable(horizontalComponent, horizontalRange) ||
        !isUsable(verticalComponent, verticalRange))
        return std::nullopt;

    const Plane plane{source,
                      target,
                      {horizontalComponent, horizontalRange, width},
                      {verticalComponent, verticalRange, height}};
    // These need no ColorSpace, so they leave before it is asked for.
    if (isPerceptual(source.space)) return paintPerceptual(plane);
    const auto space = source.colorSpace();
    if (!space) return std::nullopt;
    // Alike rows are cheaper than a table even with a profile. What remains for paintRGB has three
    // components whose light adds up.
    if (usesICC(source.space) && !plane.hasAlikeRows()) return paintProfile(plane, *space);
    return plane.hasAlikeRows() ? paintRow(plane, *space) : paintRGB(plane, *space);
}

}  // namespace zerafin
