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

// A few shapes tell how many lie on each.
bool haveManyLayers(std::span<const Shape> shapes) {
    constexpr std::size_t few = 8, sampleCount = 16;
    if (shapes.size() <= few) return false;
    std::size_t overlaps = 0;
    for (std::size_t i = 0; i < sampleCount; i++) {
        const Box& box = shapes[i * shapes.size() / sampleCount].box;
        for (const Shape& shape : shapes) overlaps += box.overlaps(shape.box);
    }
    return overlaps > few * sampleCount;
}

class Uniter {
  public:
    Uniter(Windings windings, bool isClockwise, PathBudget& work)
        : windings(windings), isClockwise(isClockwise), work(work) {}

    std::vector<Contour> unite(std::span<const Shape> shapes) {
        std::vector<Contour> contours;
        const bool divide = haveManyLayers(shapes);
        if (divide) {
            contours = unite(shapes.first(shapes.size() / 2));
            std::ranges::move(unite(shapes.subspan(shapes.size() / 2)),
                              std::back_inserter(contours));
        } else {
            for (const Shape& shape : shapes)
                contours.insert(contours.end(), shape.contours.begin(), shape.contours.end());
        }
        if (doCancel) return {};

        SelectedRegion region =
            selectRegion(contours, {Operation::normalize, FillRule::nonZero}, work);
        if (!divide && windings == Windings::summed)
            doCancel = isClockwise ? region.mostWinding > 0 : region.leastWinding < 0;
        return std::move(region.contours);
    }

    bool doCancel = false;

  private:
    Windings windings;
    bool isClockwise;
    PathBudget& work;
};

}  // namespace

std::optional<std::vector<Contour>> uniteByHalves(std::span<const Contour> contours,
                                                  bool isClockwise, Windings windings,
                                                  PathBudget& work) {
    const std::vector<Shape> shapes = shapesOf(contours, isClockwise);
    if (!haveManyLayers(shapes)) return std::nullopt;
    Uniter uniter(windings, isClockwise, work);
    std::vector<Contour> united = uniter.unite(shapes);
    if (uniter.doCancel) return std::nullopt;
    return united;
}

}  // namespace zerafin::region
