/*
 * Pulls a new layout guide onto the active artboard or moves an existing one. Each update takes
 * the artboards from the snapshot made at the press, puts the guide at its new place in them and
 * shows the result as the session's artboard preview. The release commits the change, but a new
 * guide that has hardly moved or ends off the artboard is dropped. beginGuideCreation() starts the
 * drag of a new guide, and the kind set in the constructor tells the two cases apart from then on.
 */
#include "core/session/drags/GuideDrag.h"

#include <algorithm>

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

auto sameID(const LayoutGuide& guide) {
    return [&](const LayoutGuide& other) { return other.id == guide.id; };
}

}  // namespace

DocumentSession::GuideDrag::GuideDrag(DocumentSession& session, Point view,
                                      const LayoutGuide& guide, bool isNew)
    : Drag(session, isNew ? creatingGuide : movingGuide, view, session.captureSnapshot()),
      guide(guide),
      pressed(view) {}

Artboard DocumentSession::GuideDrag::boardToSnapTo() const {
    Artboard board = session.artboard();
    // Otherwise a moved guide could snap to its own old place. A new guide is not on the artboard
    // yet, so nothing is erased for it.
    std::erase_if(board.layout.guides.edit(), sameID(guide));
    return board;
}

// A new guide goes where the pointer is. A moved one adds the pointer's way to its old position,
// so it does not jump when it is grabbed a little beside its line. Only the way is rounded: from
// 200.5, a way of 3.2 leads to 203.5 and not to 204.
double DocumentSession::GuideDrag::position(const Pointer& pointer) {
    const Point place = session.worldPoint(pointer.view);
    const double pointed = coordinate(guide.orientation, place);
    const double way = pointed - coordinate(guide.orientation, start);
    const double exact = kind == creatingGuide ? pointed : guide.position + way;
    const double whole =
        kind == creatingGuide ? wholePixels(pointed) : guide.position + wholePixels(way);

    const bool isVertical = guide.orientation == GuideOrientation::vertical;
    const Point probe = isVertical ? Point{whole, place.y} : Point{place.x, whole};
    // What the rounding took away goes along as the offset, so that snapping can still reckon with
    // the exact place.
    const Point rest = isVertical ? Point{exact - whole, 0} : Point{0, exact - whole};
    const Point offset = snapped(
        {.points = {probe}, .offset = rest}, pointer.modifiers,
        [&](const auto& query) { return scene->snapGuidePosition(query, guide.orientation); });
    return whole + (isVertical ? offset.x : offset.y);
}

bool DocumentSession::GuideDrag::update(const Pointer& pointer) {
    const Point way = session.worldPoint(pointer.view) - start;
    // Once set, this stays set, even if the pointer returns. The distance for a new guide is
    // measured in the view, so zoom does not change what counts as a click.
    hasMoved |= kind == creatingGuide ? length(pointer.view - pressed) >= clickDistance
                                      : coordinate(guide.orientation, way) != 0;
    if (!hasMoved && kind == movingGuide) return false;

    LayoutGuide moved = guide;
    moved.position = position(pointer);
    // The last valid preview stays in place.
    if (!moved.isValid()) return false;
    auto boards = before.artboards;
    for (auto& board : boards.edit())
        if (board.id == before.activeArtboardID) {
            auto& guides = board.layout.guides.edit();
            if (kind == creatingGuide)
                guides.push_back(moved);
            else
                std::ranges::replace_if(guides, sameID(guide), moved);
            board.layout.guidesVisible = true;
        }
    session.artboardPreview = std::move(boards);
    session.message =
        std::string(rawValue(moved.orientation)) + " guide · " + moved.positionText() + " px";
    return true;
}

void DocumentSession::GuideDrag::end(const Pointer& pointer) {
    if (kind == movingGuide) {
        commitArtboards("Move Guide", {});
        return;
    }
    // A copy, since it is needed after the gesture state has been reset.
    const auto boards = session.artboardPreview();
    // A new guide that is let go off the artboard is thrown away.
    const Point p = session.worldPoint(pointer.view);
    const Rect& board = session.artboard().bounds;
    if (!hasMoved || !boards || p.x < board.minX() || p.x > board.maxX() || p.y < board.minY() ||
        p.y > board.maxY())
        return session.cancelGesture();
    session.temporarySelectionRequested = false;
    session.resetGestureState();
    session.artboards = *boards;
    session.selectedGuideID = guide.id;
    session.pointEditing = std::nullopt;
    session.commitEdit(session.objects(), {}, "Add Guide", {.before = before});
}

void DocumentSession::GuideDrag::cancel() {
    if (kind == creatingGuide) session.temporarySelectionRequested = false;
}

bool DocumentSession::beginGuideCreation(GuideOrientation orientation, Point view) {
    const Attempt attempt(*this);
    if (!canAddGuide() || !view.isFinite()) return false;
    const double pointed = coordinate(orientation, worldPoint(view));
    const LayoutGuide guide{UUID::random(), orientation,
                            snapping().pixel ? std::round(pointed) : pointed};
    if (!guide.isValid()) return false;

    // The key that asks for a guide asks for the selection tool, too. That is over now.
    temporarySelectionRequested = false;
    // Taken before updateTemporaryTool(), because the guide that was selected then is put back
    // afterwards.
    const auto replaced = temporaryTool();
    updateTemporaryTool();
    if (replaced) selectedGuideID = replaced->selectedGuideID;

    begin(std::make_shared<GuideDrag>(*this, view, guide, true), {});
    // Shows the guide at once, before the pointer moves.
    updateGesture(view, {});
    return true;
}

}  // namespace zerafin
