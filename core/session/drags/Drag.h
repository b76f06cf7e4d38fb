#pragma once

#include <string>
#include <vector>

#include "core/session/DocumentSession.h"
#include "core/snapping/SnapScene.h"

namespace zerafin {

// What happens between a press and the release. A drag is made at the press and keeps what it has
// to know of it; what it shows is worked out anew from there for each position of the pointer, and
// never from what it has shown before.
class DocumentSession::Drag {
  public:
    enum Kind {
        bezier,
        moving,
        copying,
        resizing,
        rotating,
        roundingCorners,
        gradient,
        marquee,
        vertices,
        copyingVertices,
        vertexMarquee,
        movingGuide,
        creatingGuide,
        movingArtboard,
        copyingArtboard,
        resizingArtboard,
        drawing,
        panning
    };
    struct Pointer {
        Point view;
        GestureModifiers modifiers;
    };

    // `before` is what cancelling brings back and undo returns to: the state before the press has
    // selected anything.
    Drag(DocumentSession& session, Kind kind, Point view, Snapshot before)
        : kind(kind),
          before(std::move(before)),
          start(session.worldPoint(view)),
          lastPoint(view),
          session(session) {}
    virtual ~Drag() = default;

    virtual std::string description() const = 0;  // for the status line
    // The objects that must not attract the drag, since it changes them.
    virtual IDSet objectsNotToSnapTo() const { return {}; }
    virtual Artboard boardToSnapTo() const { return session.artboard(); }
    virtual void prepareSnapping(SnapScene&, GestureModifiers) {}

    // Shows what would come of a release here. False when there is nothing new to show.
    virtual bool update(const Pointer&) = 0;
    // Makes it so. The pointer has been shown there.
    virtual void end(const Pointer&) = 0;
    // For what neither the previews nor `before` bring back.
    virtual void cancel() {}

    const Kind kind;
    const Snapshot before;
    const Point start;  // in document coordinates
    Point lastPoint;    // in the view
    bool hasMoved = false;
    std::optional<SnapScene> scene;

  protected:
    // Has the scene answer a query. (0, 0) where nothing attracts.
    Point snapped(SnapQuery query, GestureModifiers modifiers, const SnapAnswer& answer) {
        return session.snapped(std::move(query), modifiers, scene ? answer : SnapAnswer());
    }
    // For single points: a corner, a handle, the end of a line.
    Point snapped(SnapQuery query, GestureModifiers modifiers) {
        return snapped(std::move(query), modifiers,
                       [&](const auto& filled) { return scene->snapOriginalAngle(filled); });
    }

    double wholePixels(double offset) const;  // when the document asks for them
    Point wholePixels(Point offset) const { return {wholePixels(offset.x), wholePixels(offset.y)}; }

    // Ends the drag with one step of the history: what is shown becomes the document's.
    bool commitPreview(std::string actionName, CommitOptions = {});
    // The same with other objects or another selection.
    bool commit(DrawingObjects, const IDSet& selection, std::string actionName, CommitOptions = {});
    // The same for drags of artboards and what is on them, as they are shown.
    // An artboard that the drag has added becomes the active one.
    bool commitArtboards(std::string actionName, CommitOptions,
                         const std::optional<UUID>& added = {});
    // Ends it without a change of the document, but maybe with another selection.
    void finishClick(const IDSet& selection);

    DocumentSession& session;
};

// A press that moves less than this is a click. In view points.
constexpr double clickDistance = 3;

// The corners, the middles of the sides and the centre.
std::vector<Point> anchorPoints(const Rect&);

// An offset kept to the nearest multiple of 45°.
Point constrainedToAngle(Point offset, bool wholePixels);

// The same length with the sign of another number.
double towards(double length, double way);
// Corrections of ways that are constrained like this, after one coordinate has snapped: the other
// one follows.
Point followingDiagonal(Point way, Point correction);
Point followingAngle(Point way, Point correction);  // a multiple of 45°

}  // namespace zerafin
