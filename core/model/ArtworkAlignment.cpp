/*
 * Computes how far each object has to move so that an edge or middle of it meets that of a target.
 * Objects are first gathered into units, so that a group moves as one, and each unit gets a box
 * around all its objects. The target's box gives one goal coordinate, and each unit's distance to
 * it is made a whole number of points. The largest part that this leaves over is reported with the
 * offsets. The objects themselves are not changed.
 */
#include "core/model/ArtworkAlignment.h"

#include <cmath>
#include <unordered_map>

#include "core/model/ObjectGroups.h"

namespace zerafin {

namespace {

constexpr double tolerance = 1e-7;

// Halves, and what is a half but for noise, go towards zero.
double rounded(double value) {
    const double whole = std::trunc(value);
    if (std::abs(std::abs(value - whole) - 0.5) <= tolerance) return whole;
    // The constant is the largest double below 0.5; with 0.5 itself, the addition could round a
    // value just under a half up to 1. So 5.7 becomes 6 and -5.7 becomes -6, while 5.5 has already
    // returned 5.
    return std::trunc(value + std::copysign(0.49999999999999994, value));
}

// The edge or middle that is aligned.
double line(const Rect& box, ArtworkAlignment alignment) {
    switch (alignment) {
        case ArtworkAlignment::left:
            return box.minX();
        case ArtworkAlignment::center:
            return box.midX();
        case ArtworkAlignment::right:
            return box.maxX();
        case ArtworkAlignment::top:
            return box.minY();
        case ArtworkAlignment::middle:
            return box.midY();
        case ArtworkAlignment::bottom:
            return box.maxY();
    }
    return 0;
}

bool isHorizontal(ArtworkAlignment alignment) {
    // Relies on the enum listing left, center and right before the vertical ones.
    return alignment <= ArtworkAlignment::right;
}

bool isUsable(const Rect& box) {
    return box.isFinite() && box.extentX() > 0 && box.extentY() > 0;
}

// Within a selection nothing leaves the box that all of it had.
double wholeDistance(double distance, ArtworkAlignment alignment, bool withinSelection) {
    const bool low = alignment == ArtworkAlignment::left || alignment == ArtworkAlignment::top;
    const bool high = alignment == ArtworkAlignment::right || alignment == ArtworkAlignment::bottom;
    // With a frame made from the units, distances to a low edge are zero or negative, so rounding
    // up stops short of it: -5.7 becomes -5. The tolerance makes -5 of -4.99999999, where plain
    // rounding up would give -4.
    if (withinSelection && low) return std::ceil(distance - tolerance);
    if (withinSelection && high) return std::floor(distance + tolerance);
    return rounded(distance);
}

}  // namespace

std::optional<AlignmentOffsets> alignedObjects(const DrawingObjects& objects,
                                               ArtworkAlignment alignment,
                                               const AlignmentTarget& target,
                                               const std::optional<Rect>& reference,
                                               const Rect& artboardBounds) {
    std::unordered_map<UUID, std::size_t> units;
    std::vector<Rect> boxes;  // of the units, in the order of their first objects
    std::vector<std::size_t> unitOf;
    for (const auto& id : selectionUnits(objects)) {
        const auto [unit, isNew] = units.try_emplace(id, boxes.size());
        if (isNew) boxes.push_back(Rect::null());
        Rect& box = boxes[unit->second];
        // unitOf grows by one for each id, so its size is the index of the object at hand.
        box = box.united(objects[unitOf.size()].visualBounds());
        unitOf.push_back(unit->second);
    }

    const bool withinSelection = target.kind == AlignmentTarget::selection;
    Rect frame = artboardBounds;
    // A given box wins over the kind of target.
    if (reference)
        frame = *reference;
    else if (target.kind != AlignmentTarget::artboard) {
        frame = Rect::null();
        for (const auto& box : boxes) frame = frame.united(box);
    }
    if (!isUsable(frame)) return std::nullopt;
    for (const auto& box : boxes)
        if (!isUsable(box)) return std::nullopt;

    double goal = line(frame, alignment);
    if (withinSelection &&
        (alignment == ArtworkAlignment::center || alignment == ArtworkAlignment::middle)) {
        // The largest unit stays within half a point of its place, and the others come to it.
        const auto extent = [&](const Rect& box) {
            return isHorizontal(alignment) ? box.extentX() : box.extentY();
        };
        const Rect* largest = &boxes.front();
        // The first of equally large ones wins.
        for (const auto& box : boxes)
            if (extent(box) > extent(*largest)) largest = &box;
        const double middle = line(*largest, alignment);
        // With the goal at 35 and this middle at 60.5, the difference of -25.5 becomes -25 and the
        // goal 35.5, so the largest unit moves by a whole -25.
        goal = middle + rounded(goal - middle);
    }

    AlignmentOffsets result;
    std::vector<Point> offsets;  // of the units
    for (const auto& box : boxes) {
        const double distance = goal - line(box, alignment);
        const double whole =
            wholeDistance(distance, alignment, withinSelection) + 0.0;  // no negative zero
        if (!std::isfinite(whole)) return std::nullopt;
        offsets.push_back(isHorizontal(alignment) ? Point{whole, 0} : Point{0, whole});
        result.maximumVisualOffset =
            std::max(result.maximumVisualOffset, std::abs(distance - whole));
    }
    if (result.maximumVisualOffset < tolerance) result.maximumVisualOffset = 0;
    // Back from units to objects, in the order of the objects.
    for (const auto unit : unitOf) result.offsets.push_back(offsets[unit]);
    return result;
}

}  // namespace zerafin
