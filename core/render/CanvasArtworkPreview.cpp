#include "core/render/CanvasArtworkPreview.h"

#include <new>

namespace zerafin {

void CanvasArtworkPreview::draw(const DrawingObjects& objects, const UUID& boardID,
                                const Color& paper, DrawingContext& context,
                                const std::optional<Data>& cmykBlendingProfile,
                                const ArtworkRenderer::Options& options, bool isMoving) {
    constexpr std::size_t leastKept = 64;  // fewer objects are drawn as quickly
    const Rect clip = context.clipBoundingBox();
    if (context.toDevice(clip).isEmpty()) return;
    const bool isWorthKeeping =
        objects.size() >= leastKept || (cmykBlendingProfile && !objects.empty());
    if (isWorthKeeping &&
        drawKept(objects, boardID, paper, context, cmykBlendingProfile, options, isMoving))
        return;

    const SavedState saved(context);
    context.setFillColor(paper);
    context.fill(clip);
    ArtworkRenderer::draw(objects, context, cmykBlendingProfile, options);
}

// False when nothing was drawn.
bool CanvasArtworkPreview::drawKept(const DrawingObjects& objects, const UUID& boardID,
                                    const Color& paper, DrawingContext& context,
                                    const std::optional<Data>& cmykBlendingProfile,
                                    const ArtworkRenderer::Options& options, bool isMoving) {
    const AffineTransform& map = context.transform();
    const ColorSpace space = context.colorSpace().value_or(
        options.previewTarget == SourceColor::Space::displayP3 ? ColorSpace::displayP3()
                                                               : ColorSpace::sRGB());
    if (map.b != 0 || map.c != 0 || map.a == 0 || map.d == 0 || space.model() != ColorModel::rgb)
        return false;
    const auto surface = surfaces.find(boardID).value_or(std::make_shared<CanvasSurface>());
    try {
        const CanvasSurface::Look look{map.a, map.d, space, paper, cmykBlendingProfile, options};
        if (surface->draw(objects, look, context, isMoving)) {
            surfaces.store(boardID, surface, surface->byteCount());
            return true;
        }
    } catch (const std::bad_alloc&) {
        // There is less to keep in memory when it is drawn at once.
    }
    surfaces.store(boardID, std::make_shared<CanvasSurface>());
    return false;
}

}  // namespace zerafin
