#include "platform/draw/Coverage.h"

#include <cairo.h>

#include <cmath>
#include <cstring>
#include <new>

namespace zerafin {
namespace {

// The scan converter counts in 1/256 pixel, in 32 bits.
constexpr double farthestCoordinate = 1 << 20;

// How far a curve's chords may stray from it, in pixels.
constexpr double flatness = 0.05;

// Sides of a polygon beyond the view may be moved as long as they stay beyond it: the winding
// inside the view depends only on what passes through it and around it.
class ViewClipper {
  public:
    explicit ViewClipper(const Rect& view)
        : low{view.minX(), view.minY()}, high{view.maxX(), view.maxY()} {}

    void move(Point p) { contour.assign(1, p); }
    void line(Point p) { contour.push_back(p); }
    void cubic(Point c1, Point c2, Point end, int depth = 0) {
        const Point start = contour.back();
        const Point points[] = {start, c1, c2, end};
        if (depth == 100 || liesOnOneSide(points) || isFlat(points)) return line(end);
        const auto middle = [](Point a, Point b) { return (a + b) * 0.5; };
        const Point a = middle(start, c1), b = middle(c1, c2), c = middle(c2, end);
        const Point ab = middle(a, b), bc = middle(b, c), half = middle(ab, bc);
        cubic(a, ab, half, depth + 1);
        cubic(bc, c, end, depth + 1);
    }

    // What is left of the contour, for the scan converter.
    void emit(cairo_t* context) {
        cut([&](Point p) { return p.x - low.x; });
        cut([&](Point p) { return p.y - low.y; });
        cut([&](Point p) { return high.x - p.x; });
        cut([&](Point p) { return high.y - p.y; });
        if (contour.size() >= 3) {
            cairo_new_sub_path(context);
            for (const Point p : contour) cairo_line_to(context, p.x, p.y);
            cairo_close_path(context);
        }
        contour.clear();
    }

  private:
    bool liesOnOneSide(const Point (&points)[4]) const {
        const auto all = [&](auto test) { return std::ranges::all_of(points, test); };
        return all([&](Point p) { return p.x < low.x; }) ||
               all([&](Point p) { return p.x > high.x; }) ||
               all([&](Point p) { return p.y < low.y; }) ||
               all([&](Point p) { return p.y > high.y; });
    }

    static bool isFlat(const Point (&p)[4]) {
        const Point bend1 = p[0] * 2 + p[3] - p[1] * 3, bend2 = p[0] + p[3] * 2 - p[2] * 3;
        return std::max(length(bend1), length(bend2)) <= 4 * flatness;
    }

    // Keeps the part of the polygon where the distance is not negative.
    template <class Distance>
    void cut(Distance distance) {
        std::vector<Point> kept;
        for (std::size_t i = 0; i < contour.size(); i++) {
            const Point from = contour[i], to = contour[(i + 1) % contour.size()];
            const double before = distance(from), after = distance(to);
            if (before >= 0) kept.push_back(from);
            if ((before >= 0) != (after >= 0))
                kept.push_back(from + (to - from) * (before / (before - after)));
        }
        contour = std::move(kept);
    }

    Point low, high;
    std::vector<Point> contour;
};

// Contours on their way into pixels.
struct PlacedContour {
    std::span<const PathElement> elements;
    AffineTransform toPixels;
};

// Hands over each element in pixels, quadratic curves as cubics.
template <class Move, class Line, class Cubic, class Close>
void forEachPixelElement(const std::vector<PlacedContour>& contours, Move move, Line line,
                         Cubic cubic, Close close) {
    Point current, start;
    for (const auto& [elements, toPixels] : contours)
        for (const PathElement& element : elements) {
            const Point a = toPixels.apply(element.points[0]);
            switch (element.kind) {
                case PathElement::move:
                    move(a), start = current = a;
                    break;
                case PathElement::line:
                    line(a), current = a;
                    break;
                case PathElement::quadratic: {
                    const Point end = toPixels.apply(element.points[1]);
                    cubic(current + (a - current) * (2.0 / 3), end + (a - end) * (2.0 / 3), end);
                    current = end;
                    break;
                }
                case PathElement::cubic: {
                    const Point end = toPixels.apply(element.points[2]);
                    cubic(a, toPixels.apply(element.points[1]), end), current = end;
                    break;
                }
                case PathElement::close:
                    close(), current = start;
                    break;
            }
        }
}

}  // namespace

PixelBox PixelBox::around(const Rect& rect, const PixelBox& limits) {
    if (rect.isNull()) return {};
    const auto whole = [](double edge, int low, int high) {
        return std::isnan(edge) ? low : static_cast<int>(std::clamp<double>(edge, low, high));
    };
    return {whole(std::floor(rect.minX()), limits.left, limits.right),
            whole(std::floor(rect.minY()), limits.top, limits.bottom),
            whole(std::ceil(rect.maxX()), limits.left, limits.right),
            whole(std::ceil(rect.maxY()), limits.top, limits.bottom)};
}

CoverageScanner::CoverageScanner(int width, int height, int top, int bottom)
    : picture{0, 0, width, height},
      firstRow(std::max(top - 1, 0)),
      stride(cairo_format_stride_for_width(CAIRO_FORMAT_A8, width)),
      rows(static_cast<std::uint8_t*>(std::calloc(bottom - firstRow, stride))),
      bytes(rows.get() - firstRow * stride),
      surface(cairo_image_surface_create_for_data(bytes, CAIRO_FORMAT_A8, width, bottom,
                                                  static_cast<int>(stride))),
      context(cairo_create(surface)) {
    if (!rows || cairo_status(context) != CAIRO_STATUS_SUCCESS) {
        cairo_destroy(context);
        cairo_surface_destroy(surface);
        throw std::bad_alloc();
    }
    cairo_set_tolerance(context, flatness);
}

void CoverageScanner::recover() {
    cairo_destroy(context);
    context = cairo_create(surface);
    cairo_set_tolerance(context, flatness);
}

CoverageScanner::~CoverageScanner() {
    cairo_destroy(context);
    cairo_surface_destroy(surface);
}

CoverageScanner::Shape::~Shape() {
    if (!scanner) return;
    for (int y = box.top; y < box.bottom; y++) std::memset(row(box.left, y), 0, box.width());
}

CoverageScanner::Shape CoverageScanner::fill(std::span<const PlacedPath> paths,
                                             const AffineTransform& toPixels, FillRule rule,
                                             bool antialiasing, const PixelBox& within,
                                             const Rect* window) {
    // Contours that lie aside have no part in what is seen.
    const Rect view = within.rect().inset(-2, -2);
    std::vector<PlacedContour> contours;
    for (const PlacedPath& path : paths) {
        const AffineTransform map = path.translation().concatenating(toPixels);
        for (const PathContour& contour : path.path.contours()) {
            if (!contour.box.isFinite()) return {*this, {}};
            if (map.apply(contour.box).intersects(view))
                contours.push_back({contour.elements, map});
        }
    }

    constexpr double infinity = std::numeric_limits<double>::infinity();
    Point low{infinity, infinity}, high{-infinity, -infinity};
    double zero = 0;  // unless a coordinate isn't finite
    const auto include = [&](Point p) {
        zero += (p.x - p.x) + (p.y - p.y);
        low = {p.x < low.x ? p.x : low.x, p.y < low.y ? p.y : low.y};
        high = {p.x > high.x ? p.x : high.x, p.y > high.y ? p.y : high.y};
    };
    forEachPixelElement(
        contours, include, include,
        [&](Point a, Point b, Point c) { include(a), include(b), include(c); }, [] {});
    const Rect extent = Rect::fromEdges(low.x, low.y, high.x, high.y);
    if (zero != 0 || !extent.isFinite()) return {*this, {}};

    // One pixel more on each side: coordinates are rounded on the way.
    const PixelBox box = PixelBox::around(extent.inset(-1, -1), within);
    if (box.isEmpty()) return {*this, {}};

    // The scan converter is less exact in the row in which a side begins. It mustn't seem to begin
    // where the box does.
    const int top = std::max(box.top - 1, firstRow);
    cairo_reset_clip(context);
    if (extent.intersected(box.rect()) != extent) {
        cairo_new_path(context);
        cairo_rectangle(context, box.left, top, box.width(), box.bottom - top);
        cairo_clip(context);
    }
    cairo_new_path(context);
    const bool isCut = window && extent.intersected(*window) != extent;
    if (isCut || extent.minX() < -farthestCoordinate || extent.minY() < -farthestCoordinate ||
        extent.maxX() > farthestCoordinate || extent.maxY() > farthestCoordinate) {
        ViewClipper clipper(isCut ? *window : picture.rect().inset(-16, -16));
        bool open = false;
        const auto finish = [&] {
            if (std::exchange(open, false)) clipper.emit(context);
        };
        Point start;
        const auto resume = [&] {
            if (!std::exchange(open, true)) clipper.move(start);
        };
        forEachPixelElement(
            contours, [&](Point p) { finish(), start = p; },
            [&](Point p) { resume(), clipper.line(p); },
            [&](Point a, Point b, Point c) { resume(), clipper.cubic(a, b, c); }, finish);
        finish();
    } else {
        forEachPixelElement(
            contours, [&](Point p) { cairo_move_to(context, p.x, p.y); },
            [&](Point p) { cairo_line_to(context, p.x, p.y); },
            [&](Point a, Point b, Point c) {
                cairo_curve_to(context, a.x, a.y, b.x, b.y, c.x, c.y);
            },
            [&] { cairo_close_path(context); });
    }

    cairo_set_antialias(context, antialiasing ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
    cairo_set_fill_rule(
        context, rule == FillRule::evenOdd ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    Shape shape{*this, box};
    cairo_fill(context);
    cairo_surface_flush(surface);
    if (top < box.top) std::memset(shape.row(box.left, top), 0, box.width());
    if (cairo_status(context) != CAIRO_STATUS_SUCCESS) {
        recover();
        throw std::bad_alloc();
    }
    return shape;
}

}  // namespace zerafin
