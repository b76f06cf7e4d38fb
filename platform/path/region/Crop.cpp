/*
 * Follows a contour and keeps what runs inside an enlarged box, while stretches outside are
 * replaced by straight lines along its border. `add` must see the segments in order: outer
 * stretches merely extend `chain`, and the next inner segment turns that chain into lines.
 * `finish` closes the ring and gives the result away, so it is called once, after the last `add`.
 */
#include "platform/path/region/Crop.h"

#include "platform/path/BernsteinRoots.h"

namespace zerafin::region {

namespace {

class Cropper {
  public:
    Cropper(const Rect& border, Point start)
        : border(border), chain{isInside(start) ? start : clamped(start)} {}

    void add(const Segment& segment) {
        const Rect hull = segment.controlPointBox();
        if (hull.minX() >= border.minX() && hull.maxX() <= border.maxX() &&
            hull.minY() >= border.minY() && hull.maxY() <= border.maxY())
            return addInner(segment);
        if (hull.maxX() <= border.minX() || hull.minX() >= border.maxX() ||
            hull.maxY() <= border.minY() || hull.minY() >= border.maxY())
            return addOuter(segment.end());

        // Starting with 1 makes the last part reach the segment's end. Cuts at all four border
        // lines leave each part in one of the nine fields they form, so a part outside can be
        // replaced by its clamped end.
        parameters.assign(1, 1);
        findCrossings(segment, &Point::x, border.minX());
        findCrossings(segment, &Point::x, border.maxX());
        findCrossings(segment, &Point::y, border.minY());
        findCrossings(segment, &Point::y, border.maxY());
        std::sort(parameters.begin(), parameters.end());
        // With a border from 0 to 10 both ways, a line from (-4, 8) to (2, 14) is cut at 1/3 and
        // 2/3. The parts end at (0, 10), (0, 10) and (2, 10) once clamped, which leads round the
        // corner.
        double from = 0;
        for (const double to : parameters) {
            if (to <= from) continue;
            const Segment part = segment.part(from, to);
            // One place may touch the border, not two.
            const int inside =
                isInside(part.at(0.25)) + isInside(part.at(0.5)) + isInside(part.at(0.75));
            if (inside >= 2)
                addInner(part);
            else
                addOuter(part.end());
            from = to;
        }
    }

    std::vector<Segment> finish() {
        // The way from the contour's start goes on from the way back to it.
        for (const Point p : firstChain) addCorner(p);
        addChain();
        return std::move(result);
    }

    bool comesNear = false;

  private:
    bool isInside(Point p) const {
        return p.x >= border.minX() && p.x <= border.maxX() && p.y >= border.minY() &&
               p.y <= border.maxY();
    }
    Point clamped(Point p) const {
        return {std::clamp(p.x, border.minX(), border.maxX()),
                std::clamp(p.y, border.minY(), border.maxY())};
    }

    void findCrossings(const Segment& segment, double Point::*coordinate, double value) {
        const Segment& s = segment;
        if (s.isLine) {
            // A line parallel to the border divides by zero, and the infinity or NaN fails the
            // test below.
            const double t =
                (value - s.start().*coordinate) / (s.end().*coordinate - s.start().*coordinate);
            if (t > 0 && t < 1) parameters.push_back(t);
            return;
        }
        // Bernstein weights add up to 1, so taking the value from all four coefficients shifts the
        // whole polynomial, and its roots are the crossings.
        const double offsets[4] = {s.points[0].*coordinate - value, s.points[1].*coordinate - value,
                                   s.points[2].*coordinate - value,
                                   s.points[3].*coordinate - value};
        forEachBernsteinRoot(offsets, [&](double t) { parameters.push_back(t); });
    }

    void addInner(const Segment& segment) {
        addCorner(segment.start());
        // The first chain begins somewhere along the way round, so it is kept back until `finish`
        // can join it to the last one.
        if (comesNear)
            addChain();
        else
            firstChain = chain;
        comesNear = true;
        result.push_back(segment);
        chain.assign(1, segment.end());
    }

    // Beyond one side of the border, or beyond a corner, any way to `end` winds alike.
    void addOuter(Point end) { addCorner(clamped(end)); }

    // A way there and back along one side leaves nothing.
    void addCorner(Point p) {
        // On the side x = 0, going from (0, 0) to (0, 5) and back drops (0, 5) and adds nothing.
        // Comparing exactly works because `clamped` returns the border's own values.
        if (chain.size() >= 2) {
            const Point a = chain[chain.size() - 2], b = chain.back();
            const bool sameX =
                a.x == b.x && b.x == p.x && (p.x == border.minX() || p.x == border.maxX());
            const bool sameY =
                a.y == b.y && b.y == p.y && (p.y == border.minY() || p.y == border.maxY());
            if (sameX || sameY) chain.pop_back();
        }
        if (chain.back() != p) chain.push_back(p);
    }

    void addChain() {
        for (std::size_t i = 1; i < chain.size(); i++)
            result.push_back(Segment::line(chain[i - 1], chain[i]));
    }

    Rect border;
    std::vector<Point> chain;       // along the border, since the last inner segment
    std::vector<Point> firstChain;  // before the first one
    std::vector<double> parameters;
    std::vector<Segment> result;
};

}  // namespace

CroppedContour crop(const Contour& contour, const Rect& box) {
    // A box of 100 by 40 gets a margin of 25 and so a border of 150 by 90.
    const double margin = std::max(box.width, box.height) / 4;
    const Rect border = box.inset(-margin, -margin);
    Cropper cropper(border, contour.segments[0].start());
    for (const Segment& segment : contour.segments) cropper.add(segment);
    std::vector<Segment> segments = cropper.finish();
    return {{std::move(segments), border.intersected(contour.box), contour.operand, contour.index},
            cropper.comesNear};
}

}  // namespace zerafin::region
