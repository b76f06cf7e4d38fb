/*
 * Turns bytes into a fill rule, stroke options, a dash pattern and two paths, and runs the
 * operations on them. check() looks at single results, and checkAreas() at how the areas of
 * several fit together. A broken rule ends in a trap, which stops the process so that the fuzzer
 * records the input. Bytes are read in a fixed order, so the same input repeats the same run.
 */
#include <cstdint>

#include "platform/path/TestPathMeasures.h"

// Two paths from any bytes: every operation ends, by a result or by a clean refusal, results fill
// alike under either rule, and no area is lost or counted twice.
namespace {

using namespace zerafin;

class Bytes {
  public:
    Bytes(const std::uint8_t* data, std::size_t size) : data(data), left(size) {}

    int next() {
        // Zeros go on after the end, so short input still gives complete values, and path() ends
        // with a count of 0.
        if (left == 0) return 0;
        left--;
        return *data++;
    }
    // Mostly small whole numbers, which meet often; now and then any number at all.
    double number() {
        const int first = next();
        // 240 of 256 first bytes end here, with 0 to 15: 37 gives 5. The others take eight more
        // bytes as they are, so infinities and NaN occur too.
        if (first < 240) return first % 16;
        double any = 0;
        for (std::size_t i = 0; i < sizeof any; i++)
            reinterpret_cast<std::uint8_t*>(&any)[i] = std::uint8_t(next());
        return any;
    }
    Point point() {
        const double x = number();
        return {x, number()};
    }
    Path path() {
        std::vector<PathElement> elements;
        // Up to 31 elements of any kind in any order, also without a move at first; the
        // constructor of Path puts that right.
        for (int count = next() % 32; count > 0; count--) {
            PathElement element{PathElement::Kind(next() % 5), {}};
            for (int i = 0; i < element.pointCount(); i++) element.points[i] = point();
            elements.push_back(element);
        }
        return Path(std::move(elements));
    }

    // Moved, point by point, by less and less.
    Path nearCopy(const Path& path) {
        std::vector<PathElement> elements(path.elements().begin(), path.elements().end());
        // From 1 down to 1e-13. Each coordinate moves by 0 to 3 such steps.
        const double step = std::pow(10, -(next() % 14));
        for (PathElement& element : elements)
            for (Point& p : element.points) p = p + Point{next() % 4 * step, next() % 4 * step};
        return Path(std::move(elements));
    }

  private:
    const std::uint8_t* data;
    std::size_t left;
};

void check(const Path& result) {
    const Rect box = result.boundingBox();
    if (result.isEmpty()) return;
    if (!box.isFinite()) __builtin_trap();
    for (const double share : {0.21, 0.47, 0.83}) {
        // In a box from (0, 0) to (10, 10) the first point is (2.1, 7.9).
        const Point p{box.minX() + share * box.extentX(), box.minY() + (1 - share) * box.extentY()};
        // Points close to the outline are left out, as rounding may put them on either side: for a
        // box of 10, those within 0.001.
        if (result.distance(p) > 1e-4 * std::max(box.width, box.height) &&
            result.contains(p, FillRule::nonZero) != result.contains(p, FillRule::evenOdd))
            __builtin_trap();
    }
}

bool isFinite(const Path& path) {
    return std::ranges::all_of(path.elements(), [](const PathElement& element) {
        return std::ranges::all_of(element.points, &Point::isFinite);
    });
}

void checkAreas(const Path& a, const Path& b, FillRule rule) {
    const Path united = a.united(b, rule), common = a.intersection(b, rule),
               rest = a.subtracting(b, rule);
    // Comes before the return below, so results are checked for input with infinite or NaN
    // coordinates as well.
    for (const Path& result : {united, common, rest}) check(result);
    const double areaA = area(a.normalized(rule)), areaB = area(b.normalized(rule));
    const Rect box = a.controlPointBox().united(b.controlPointBox());
    // An area, so it goes with the square of the size: 0.001 for paths within a box of 10.
    const double size = std::max(box.width, box.height), allowed = 1e-5 * size * size;
    // Region operations give nothing for coordinates that aren't finite or are beyond 1e100, so
    // the sums needn't hold there. Written as a negation, the range also turns away a size of NaN.
    if (!isFinite(a) || !isFinite(b) || !(size > 1e-100 && size < 1e100)) return;
    // What both share is in each of the two areas. Squares of area 4 that overlap by 1 give 7 + 1
    // = 4 + 4, and for the rest below, 3 + 1 = 4.
    if (std::abs(area(united) + area(common) - areaA - areaB) > allowed) __builtin_trap();
    if (std::abs(area(rest) + area(common) - areaA) > allowed) __builtin_trap();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    Bytes bytes(data, size);
    const FillRule rule = bytes.next() % 2 ? FillRule::evenOdd : FillRule::nonZero;
    // Width and miter limit can be any number, also negative or NaN.
    const StrokeOptions options{bytes.number(), LineCap(bytes.next() % 3),
                                LineJoin(bytes.next() % 3), bytes.number()};
    const double phase = bytes.number(),
                 pattern[] = {bytes.number(), bytes.number(), bytes.number()};
    // Nearly equal outlines would hardly ever come from independent bytes, so a quarter of the
    // byte values ask for them.
    const bool isNearCopy = bytes.next() % 4 == 0;
    const Path a = bytes.path(), b = isNearCopy ? bytes.nearCopy(a) : bytes.path();
    // The first PathTooComplex ends the run for this input, and later checks are skipped. Any
    // other exception leaves the function.
    try {
        checkAreas(a, b, rule);
        check(a.stroked(options));
        for (const Path& component : b.normalized(rule).components()) check(component);
        check(b.dashed(phase, pattern).stroked(options));
    } catch (const PathTooComplex&) {
    }
    return 0;
}
