/*
 * Copies the fill and stroke seen at a point to the selected objects. A view point becomes a
 * document point, the topmost fitting object there is looked up, its paints are checked against
 * the palette rule, and one commit writes them to the selection. An image gives the colour of its
 * pixel as a fill instead. If a step before the commit fails, no object is touched.
 */
#include <algorithm>

#include "core/session/DocumentSession.h"
#include "platform/base/FindByID.h"

namespace zerafin {

std::optional<DrawingObject> DocumentSession::objectToSample(Point master) const {
    const auto stack = stackedArtboards();
    const auto ordered = stackingOrdered(objects());
    for (auto board = stack.rbegin(); board != stack.rend(); ++board) {
        // Objects are tested in the coordinates of their own artboard, so the point is shifted for
        // each board.
        const Point point = master - board->position;
        // Counts down to 0 without wrapping the unsigned index, and makes no pass for an empty
        // list.
        for (std::size_t i = ordered.size(); i-- > 0;) {
            const auto& object = ordered[i];
            if (object.artboardID == board->id && isVisible(object) &&
                !selectedIDs().contains(object.id) && !object.geometry.is<PreservedPDF>() &&
                objectContains(object, point))
                return object;
        }
        if (board->frame().contains(master)) break;  // it hides what lies below
    }
    return std::nullopt;
}

bool DocumentSession::sampleAppearance(Point view) {
    const Attempt attempt(*this);
    if (!view.isFinite() || isInteracting() || hasCurrentColorPickerDraft() || !canPaintSelection())
        return false;

    const Point master = masterPoint(view);
    const auto sampled = objectToSample(master);
    if (!sampled) return false;
    Paint fill = sampled->appearance.fill, stroke = sampled->appearance.stroke;
    if (const auto* image = sampled->geometry.as<ReferenceImage>()) {
        const auto* board = findByID(artboards(), sampled->artboardID);
        // The image is sampled in its local coordinates, so the object's transform is undone after
        // the artboard's shift.
        const auto color =
            image->sampleColor(sampled->transform.unapplying(master - board->position));
        if (!color) return false;
        fill = *color;
        stroke = Paint();
    }
    if (!permitsPaint(fill) || !permitsPaint(stroke))
        return refuse("Palette Only · sampled paint must be in the active palette");

    const auto revisionBefore = revision();
    return commitObjects(
               selectedIDs(),
               [&](DrawingObject& object) {
                   // Empty paint is passed over and never erases what a target already has.
                   if (!fill.isNone() && !object.geometry.is<LineGeometry>())
                       object.appearance.fill = fill;
                   if (!stroke.isNone()) object.appearance.stroke = stroke;
               },
               "Sample Appearance") &&
           revision() != revisionBefore;
}

}  // namespace zerafin
