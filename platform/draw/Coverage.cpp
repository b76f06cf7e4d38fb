/*
 * Turns paths into 8-bit coverage by letting cairo fill them on a sheet of bytes that the scanner
 * owns. `fill` gathers the contours that reach the wanted pixels, limits drawing to a box around
 * them, and sends each contour to cairo, directly or through a clipper when it reaches too far.
 * `scan` then fills the path and returns a `Shape`, which refers to the bytes on the sheet and
 * wipes them when it goes. Shapes therefore have to go before the next `fill`, and before the
 * scanner.
 */
#include "platform/draw/Coverage.h"

#include <cairo.h>

#include <cmath>
#include <cstring>
#include <new>

namespace zerafin {
namespace {

// The scan converter counts in these, in 32 bits.
constexpr double subpixels = 256;
// Times 256 this is 2^28, which leaves a factor of 8 below the limit of signed 32 bits.
constexpr double farthestCoordinate = 1 << 20;

// How far a curve's chords may stray from it, in pixels.
constexpr double flatness = 0.05;

class CairoPen {
  public:
    explicit CairoPen(cairo_t* context) : context(context) {}

    void move(Point p) { cairo_move_to(context, p.x, p.y); }
    void line(Point p) { cairo_line_to(context, p.x, p.y); }
    void cubic(Point a, Point b, Point end) {
        cairo_curve_to(context, a.x, a.y, b.x, b.y, end.x, end.y);
    }
    void close() { cairo_close_path(context); }

  private:
    cairo_t* context;
};

// Sides of a polygon beyond the view may be moved as long as they stay beyond it: the winding
// inside the view depends only on what passes through it and around it.
class ViewClipper {
  public:
    ViewClipper(const Rect& view, CairoPen& pen)
        : low{view.minX(), view.minY()}, high{view.maxX(), view.maxY()}, pen(pen) {}

    void move(Point p) { contour.assign(1, p); }
    void line(Point p) { contour.push_back(p); }
    // Halves the curve until a chord will do. A curve stays within the hull of its four points, so
    // one with these beyond the same edge may become a chord there too. The depth ends the halving
    // where rounding keeps a huge curve from getting flat.
    void cubic(Point c1, Point c2, Point end, int depth = 0) {
        const Point start = contour.back();
        const Point points[] = {start, c1, c2, end};
        if (depth == 100 || liesOnOneSide(points) || isFlat(points)) return line(end);
        const auto middle = [](Point a, Point b) { return (a + b) * 0.5; };
        const Point a = middle(start, c1), b = middle(c1, c2), c = middle(c2, end);
        const Point ab = middle(a, b), bc = middle(b, c), half = middle(ab, bc);
        // The first half has to go first: it leaves its end in `contour`, where the second half
        // finds its start.
        cubic(a, ab, half, depth + 1);
        cubic(bc, c, end, depth + 1);
    }

    // Cuts by one edge after the other, each working on what the last one left. Fewer than three
    // points have no area and are dropped.
    void close() {
        cut([&](Point p) { return p.x - low.x; });
        cut([&](Point p) { return p.y - low.y; });
        cut([&](Point p) { return high.x - p.x; });
        cut([&](Point p) { return high.y - p.y; });
        if (contour.size() < 3) return;
        pen.move(contour[0]);
        for (const Point p : std::span(contour).subspan(1)) pen.line(p);
        pen.close();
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
        // Each bend is three times the distance of a control point from its place on an evenly
        // divided chord, and the curve strays by at most a quarter of the larger bend. Control
        // points 0.06 off give bends of 0.18, within the limit of 0.2, and a curve at most 0.045
        // off.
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
            // One end is inside and the other isn't, so the divisor can't be 0. Distances of 2 and
            // −6 put the new point at 2 / 8 of the way. It comes after `from`, which keeps the
            // order of the contour.
            if ((before >= 0) != (after >= 0))
                kept.push_back(from + (to - from) * (before / (before - after)));
        }
        contour = std::move(kept);
    }

    Point low, high;
    CairoPen& pen;
    std::vector<Point> contour;
};

// A contour on its way into pixels.
struct PlacedContour {
    std::span<const PathElement> elements;
    AffineTransform toPixels;
    Rect box;  // in pixels

    // Hands over each element in pixels, quadratic curves as cubics.
    template <class Pen>
    void draw(Pen& pen) const {
        Point current;
        for (const PathElement& element : elements) {
            const Point a = toPixels.apply(element.points[0]);
            const Point end = toPixels.apply(element.end());
            // A closing element matches none of these kinds; the contour is closed once, after the
            // loop.
            if (element.kind == PathElement::move)
                pen.move(end);
            else if (element.kind == PathElement::line)
                pen.line(end);
            else if (element.kind == PathElement::quadratic)
                pen.cubic(current + (a - current) * (2.0 / 3), end + (a - end) * (2.0 / 3), end);
            else if (element.kind == PathElement::cubic)
                pen.cubic(a, toPixels.apply(element.points[1]), end);
            current = end;
        }
        pen.close();
    }

    // Whether any side runs neither across nor down, as the scan converter sees it.
    bool isSlanted() const {
        // Rounded to 1/256 of a pixel, so that a side from x = 10 to x = 10.001 counts as upright:
        // 2560.256 becomes 2560.
        const auto place = [&](const PathElement& element) {
            const Point p = toPixels.apply(element.end()) * subpixels;
            return Point{std::nearbyint(p.x), std::nearbyint(p.y)};
        };
        const Point start = place(elements.front());
        Point current = start;
        for (const PathElement& element : elements.subspan(1)) {
            const Point next = element.kind == PathElement::close ? start : place(element);
            const bool isCurve = element.pointCount() > 1;
            if (isCurve || (next.x != current.x && next.y != current.y)) return true;
            current = next;
        }
        // The side that closes an open contour counts as well.
        return start.x != current.x && start.y != current.y;
    }
};

// All that has a part in what is seen.
struct Outline {
    std::vector<PlacedContour> contours;
    Rect extent = Rect::null();
    bool isSlanted = false;  // also if what is slanted lies aside
};

// Empty when a coordinate isn't finite.
Outline outlineWithin(const Rect& view, std::span<const PlacedPath> paths,
                      const AffineTransform& toPixels) {
    Outline outline;
    for (const PlacedPath& path : paths) {
        const AffineTransform map = path.translation().concatenating(toPixels);
        for (const auto& [elements, box] : path.path.contours()) {
            const PlacedContour contour{elements, map, map.apply(box)};
            if (!box.isFinite() || !contour.box.isFinite()) return {};
            // Asked before the contour may be skipped, so that the answer doesn't depend on which
            // part of the shape is in view.
            outline.isSlanted = outline.isSlanted || contour.isSlanted();
            // A contour with its box aside can't wind around a pixel in the view.
            if (!contour.box.intersects(view)) continue;
            outline.contours.push_back(contour);
            outline.extent = outline.extent.united(contour.box);
        }
    }
    return outline;
}

// Covers nothing, but keeps the scan converter from treating a shape in another way where only its
// upright contours are seen.
void addSpeck(cairo_t* context, Point pixel) {
    // There and back along one line has no area, but the line is slanted even after rounding to
    // subpixels.
    cairo_move_to(context, pixel.x, pixel.y);
    cairo_line_to(context, pixel.x + 1 / subpixels, pixel.y + 1 / subpixels);
    cairo_close_path(context);
}

// Cut off at the view unless all of it is near enough.
void draw(const PlacedContour& contour, cairo_t* context, const Rect& nearEnough,
          const Rect& view) {
    CairoPen pen(context);
    if (nearEnough.encloses(contour.box)) return contour.draw(pen);
    ViewClipper clipper(view, pen);
    contour.draw(clipper);
}

}  // namespace

PixelBox PixelBox::around(const Rect& rect, const PixelBox& limits) {
    if (rect.isNull()) return {};
    // Clamped before the cast, since a double beyond the range of int has no defined result. An
    // edge that isn't a number goes to the near limit. From 1.2 to 3.5 gives the pixels 1 to 4,
    // the last one excluded; a rectangle beyond the limits collapses onto one of them and is
    // empty.
    const auto whole = [](double edge, int low, int high) {
        return std::isnan(edge) ? low : static_cast<int>(std::clamp<double>(edge, low, high));
    };
    return {whole(std::floor(rect.minX()), limits.left, limits.right),
            whole(std::floor(rect.minY()), limits.top, limits.bottom),
            whole(std::ceil(rect.maxX()), limits.left, limits.right),
            whole(std::ceil(rect.maxY()), limits.top, limits.bottom)};
}

// Memory starts one row above `top`, for the row that `rowAbove` adds, and is zeroed, as `fill`
// expects a blank sheet. `bytes` is set back so that rows count from the top of the picture. The
// members are set up in the order of their declaration, which the later ones rely on.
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
        // The destructor doesn't run when the constructor throws, so these are released here;
        // `rows` frees itself.
        cairo_destroy(context);
        cairo_surface_destroy(surface);
        throw std::bad_alloc();
    }
    cairo_set_tolerance(context, flatness);
}

// An error sticks to a cairo context, so a new one takes its place on the same surface. The
// tolerance has to be set again; the clip, fill rule and antialiasing are set with each shape.
void CoverageScanner::recover() {
    cairo_destroy(context);
    context = cairo_create(surface);
    cairo_set_tolerance(context, flatness);
}

CoverageScanner::~CoverageScanner() {
    cairo_destroy(context);
    // The surface draws into `rows` without owning it, and so goes first: members are freed after
    // this body.
    cairo_surface_destroy(surface);
}

CoverageScanner::Shape::~Shape() {
    // Moved from, so the bytes belong to another shape.
    if (!scanner) return;
    for (int y = box.top; y < box.bottom; y++) std::memset(row(box.left, y), 0, box.width());
}

CoverageScanner::Shape CoverageScanner::fill(std::span<const PlacedPath> paths,
                                             const AffineTransform& toPixels, FillRule rule,
                                             bool antialiasing, const PixelBox& within,
                                             const Rect* window) {
    // Looks two pixels further than asked, to keep contours that rounding could bring in.
    const Outline outline = outlineWithin(within.rect().inset(-2, -2), paths, toPixels);
    // One pixel more on each side: coordinates are rounded on the way.
    const PixelBox box = PixelBox::around(outline.extent.inset(-1, -1), within);
    if (box.isEmpty()) return {*this, {}};

    // A clip stays on the context and further ones just narrow it, so that of the last shape has
    // to go.
    cairo_reset_clip(context);
    // Paint outside the box would stay on the sheet, as the shape wipes no more than its box. This
    // replaces the current path and so comes before the contours.
    if (!box.rect().encloses(outline.extent)) limitTo(box);
    cairo_new_path(context);
    if (outline.isSlanted) addSpeck(context, {double(box.left), double(box.top)});
    const Rect reachable{-farthestCoordinate, -farthestCoordinate, 2 * farthestCoordinate,
                         2 * farthestCoordinate};
    const Rect& uncut = window ? *window : reachable;
    // Without a window, contours are cut at the whole picture with a margin of 16 pixels, not at
    // `within`, so the cuts fall in the same places whichever rows are asked for. With one,
    // whatever leaves the window is cut right at its edges.
    const Rect view = window ? *window : picture.rect().inset(-16, -16);
    for (const PlacedContour& contour : outline.contours) draw(contour, context, uncut, view);
    return scan(box, rule, antialiasing);
}

void CoverageScanner::limitTo(const PixelBox& box) {
    cairo_new_path(context);
    cairo_rectangle(context, box.left, rowAbove(box), box.width(), box.bottom - rowAbove(box));
    cairo_clip(context);
}

// Of the current path.
CoverageScanner::Shape CoverageScanner::scan(const PixelBox& box, FillRule rule,
                                             bool antialiasing) {
    cairo_set_antialias(context, antialiasing ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
    cairo_set_fill_rule(
        context, rule == FillRule::evenOdd ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    // Made before filling, so that the box is wiped even when this ends in an exception.
    Shape shape{*this, box};
    cairo_fill(context);
    // Cairo has to finish its drawing before the bytes are used directly.
    cairo_surface_flush(surface);
    const int above = rowAbove(box);
    // This row lies outside the box, so the shape wouldn't wipe it. For a box from row 40 it is
    // row 39; at the first row of the sheet there is none. It comes before the check so that a
    // failure leaves it blank too.
    if (above < box.top) std::memset(shape.row(box.left, above), 0, box.width());
    if (cairo_status(context) != CAIRO_STATUS_SUCCESS) {
        recover();
        throw std::bad_alloc();
    }
    return shape;
}

}  // namespace zerafin
