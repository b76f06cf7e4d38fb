/*
 * Draws boards from surfaces that outlive the frame. A frame numbers the boards by id, lets go of
 * surfaces that have no board any more, brings the others up to date in parallel, and then paints
 * the boards in their order. A board without a surface is drawn from its objects instead, so a
 * failed update costs time but not content.
 */
#include "core/render/CanvasArtworkPreview.h"

#include <new>
#include <unordered_map>
#include <vector>

#include "platform/base/Parallel.h"

namespace zerafin {
namespace {

using Board = CanvasArtworkPreview::Board;

// On whole pixels.
Rect seenPart(const Board& board, const DrawingContext& context) {
    return context.toDevice(board.frame)
        .integral()
        .intersected(context.toDevice(context.clipBoundingBox()).integral());
}

void drawBoard(const Board& board, const CanvasSurface* surface, DrawingContext& context,
               const ArtworkRenderer::Options& options) {
    const SavedState saved(context);
    context.clip(Path::rectangle(board.frame), FillRule::nonZero);
    const Rect clip = context.clipBoundingBox();
    if (context.toDevice(clip).isEmpty()) return;
    // An updated surface covers all of seenPart and holds the paper too, so nothing has to be
    // filled beneath it.
    if (surface) return surface->draw(context);
    context.setFillColor(board.paper);
    context.fill(clip);
    // The clip is measured on the canvas, the objects from the board's corner, so this comes after
    // the fill.
    context.translate(board.frame.minX(), board.frame.minY());
    ArtworkRenderer::draw(board.objects, context, board.cmykBlendingProfile, options);
}

}  // namespace

void CanvasArtworkPreview::draw(std::span<const Board> boards, DrawingContext& context,
                                const ArtworkRenderer::Options& options, bool isMoving) {
    std::unordered_map<UUID, int> counts;
    std::vector<Key> keys;
    // Ids A, B, A give the keys A0, B0, A1 and leave the counts at 2 and 1.
    for (const Board& board : boards) keys.push_back({board.id, counts[board.id]++});
    // Once A is shown a single time, its count is 1 and A1 goes. An id that is gone gets the count
    // 0 here, so all its surfaces go.
    surfaces.removeIf([&](const Key& key) { return key.repetition >= counts[key.id]; });

    // Most boards are too small to be divided among threads, but there may be many.
    std::vector<std::shared_ptr<CanvasSurface>> updated(boards.size());
    // Keys differ within a frame, so no two threads update the same surface.
    inParallel(boards.size(), 1, [&](std::size_t i) {
        updated[i] = updatedSurface(boards[i], keys[i], context, options, isMoving);
    });
    const auto drawBoards = [&](DrawingContext& part) {
        for (std::size_t i = 0; i < boards.size(); i++)
            drawBoard(boards[i], updated[i].get(), part, options);
    };
    // What isn't kept may hold pages of documents, which can't be drawn in parts.
    bool isKept = true;
    for (std::size_t i = 0; i < boards.size(); i++)
        isKept &= updated[i] || boards[i].objects.empty() || seenPart(boards[i], context).isEmpty();
    if (isKept)
        context.drawInParts(context.clipBoundingBox(), drawBoards);
    else
        drawBoards(context);
}

// Nothing for a board that is out of sight or can't be kept.
std::shared_ptr<CanvasSurface> CanvasArtworkPreview::updatedSurface(
    const Board& board, const Key& key, const DrawingContext& context,
    const ArtworkRenderer::Options& options, bool isMoving) {
    const AffineTransform& map = context.transform();
    const ColorSpace space = context.colorSpace().value_or(
        options.previewTarget == SourceColor::Space::displayP3 ? ColorSpace::displayP3()
                                                               : ColorSpace::sRGB());
    // A surface is a picture along the pixel axes: it may be flipped or scaled, but not turned. A
    // scale of zero has no inverse, and CanvasSurface::draw needs one.
    if (map.b != 0 || map.c != 0 || map.a == 0 || map.d == 0 || space.model() != ColorModel::rgb)
        return nullptr;
    const Rect frame = context.toDevice(board.frame);
    const Rect seen = seenPart(board, context);
    if (board.objects.empty() || seen.isEmpty()) return nullptr;

    const auto surface = surfaces.find(key).value_or(std::make_shared<CanvasSurface>());
    try {
        const CanvasSurface::Look look{map.a,  map.d, space, board.paper, board.cmykBlendingProfile,
                                       options};
        const Point origin = context.toDevice(Point{board.frame.minX(), board.frame.minY()});
        if (surface->update(board.objects, look, {origin, frame, seen, isMoving})) {
            surfaces.store(key, surface, surface->byteCount());
            return surface;
        }
    } catch (const std::bad_alloc&) {
        // There is less to keep in memory when it is drawn at once.
    }
    // What failed may be half drawn, so the next frame has to start with an empty surface.
    surfaces.removeIf([&](const Key& other) { return other == key; });
    return nullptr;
}

}  // namespace zerafin
