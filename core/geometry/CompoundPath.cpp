/*
 * Derives the paths and boxes of a compound path and decides whether it is valid. The derived
 * geometry is built in one go and kept in a cache that is looked up by the storage of the contour,
 * curve and line lists; boxes are added to it later, per transform. Validity draws on both the
 * vertices and the cached bounds.
 */
#include "core/geometry/CompoundPath.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "core/geometry/Coordinates.h"

namespace zerafin {

struct CompoundPath::Geometry {
    // Copies of the lists, which therefore can't be changed in place: the same storage means the
    // same geometry.
    SharedList<ClosedCurve> contours;
    SharedList<OpenCurve> openContours;
    SharedList<LineGeometry> lines;
    Paths paths;

    // Guards only the boxes. The paths are filled in by the constructor and merely read
    // afterwards.
    std::mutex mutex;
    std::vector<std::pair<AffineTransform, Rect>> bounds;  // the latest last

    explicit Geometry(const CompoundPath&);
    // Compares storage, not content, which is quick however long the lists are. Welds are left out
    // because no path or box depends on them, so changing only them keeps the geometry.
    bool belongTo(const CompoundPath& path) const {
        return contours.sharesStorage(path.contours) &&
               openContours.sharesStorage(path.openContours) && lines.sharesStorage(path.lines);
    }
};

CompoundPath::Geometry::Geometry(const CompoundPath& path)
    : contours(path.contours), openContours(path.openContours), lines(path.lines) {
    // A line goes two ways: its strip is for painting, and the plain segment between its ends is
    // for the open path and the outline.
    PathBuilder fill, strips, open;
    for (const auto& contour : contours) fill.append(contour.path());
    for (const auto& line : lines) {
        strips.append(line.path());
        open.move(line.start.position);
        open.line(line.end.position);
    }
    PathBuilder openCurves;
    for (const auto& contour : openContours) openCurves.append(contour.path());
    // Built once on its own because both the open and the painted path take it in.
    const Path curves = openCurves.build();
    open.append(curves);

    paths.fill = fill.build();
    paths.open = open.build();

    PathBuilder painted, outline;
    painted.append(paths.fill);
    painted.append(strips.build());
    painted.append(curves);
    outline.append(paths.fill);
    outline.append(paths.open);
    paths.painted = painted.build();
    paths.outline = outline.build();
}

CompoundPath::Paths CompoundPath::cachedPaths() const {
    return cache.find(*this)->paths;
}

Rect CompoundPath::bounds(const AffineTransform& transform) const {
    constexpr std::size_t maximumCachedBounds = 4;
    const auto results = cache.find(*this);
    // Held while the box is worked out too, so a second thread that asks for the same transform
    // waits and then finds it.
    const std::lock_guard lock(results->mutex);
    for (const auto& [known, box] : results->bounds)
        if (known == transform) return box;

    // If the path can't be transformed, an empty one stands in and the box comes from the vertices
    // alone.
    Rect box = results->paths.painted.transformed(transform).value_or(Path()).boundingBox();
    visitVertices(
        [&](const PathVertex& vertex) { box = box.united(transform.apply(vertex.position)); });

    auto& all = results->bounds;
    // Drops the entry that was added first; a hit doesn't move an entry back.
    if (all.size() == maximumCachedBounds) all.erase(all.begin());
    all.emplace_back(transform, box);
    return box;
}

Rect CompoundPath::integralBounds(const AffineTransform& transform) const {
    const Rect box = outwardIntegralRect(bounds(transform));
    if (box.isNull()) return {};
    return {box.x, box.y, std::max(box.width, 1.0), std::max(box.height, 1.0)};
}

std::vector<PathVertex> CompoundPath::vertices() const {
    std::vector<PathVertex> all;
    visitVertices([&](const PathVertex& vertex) { all.push_back(vertex); });
    return all;
}

namespace {

// A single node is enough here.
bool openContourIsValid(const OpenCurve& contour) {
    return !contour.nodes.empty() && contour.nodes.size() <= CurveNode::maximumPerContour &&
           std::all_of(contour.nodes.begin(), contour.nodes.end(),
                       [](const CurveNode& node) { return node.isWithinLimits(); });
}

// A weld needs at least two different vertices that belong to the shape. They are measured against
// the first one, with 1e-8 of slack for rounding, so two others may lie up to twice that apart.
bool weldsAreConsistent(std::span<const CompoundPath::Weld> welds,
                        const std::vector<PathVertex>& vertices) {
    if (welds.empty()) return true;
    std::unordered_map<UUID, Point> positions;
    for (const auto& vertex : vertices) positions.emplace(vertex.id, vertex.position);
    return std::all_of(welds.begin(), welds.end(), [&](const CompoundPath::Weld& weld) {
        if (weld.size() < 2 || !areDistinct(weld)) return false;
        const auto first = positions.find(weld.front());
        return first != positions.end() &&
               std::all_of(weld.begin(), weld.end(), [&](const UUID& id) {
                   const auto found = positions.find(id);
                   return found != positions.end() && length(found->second - first->second) <= 1e-8;
               });
    });
}

}  // namespace

// The number of components is tested before the vertices are collected. Identifiers must be
// distinct across contours, curves and lines together, and this is settled before the welds are
// looked at, because their lookup keeps one position per identifier.
bool CompoundPath::isValid() const {
    const std::size_t components = contours.size() + openContours.size() + lines.size();
    if (components < 1 || components > maximumComponents) return false;
    const auto all = vertices();
    if (all.size() > maximumVertices) return false;

    std::vector<UUID> ids;
    ids.reserve(all.size());
    for (const auto& vertex : all) ids.push_back(vertex.id);
    return areDistinct(std::move(ids)) &&
           std::all_of(contours.begin(), contours.end(), [](auto& c) { return c.isValid(); }) &&
           std::all_of(openContours.begin(), openContours.end(), openContourIsValid) &&
           std::all_of(lines.begin(), lines.end(), [](auto& line) { return line.isValid(); }) &&
           weldsAreConsistent(welds, all) && rectIsValid(integralBounds(), false);
}

}  // namespace zerafin
