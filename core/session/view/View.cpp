/*
 * Converts points between the view, the canvas and the artboard, and changes the zoom and pan that
 * define this mapping. A view point is the canvas point times the zoom plus the pan; a document
 * point is the canvas point less the artboard's position. Changes around an anchor end in
 * applyZoom(), while show() takes zoom and pan together from fitted(). Since zoomUnit() depends on
 * the preview mode and the backing scale, these must be stored before applyZoom() runs.
 */
#include <algorithm>
#include <cmath>

#include "core/session/DocumentSession.h"
#include "core/session/drags/Drag.h"

namespace zerafin {

namespace {

// 1 to 64,000 per cent.
constexpr double minimumZoom = 0.01, maximumZoom = 640;
constexpr double fitMargin = 80;  // on every side

// Shows a rectangle of the canvas in the middle of a view.
struct Fit {
    double zoom;
    Point pan;
};
std::optional<Fit> fitted(const Rect& view, double topInset, const Rect& shown) {
    const double width = view.width, height = view.height - topInset;
    // Written as negated comparisons so that NaN fails too. More than 160 must remain each way,
    // which keeps the zoom below positive.
    if (!view.isFinite() || !std::isfinite(topInset) || topInset < 0 || !(width > 2 * fitMargin) ||
        !(height > 2 * fitMargin))
        return std::nullopt;
    // The tighter direction decides. A view of 1160 by 700 with an inset of 40 leaves 1000 by 500
    // inside the margins, so a rectangle of 2000 by 1000 gets a zoom of 0.5.
    const double zoom = std::clamp(std::min((width - 2 * fitMargin) / shown.extentX(),
                                            (height - 2 * fitMargin) / shown.extentY()),
                                   minimumZoom, maximumZoom);
    // Half of the spare room goes before the rectangle, whose scaled origin is then taken off. In
    // that example, with the origin at (0, 0), the pan is (80, 40 + 80) = (80, 120).
    return Fit{zoom,
               {view.x + (width - shown.extentX() * zoom) / 2 - shown.minX() * zoom,
                view.y + topInset + (height - shown.extentY() * zoom) / 2 - shown.minY() * zoom}};
}

}  // namespace

Point DocumentSession::masterPoint(Point view) const {
    return (view - pan()) * (1 / zoom());
}

Point DocumentSession::worldPoint(Point view) const {
    return masterPoint(view) - artboard().position;
}

Point DocumentSession::viewPoint(Point document) const {
    return (document + artboard().position) * zoom() + pan();
}

// Pixels of the screen, or view points, for each point at 100 %.
double DocumentSession::zoomUnit() const {
    return pixelPreview() == PixelPreview::actualPixels ? backingScale() : 1;
}

double DocumentSession::zoomPercentage() const {
    return zoom() * 100 * zoomUnit();
}

void DocumentSession::setArtworkView(ArtworkView view) {
    const Command command(*this);
    if (view == artworkView()) return;
    artworkView = view;
}

void DocumentSession::toggleArtworkView() {
    setArtworkView(artworkView() == ArtworkView::preview ? ArtworkView::outline
                                                         : ArtworkView::preview);
}

void DocumentSession::applyZoom(double wanted, Point anchor) {
    const Command command(*this);
    // Both canvas points must be taken before the zoom changes, as masterPoint() uses the current
    // mapping. From zoom 2 and no pan, the anchor (300, 200) is (150, 100) on the canvas; at zoom
    // 4 the pan becomes (-300, -200).
    const Point anchored = masterPoint(anchor);
    const auto dragged = drag() ? std::optional(drag()->lastPoint) : std::nullopt;
    const Point draggedMaster = masterPoint(dragged.value_or(Point{}));

    // Divided by the unit so that the limits hold for the percentage: at 2 pixels per point the
    // zoom ends at 320, which is still 64,000 per cent.
    zoom = std::clamp(wanted, minimumZoom / zoomUnit(), maximumZoom / zoomUnit());
    pan = anchor - anchored * zoom();
    // A running drag stays on its point of the document.
    if (dragged) drag()->lastPoint = draggedMaster * zoom() + pan();
}

void DocumentSession::scroll(Point offset) {
    const Command command(*this);
    if (drag() || !(pan() + offset).isFinite()) return;
    pan = pan() + offset;
}

void DocumentSession::setZoom(double value, Point anchor) {
    // Refused during a drag, unlike a change of the preview or backing scale, for which
    // applyZoom() carries the drag's last point along.
    if (drag() || !std::isfinite(value) || !anchor.isFinite()) return;
    applyZoom(value, anchor);
}

void DocumentSession::setZoomPercentage(double percentage, Point anchor) {
    if (std::isfinite(percentage) && percentage > 0)
        setZoom(percentage / (100 * zoomUnit()), anchor);
}

bool DocumentSession::canChangePixelPreview(Point anchor) const {
    return !isPanning() && !isMovingArtboard() && !activeArtboardResize() && anchor.isFinite();
}

void DocumentSession::setPixelPreview(PixelPreview mode, Point anchor) {
    const Command command(*this);
    if (!canChangePixelPreview(anchor)) return;
    pixelPreview = mode;
    applyZoom(1 / zoomUnit(), anchor);
}

void DocumentSession::togglePixelPreview(Point anchor) {
    const Command command(*this);
    if (!canChangePixelPreview(anchor)) return;
    // Read while the old mode still counts, so that the percentage survives the switch. At a
    // backing scale of 2, zoom 1.5 is 150 per cent and becomes 0.75.
    const double percentage = zoomPercentage();
    pixelPreview = pixelPreview() == PixelPreview::pointSize ? PixelPreview::actualPixels
                                                             : PixelPreview::pointSize;
    applyZoom(percentage / (100 * zoomUnit()), anchor);
}

void DocumentSession::updateBackingScale(double scale, Point anchor) {
    const Command command(*this);
    if (!(scale >= 1 && scale <= 16) || !anchor.isFinite() || scale == backingScale()) return;
    const double old = backingScale();
    backingScale = scale;
    // The zoom doesn't depend on the scale in this mode. In the other one, it changes inversely to
    // the scale and the percentage stays.
    if (pixelPreview() == PixelPreview::pointSize) return;
    finishPan();
    applyZoom(old * zoom() / scale, anchor);
}

void DocumentSession::finishPan() {
    const Command command(*this);
    if (!isPanning()) return;
    resetGestureState();
}

void DocumentSession::show(const Rect& shown, const Rect& view, double topInset) {
    const Command command(*this);
    // Comes before the gesture is cancelled: a view without room changes nothing.
    const auto fit = fitted(view, topInset, shown);
    if (!fit) return;
    cancelGesture();
    zoom = fit->zoom;
    pan = fit->pan;
}

void DocumentSession::fit(const Rect& view, double topInset) {
    const Artboard& board = artboard();
    show({board.position.x, board.position.y, board.bounds.extentX(), board.bounds.extentY()}, view,
         topInset);
}

void DocumentSession::fitAll(const Rect& view, double topInset) {
    Rect all = Rect::null();
    for (const auto& board : exportableArtboards()) all = all.united(board.frame());
    if (all.isNull())
        cancelGesture();
    else
        show(all, view, topInset);
}

}  // namespace zerafin
