/*
 * Selects what a rectangle dragged over the canvas meets: objects, or vertices while points are
 * edited. The constructor settles which of the two it is and clears the old selection unless the
 * drag is additive. Each update then works out the selection anew from the rectangle and, if
 * additive, the snapshot made at the press. The selection is thus complete before the release,
 * which commits nothing.
 */
#include "core/session/drags/MarqueeDrag.h"

#include <cmath>

#include "core/session/CanvasObjectIndex.h"

namespace zerafin {

namespace {

// With its edges, other than Rect::contains().
IDSet verticesIn(const std::vector<PathVertex>& vertices, const Rect& box) {
    std::vector<UUID> hits;
    for (const auto& [id, p] : vertices)
        if (!box.isEmpty() && p.x >= box.minX() && p.x <= box.maxX() && p.y >= box.minY() &&
            p.y <= box.maxY())
            hits.push_back(id);
    // An empty box hits nothing, even if it lies exactly on a vertex.
    return hits;
}

}  // namespace

DocumentSession::MarqueeDrag::MarqueeDrag(DocumentSession& session, Point view, bool additive)
    : Drag(session, session.pointEditing() ? vertexMarquee : marquee, view,
           session.captureSnapshot()),
      additive(additive),
      selectable(kind == marquee ? selectableObjects() : std::vector<Candidate>()) {
    // The snapshot is captured before this point, so it still holds the selection that is cleared
    // here.
    if (additive) return;
    if (kind == vertexMarquee)
        session.pointEditing.edit()->selectedVertexIDs = {};
    else
        session.selectedIDs = IDSet{};
}

std::string DocumentSession::MarqueeDrag::description() const {
    return kind == vertexMarquee ? "Selecting vertices" : "Marquee selection";
}

std::vector<DocumentSession::MarqueeDrag::Candidate>
DocumentSession::MarqueeDrag::selectableObjects() const {
    const auto& index = session.committedObjectIndex();
    std::vector<Candidate> candidates;
    // Gathered once at the press, with the bounds, so that updates need not ask about each object
    // again.
    for (std::size_t i = 0; i < index.objects().size(); ++i)
        if (const auto& object = index.objects()[i];
            object.artboardID == session.activeArtboardID() && session.isEditable(object))
            candidates.push_back({object.id, index.visualBounds(i)});
    return candidates;
}

IDSet DocumentSession::MarqueeDrag::objectsIn(const Rect& box) const {
    if (box.isEmpty()) return {};
    std::vector<UUID> hits;
    for (const auto& candidate : selectable)
        if (candidate.box.intersects(box)) hits.push_back(candidate.id);
    // One member that is hit brings in its whole group.
    return session.committedObjectIndex().expandedToGroups(std::move(hits));
}

bool DocumentSession::MarqueeDrag::update(const Pointer& pointer) {
    const Point end = session.worldPoint(pointer.view);
    // Dragging left or up gives negative sizes: from (300, 300) to (30, 30) the box becomes (30,
    // 30) with 270 × 270.
    const Rect box = Rect{start.x, start.y, end.x - start.x, end.y - start.y}.standardized();
    session.marquee = box;
    if (kind == marquee) {
        const IDSet hits = objectsIn(box);
        // United with the selection at the press, not the current one. An object that the
        // shrinking box leaves is therefore dropped again.
        session.selectedIDs = additive ? before.selection.united(hits) : hits;
    } else if (session.pointEditing()) {
        IDSet hits = verticesIn(session.editingVertices(), box);
        if (additive && before.pointEditing)
            hits = before.pointEditing->selectedVertexIDs.united(hits);
        session.pointEditing.edit()->selectedVertexIDs = std::move(hits);
    }
    return true;
}

void DocumentSession::MarqueeDrag::end(const Pointer&) {
    if (session.isTemporarilySelecting()) session.pruneSelection();
    session.resetGestureState();
    if (kind == marquee) session.presentSelectionInspector();
}

}  // namespace zerafin
