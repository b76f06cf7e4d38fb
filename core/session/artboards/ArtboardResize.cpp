/*
 * Works out the box of an artboard under a dragged handle, and moves guides, grid and objects the
 * opposite way when the top left corner shifts. Boards keep their bounds at the origin, so a new
 * corner goes into the position, and what lies on the board must be given new coordinates to stay
 * still on the canvas.
 */
#include "core/session/artboards/ArtboardResize.h"

#include <algorithm>
#include <cmath>

namespace zerafin {

namespace {

// One axis of a box.
struct Span {
    double start, length;
};

// A direction of 0 leaves the axis alone, a positive one moves the far edge, and a negative one
// the near edge. From length 100, direction -1 and way 30.4, wanted is 69.6 and the start rounds
// to 30, which leaves a length of 70. The floor caps the start so that the minimum extent always
// remains.
Span draggedSpan(double length, double direction, double way, const ScaleSnapSettings* scale) {
    if (direction == 0) return {0, length};
    double wanted = length + direction * way;
    if (scale) wanted = scale->nearest(std::max(wanted, Artboard::minimumExtent));
    if (direction > 0) return {0, std::max(wanted, Artboard::minimumExtent)};
    // The edge that moves lands on a whole point, whatever the size was before.
    const double start =
        std::min(std::round(length - wanted), std::floor(length - Artboard::minimumExtent));
    return {start, length - start};
}

}  // namespace

Rect draggedArtboardBox(Size size, ResizeHandle handle, Point way, const ScaleSnapSettings* scale) {
    const Point direction = fraction(handle);
    const Span x = draggedSpan(size.width, direction.x, way.x, scale);
    const Span y = draggedSpan(size.height, direction.y, way.y, scale);
    return {x.start, y.start, x.length, y.length};
}

// With a box that starts at x 30, a board at x 200 moves to 230 and a guide at x 50 gets 20: it
// stays at 250 on the canvas.
Artboard withBox(const Artboard& board, const Rect& box) {
    Artboard resized = board;
    resized.position = board.position + box.origin();
    resized.bounds = {0, 0, box.width, box.height};
    if (!board.layout.guides.empty())
        for (auto& guide : resized.layout.guides.edit())
            guide.position -= coordinate(guide.orientation, box.origin());
    resized.layout.grid.originX -= box.x;
    resized.layout.grid.originY -= box.y;
    return resized;
}

// Subtracts the corner's movement once, from the geometry or from the transform. The centre of a
// circular repeat is stored apart from both and has to follow.
DrawingObject keptInPlace(const DrawingObject& object, Point cornerMovement) {
    DrawingObject kept = object;
    if (object.transform.isTranslation()) {
        // Later edits treat shapes without a transform more kindly.
        kept.geometry = object.geometry.translated(-cornerMovement.x, -cornerMovement.y);
    } else {
        kept.transform.tx -= cornerMovement.x;
        kept.transform.ty -= cornerMovement.y;
    }
    if (kept.circularRepeat)
        kept.circularRepeat->center = kept.circularRepeat->center - cornerMovement;
    return kept;
}

}  // namespace zerafin
