/*
 * Turns paths with offsets into single paths, by stringing their elements together or by uniting
 * their areas. The union sorts paths into groups by their boxes, normalises only groups of several
 * members, in parallel, and strings the results together.
 */
#include "platform/path/PlacedPath.h"

#include "platform/base/Parallel.h"
#include "platform/path/region/BoxPairs.h"

namespace zerafin {

Rect PlacedPath::boundingBox(const AffineTransform& transform) const {
    const AffineTransform whole = translation().concatenating(transform);
    // Scales, mirrorings and quarter turns map upright boxes onto upright boxes. Under other
    // transforms the mapped box could be too large, so the curve itself is transformed.
    const bool keepsBoxes = (whole.b == 0 && whole.c == 0) || (whole.a == 0 && whole.d == 0);
    if (keepsBoxes) return whole.apply(path.boundingBox());
    return path.transformed(whole).value_or(Path()).boundingBox();
}

static std::vector<PathElement> allElements(std::span<const PlacedPath> parts) {
    std::size_t count = 0;
    for (const PlacedPath& part : parts) count += part.path.elements().size();
    std::vector<PathElement> elements;
    elements.reserve(count);
    for (const auto& [path, place] : parts)
        for (PathElement element : path.elements()) {
            for (int i = 0; i < element.pointCount(); i++)
                element.points[i] = element.points[i] + place;
            elements.push_back(element);
        }
    return elements;
}

Path joined(std::span<const PlacedPath> parts) {
    if (parts.size() == 1 && parts[0].place == Point{}) return parts[0].path;
    return Path(allElements(parts));
}

Path united(std::span<const PlacedPath> paths) {
    constexpr std::size_t groupsPerThread = 8;
    std::vector<PlacedPath> shown;
    std::vector<region::Box> boxes;
    for (const PlacedPath& path : paths) {
        if (path.path.isEmpty()) continue;
        shown.push_back(path);
        // Kept in step with `shown`, as the groups hold indices that serve both. Control point
        // boxes enclose the curves, so a needless overlap costs time but not correctness.
        boxes.push_back(
            region::Box::of(path.path.controlPointBox().translated(path.place.x, path.place.y)));
    }
    const auto groups = region::overlappingGroups(boxes);
    std::vector<PlacedPath> apart(groups.size());
    inParallel(groups.size(), groupsPerThread, [&](std::size_t i) {
        std::vector<PlacedPath> members;
        for (const std::size_t member : groups[i]) members.push_back(shown[member]);
        // A lone member keeps its offset for allElements to apply; joined() has already applied
        // those of a group, whose place stays zero.
        apart[i] = members.size() == 1 ? members[0]
                                       : PlacedPath{joined(members).normalized(FillRule::nonZero)};
    });
    return Path::fromOutline(allElements(apart));
}

}  // namespace zerafin
