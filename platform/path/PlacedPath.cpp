#include "platform/path/PlacedPath.h"

namespace zerafin {

Rect PlacedPath::boundingBox(const AffineTransform& transform) const {
    const AffineTransform whole = translation().concatenating(transform);
    const bool keepsBoxes = (whole.b == 0 && whole.c == 0) || (whole.a == 0 && whole.d == 0);
    if (keepsBoxes) return whole.apply(path.boundingBox());
    return path.transformed(whole).value_or(Path()).boundingBox();
}

Path joined(std::span<const PlacedPath> parts) {
    if (parts.size() == 1 && parts[0].place == Point{}) return parts[0].path;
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
    return Path(std::move(elements));
}

}  // namespace zerafin
