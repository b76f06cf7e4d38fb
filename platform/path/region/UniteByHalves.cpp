#include "platform/path/region/UniteByHalves.h"

#include <algorithm>

#include "platform/path/region/SelectedRegion.h"

namespace zerafin::region {

namespace {

// Neighbours whose windings may cancel within, but not with others: an outline and its holes.
struct Shape {
    std::span<const Contour> contours;
    Box box;
};

// Holes come after their outline, or just before it.
std::vector<Shape> shapesOf(std::span<const Contour> contours, bool isClockwise) {
    const Point direction = mainDirection(contours);
    std::vector<Shape> shapes;
    bool awaitsOutline = false;
    for (std::size_t i = 0, first = 0; i < contours.size(); i++) {
        const bool isHole = (contours[i].doubledArea() < 0) != isClockwise;
        const Box box = contours[i].boxAlong(direction);
        const bool isFirst =
            !awaitsOutline && !(isHole && i > 0 && shapes.back().box.contains(box));
        if (isFirst) {
            shapes.push_back({{}, box});
            first = i;
            awaitsOutline = isHole;
        } else if (!isHole) {
            awaitsOutline = false;
        }
        shapes.back().contours = contours.subspan(first, i + 1 - first);
        shapes.back().box = shapes.back().box.united(box);
    }
    return shapes;
}

// Whether boxes are those of shapes that may run side by side all along, apart by next to nothing.
// Equal shapes are no trouble.
bool areNearlyEqual(const Box& a, const Box& b) {
    const double difference = std::max({std::abs(a.left - b.left), std::abs(a.right - b.right),
                                        std::abs(a.low - b.low), std::abs(a.high - b.high)});
    const double size = std::max(a.right - a.left, a.high - a.low);
    return difference > relativeTolerance * size && difference < size / 64;
}

enum class Layers { few, many, nearlyEqual };

// A few shapes tell how many lie on each. Nearly equal ones count as many from two on, since every
// two of them cross all along. (The pieces of a stroke are too small for that.)
Layers layersOf(std::span<const Shape> shapes, Windings windings) {
    constexpr std::size_t few = 8, sampleCount = 16;
    const std::size_t samples = std::min(sampleCount, shapes.size());
    std::size_t overlaps = 0;
    for (std::size_t i = 0; i < samples; i++) {
        const Box& box = shapes[i * shapes.size() / samples].box;
        for (const Shape& shape : shapes) {
            overlaps += box.overlaps(shape.box);
            if (windings == Windings::summed && areNearlyEqual(box, shape.box))
                return Layers::nearlyEqual;
        }
    }
    return overlaps > few * samples ? Layers::many : Layers::few;
}

class Uniter {
  public:
    // With a sign, only places that shapes wind around that way count.
    Uniter(Windings windings, bool isClockwise, PathBudget& work, int sign = 0)
        : windings(windings), isClockwise(isClockwise), work(work), sign(sign) {}

    std::vector<Contour> unite(std::span<const Shape> shapes) {
        std::vector<Contour> contours;
        const bool divide = layersOf(shapes, windings) != Layers::few;
        if (divide) {
            contours = unite(shapes.first(shapes.size() / 2));
            std::ranges::move(unite(shapes.subspan(shapes.size() / 2)),
                              std::back_inserter(contours));
        } else {
            for (const Shape& shape : shapes)
                contours.insert(contours.end(), shape.contours.begin(), shape.contours.end());
        }
        if (doCancel) return {};

        Selection selection{Operation::normalize, FillRule::nonZero};
        if (!divide) selection.sign = sign;
        SelectedRegion region = selectRegion(contours, selection, work);
        if (!divide && windings == Windings::summed && sign == 0)
            doCancel = isClockwise ? region.mostWinding > 0 : region.leastWinding < 0;
        return std::move(region.contours);
    }

    bool doCancel = false;

  private:
    Windings windings;
    bool isClockwise;
    PathBudget& work;
    int sign;
};

// For nearly equal outlines that cross themselves: what they wind around one way and the other.
// Windings cancel where the two overlap. That must be hairlines, which are covered all the same.
std::optional<std::vector<Contour>> uniteBothWays(std::span<const Shape> shapes, bool isClockwise,
                                                  PathBudget& work) {
    constexpr double hairline = 0x1p-12;  // of the extent
    const auto unite = [&](int sign) {
        return Uniter(Windings::summed, isClockwise, work, sign).unite(shapes);
    };
    std::vector<Contour> both = unite(1), backward = unite(-1);
    for (Contour& contour : backward) contour.operand = 1;
    std::ranges::move(backward, std::back_inserter(both));

    const Rect box = boxOf(both);
    const double width = hairline * std::max(box.width, box.height);
    for (const Contour& common :
         selectRegion(both, {Operation::intersect, FillRule::nonZero}, work).contours)
        if (common.doubledArea() > width * common.roughLength()) return std::nullopt;
    return selectRegion(both, {Operation::unite, FillRule::nonZero}, work).contours;
}

}  // namespace

std::optional<std::vector<Contour>> uniteByHalves(std::span<const Contour> contours,
                                                  bool isClockwise, Windings windings,
                                                  PathBudget& work) {
    const std::vector<Shape> shapes = shapesOf(contours, isClockwise);
    const Layers layers = layersOf(shapes, windings);
    if (layers == Layers::few) return std::nullopt;
    Uniter uniter(windings, isClockwise, work);
    std::vector<Contour> united = uniter.unite(shapes);
    if (!uniter.doCancel) return united;
    if (layers == Layers::nearlyEqual) return uniteBothWays(shapes, isClockwise, work);
    return std::nullopt;
}

}  // namespace zerafin::region
