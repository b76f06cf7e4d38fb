/*
 * Turns paths into outlines of the regions they cover. The set operations share one route:
 * combined pairs the elements of both paths with their normalized marks, regionOutline computes,
 * and fromOutline marks the result so that a later normalized can return it as it is. Strokes take
 * another route, from pen pieces to either one covered outline or a plain list of overlapping
 * contours.
 */
#include "platform/path/PathStorage.h"
#include "platform/path/region/ConnectedOutlines.h"
#include "platform/path/region/RegionOperation.h"
#include "platform/path/stroke/Stroker.h"

namespace zerafin {

using region::Operation;

// The outline must already be normalized, since the mark set here is believed by later calls. An
// empty outline leaves storage null.
Path Path::fromOutline(std::vector<PathElement> outline) {
    Path result;
    if (!outline.empty())
        result.storage = std::make_shared<const Storage>(std::move(outline), true);
    return result;
}

Path Path::combined(const Path& other, Operation operation, FillRule rule,
                    PathBudget* budget) const {
    const auto operand = [](const Path& path) {
        return region::Operand{path.elements(), path.storage && path.storage->isNormalized};
    };
    return fromOutline(regionOutline(operand(*this), operand(other), operation, rule, budget));
}

// A marked path comes back unchanged whatever the rule, and without touching the budget.
Path Path::normalized(FillRule rule, PathBudget* budget) const {
    return storage && storage->isNormalized ? *this
                                            : combined({}, Operation::normalize, rule, budget);
}

Path Path::united(const Path& other, FillRule rule, PathBudget* budget) const {
    return combined(other, Operation::unite, rule, budget);
}
Path Path::intersection(const Path& other, FillRule rule, PathBudget* budget) const {
    return combined(other, Operation::intersect, rule, budget);
}
Path Path::subtracting(const Path& other, FillRule rule, PathBudget* budget) const {
    return combined(other, Operation::subtract, rule, budget);
}
// Computes the whole intersection, so shapes that share just an edge or a corner don't count as
// intersecting.
bool Path::intersects(const Path& other, FillRule rule, PathBudget* budget) const {
    return !intersection(other, rule, budget).isEmpty();
}

std::vector<Path> Path::components() const {
    const Path regions = normalized(FillRule::evenOdd);
    std::vector<Path> result;
    for (std::vector<PathElement>& outline : region::connectedOutlines(regions.elements()))
        result.push_back(fromOutline(std::move(outline)));
    return result;
}

namespace {

std::vector<std::vector<Segment>> penPieces(const Path& path, const StrokeOptions& options) {
    // Written as a negated comparison so that NaN is refused too.
    if (!(options.width > 0) || !std::isfinite(options.width)) return {};
    Stroker stroker(options);
    forEachContour(path.elements(), false, [&](std::span<const Segment> contour, bool isClosed) {
        stroker.add(contour, isClosed);
    });
    return std::move(stroker.pieces);
}

}  // namespace

Path Path::stroked(const StrokeOptions& options, PathBudget* budget) const {
    return fromOutline(region::coveredOutline(penPieces(*this, options), budget));
}

Path Path::strokePieces(const StrokeOptions& options) const {
    const std::vector<std::vector<Segment>> pieces = penPieces(*this, options);
    std::size_t count = 0;
    // One element for each segment plus a move and a close: four sides make 6.
    for (const std::vector<Segment>& piece : pieces) count += piece.size() + 2;
    std::vector<PathElement> area;
    area.reserve(count);
    for (const std::vector<Segment>& piece : pieces) {
        area.push_back({PathElement::move, {piece.front().start()}});
        for (const Segment& side : piece) {
            if (side.isLine)
                area.push_back({PathElement::line, {side.end()}});
            else
                area.push_back({PathElement::cubic, {side.points[1], side.points[2], side.end()}});
        }
        area.push_back({PathElement::close, {}});
    }
    // Pieces may overlap, so this path must not get the normalized mark.
    return Path(std::move(area));
}

}  // namespace zerafin
