/*
 * Paints triangles and patches into a grid of pixels, each with 64 places, and hands out the
 * result row by row. For each part, paint first sets the coefficients that turn shares into
 * numbers; patches are cut into triangles, and each triangle marks the places it covers and leaves
 * its colour in the rows where it shows. read then takes the mean of a pixel's eight rows. The
 * coefficients are shared state, so one part must be finished before the next begins.
 */
#include "platform/pages/MeshGradient.h"

#include <algorithm>
#include <cmath>

#include "platform/draw/Blending.h"
#include "platform/pages/PageDrawingLimit.h"

namespace zerafin {
namespace {

constexpr int fineness = 8;  // places to a pixel, in both directions

// Rows lie a little aside from each other, so that upright edges are smooth, too.
constexpr double shift(int row) {
    // In widths of a place: row 0 gets 0.0625, row 1 gets 5.5 / 8 = 0.6875. As 5 and 8 have no
    // common factor, all eight shifts differ.
    return (row * 5 % fineness + 0.5) / fineness;
}

// Where a row's colour is looked at. No two are in one column.
constexpr int placeOfColor(int row) {
    // The number of a bit in Pixel::covered. Row 2 looks at column 6, so at bit 2 · 8 + 6 = 22.
    return row * fineness + row * 3 % fineness;
}

// Of numbers that aren't negative.
int ceiling(double number) {
    const int whole = static_cast<int>(number);
    return whole + (whole < number);
}

// Which rows and columns of places come first behind a coordinate, within limits in pixels.
int firstBehind(double coordinate, double shift, int low, int high) {
    // Place k lies at (k + shift) / 8. For 2.3 and a shift of 0.5, 18.4 - 0.5 = 17.9 gives 18,
    // which lies at 2.3125. A place exactly on the coordinate counts as behind it, so one of two
    // neighbours gets it. The limits come before the conversion, as far coordinates don't fit an
    // int.
    return ceiling(
        std::clamp<double>(coordinate * fineness - shift, low * fineness, high * fineness));
}

struct Span {
    int first, end;
};

// The pixels that lie between two coordinates, in whole or in part, within limits.
Span touched(double from, double to, int low, int high) {
    constexpr double barely = 1.0 / 256;  // coordinates are rounded on the way
    const auto whole = [&](double edge) {
        return static_cast<int>(std::clamp<double>(edge, low, high));
    };
    // An end at 3.002 is taken for 3, so pixel 3 is not touched.
    return {whole(std::floor(from + barely)), whole(std::ceil(to - barely))};
}

// The pixels that a triangle touches, and the places in it. Of those on its edge, each belongs to
// one of the neighbours there.
class Triangle {
  public:
    Triangle(const Point (&corners)[3], const PixelBox& box) : box(box) {
        for (int i = 0; i < 3; i++) {
            Point from = corners[i], to = corners[(i + 1) % 3];
            // Always from the smaller y, so that two triangles with a common side compute the same
            // x on it.
            if (from.y > to.y) std::swap(from, to);
            const auto row = [&](double y) { return firstBehind(y, 0.5, box.top, box.bottom); };
            // A level side has no usable slope, but its first and end are equal, so no row of
            // places asks for it.
            sides[i] = {row(from.y), row(to.y), from, to.y, (to.x - from.x) / (to.y - from.y)};
        }
        const auto [low, high] = std::minmax({corners[0].y, corners[1].y, corners[2].y});
        rows = touched(low, high, box.top, box.bottom);
    }

    // Of pixels.
    Span rows;
    Span columns;  // in the row that was entered

    // Goes to a row of pixels.
    void enter(int y) {
        // The wrong way round on purpose: if no side is met, the span is empty.
        double left = box.right, right = box.left;
        for (const Side& side : sides) {
            // Only the stretch of the side within this row of pixels counts. It is straight, so
            // its outermost x are at its two ends.
            const double top = std::max<double>(y, side.start.y);
            const double bottom = std::min<double>(y + 1, side.endY);
            if (top > bottom) continue;
            for (const double edge : {top, bottom}) {
                // No number for a level side, whose ends are those of the others.
                const double x = side.start.x + (edge - side.start.y) * side.slope;
                // The old bound must be the first argument: then min and max keep it when x is no
                // number.
                left = std::min(left, x), right = std::max(right, x);
            }
        }
        columns = touched(left, right, box.left, box.right);

        // Shrinks to the columns that all eight rows have in common.
        fullLeft = box.left * fineness, fullRight = box.right * fineness;
        for (int i = 0; i < fineness; i++) {
            const int row = y * fineness + i;
            // A row of places that no side crosses keeps these, so it covers nothing and no pixel
            // counts as full.
            double low = box.right, high = box.left;
            for (const Side& side : sides) {
                if (row < side.first || row >= side.end) continue;
                const double x =
                    side.start.x + ((row + 0.5) / fineness - side.start.y) * side.slope;
                low = std::min(low, x), high = std::max(high, x);
            }
            starts[i] = firstBehind(low, shift(i), box.left, box.right);
            ends[i] = firstBehind(high, shift(i), box.left, box.right);
            fullLeft = std::max(fullLeft, starts[i]), fullRight = std::min(fullRight, ends[i]);
        }
    }
    bool covers(int x) const { return x * fineness >= fullLeft && (x + 1) * fineness <= fullRight; }

    struct Part {
        std::uint64_t covered = 0;
        Point center;  // of the pixel, where no place is covered
    };
    Part partOf(int x, int y) const {
        Part part;
        int count = 0;
        for (int i = 0; i < fineness; i++) {
            const int from = std::max(starts[i] - x * fineness, 0);
            const int to = std::min(ends[i] - x * fineness, fineness);
            if (from >= to) continue;
            // From 2 to 5, 32 - 4 = 28 sets bits 2, 3 and 4, which then move up by 8 for each row.
            part.covered |= std::uint64_t((1 << to) - (1 << from)) << (i * fineness);
            count += to - from;
            // The middle of the run, weighted by its length and measured in places: 2, 3 and 4
            // have theirs at (2 + 5 - 1) / 2 = 3. Dividing by 8 later makes it a part of a pixel.
            part.center =
                part.center + Point{(from + to - 1) / 2.0 + shift(i), i + 0.5} * (to - from);
        }
        part.center = count == 0 ? Point{0.5, 0.5} : part.center * (1.0 / (count * fineness));
        part.center = part.center + Point{double(x), double(y)};
        return part;
    }

  private:
    struct Side {
        int first, end;  // rows of places that it crosses
        Point start;
        double endY, slope;
    };

    const PixelBox& box;
    Side sides[3];
    int starts[fineness], ends[fineness];  // of places, in each row
    int fullLeft, fullRight;               // where all rows are covered
};

}  // namespace

// The function for colours is kept by reference and must outlive the gradient. pixels is declared
// before touchedPixels, which takes its size from it.
MeshGradient::MeshGradient(const PixelBox& box, ColorModel model, int numberCount,
                           const Colors& colors)
    : box(box),
      model(model),
      numberCount(numberCount),
      colors(colors),
      pixels(std::size_t(box.width()) * box.height()),
      touchedPixels{box, std::vector<std::uint8_t>(pixels.size())} {}

void MeshGradient::paint(const MeshPart& part) {
    constexpr double farthest = 1e9;  // nothing that is meant to be seen reaches so far
    // Asked this way round, the test also turns away coordinates that are no number.
    for (const Point p : part.points())
        if (!(std::abs(p.x) < farthest && std::abs(p.y) < farthest)) return;
    const auto& corners = part.corners;
    const auto* const triangle = std::get_if<0>(&part.area);
    for (int i = 0; i < numberCount; i++) {
        start[i] = corners[0][i];
        across[i] = corners[1][i] - corners[0][i];
        up[i] = corners[2][i] - corners[0][i];
        // Makes the formula meet the fourth corner. With corners 0, 1, 0, 0 the twist is 0 - 0 - 1
        // = -1, and at (1, 1) 0 + 1 + 0 - 1 = 0.
        twist[i] = triangle ? 0 : corners[3][i] - corners[2][i] - across[i];
    }
    if (triangle)
        paint({(*triangle)[0], {0, 0}}, {(*triangle)[1], {1, 0}}, {(*triangle)[2], {0, 1}});
    else
        std::get<MeshPatch>(part.area).cut(box, [this](const MeshCorner& a, const MeshCorner& b,
                                                       const MeshCorner& c) { paint(a, b, c); });
}

void MeshGradient::paint(const MeshCorner& a, const MeshCorner& b, const MeshCorner& c) {
    PageDrawingLimit::check();
    const Point ab = b.place - a.place, ac = c.place - a.place;
    const Point shareB = b.share - a.share, shareC = c.share - a.share;
    // Twice the area, with a sign for the direction; the divisions below cancel the sign.
    const double area = cross(ab, ac);
    constexpr double leastArea = 1e-9;  // covers no place
    if (std::abs(area) < leastArea) return;
    // How much the shares change for one pixel to the right and one down, solved so that b and c
    // get exactly their own.
    const Point toRight = (shareB * ac.y - shareC * ab.y) * (1 / area);
    const Point down = (shareC * ab.x - shareB * ac.x) * (1 / area);
    const auto componentsIn = [&](Point place) {
        const Point way = place - a.place, share = a.share + toRight * way.x + down * way.y;
        // The middle of a pixel that is only touched may lie outside the triangle, where the
        // shares would leave their range.
        return componentsAt({std::clamp(share.x, 0.0, 1.0), std::clamp(share.y, 0.0, 1.0)});
    };

    Triangle triangle({a.place, b.place, c.place}, box);
    for (int y = triangle.rows.first; y < triangle.rows.end; y++) {
        triangle.enter(y);
        const std::size_t row = std::size_t(y - box.top) * box.width();
        for (int x = triangle.columns.first; x < triangle.columns.end; x++) {
            const std::size_t index = row + (x - box.left);
            // Even when no place is covered, since the shape holds every touched pixel in full.
            touchedPixels.bytes[index] = 255;
            Pixel& pixel = pixels[index];
            if (triangle.covers(x)) {
                pixel.covered = ~std::uint64_t{0};
                pixel.rows.fill(componentsIn({x + 0.5, y + 0.5}));
                continue;
            }
            const auto part = triangle.partOf(x, y);
            // A part that covers nothing here gives its colour only to a pixel that is still
            // empty.
            if (part.covered == 0 && pixel.covered != 0) continue;
            const Components components = componentsIn(part.center);
            // Places covered now or by nothing so far. If a part covers columns 0 to 3 of an empty
            // pixel, all rows take its colour; if the next covers 4 to 7, rows 2, 4, 5 and 7
            // change, and the pixel shows half of each.
            const std::uint64_t taken = part.covered | ~pixel.covered;
            for (int i = 0; i < fineness; i++)
                if (taken >> placeOfColor(i) & 1) pixel.rows[i] = components;
            pixel.covered |= part.covered;
        }
    }
}

MeshGradient::Components MeshGradient::componentsAt(Point share) const {
    const auto x = static_cast<float>(share.x), y = static_cast<float>(share.y);
    const auto number = [&](int i) {
        return start[i] + across[i] * x + (up[i] + twist[i] * x) * y;
    };
    std::array<float, 4> components{};
    if (colors) {
        MeshPart::Numbers numbers;
        for (int i = 0; i < numberCount; i++) numbers[i] = number(i);
        colors(numbers, components);
    } else {
        // Numbers from numberCount on are still 0 from construction, so going through all four
        // does no harm.
        for (int i = 0; i < 4; i++) components[i] = number(i);
    }
    Components result;
    std::ranges::transform(components, result.begin(), blending::Scale<std::uint8_t>::fromUnit);
    return result;
}

void MeshGradient::read(int x, int y, int count, float* values) const {
    const int size = componentCount(model) + 1;
    // The whole run must lie in the box; nothing is clipped here.
    const Pixel* pixel = &pixels[std::size_t(y - box.top) * box.width() + (x - box.left)];
    for (int i = 0; i < count; i++, pixel++) {
        for (int c = 0; c < size - 1; c++) {
            int sum = 0;
            for (const Components& row : pixel->rows) sum += row[c];
            // Four rows of 255 and four of 0 give 1020 / 2040 = 0.5.
            values[i * size + c] = sum / (255.f * fineness);
        }
        // Opaque even where nothing was painted: which pixels count is told by shape().
        values[i * size + size - 1] = 1;
    }
    invertInks(model, std::span(values, count * size));
}

}  // namespace zerafin
