#include "core/render/CanvasArtworkPreview.h"

#include <algorithm>
#include <functional>
#include <new>

namespace zerafin {
namespace {

constexpr std::size_t leastKept = 64;  // fewer objects are drawn as quickly

bool blends(const DrawingObject& object) {
    return object.appearance.blendMode() != ArtworkBlendMode::normal;
}

}  // namespace

void CanvasArtworkPreview::draw(const DrawingObjects& objects, const UUID& boardID,
                                DrawingContext& context,
                                const std::optional<Data>& cmykBlendingProfile,
                                const ArtworkRenderer::Options& options, bool isMoving) {
    const Rect clip = context.toDevice(context.clipBoundingBox());
    if (objects.empty() || clip.isEmpty()) return;
    if (cmykBlendingProfile)
        return drawKept(objects, boardID, context, cmykBlendingProfile, options, isMoving);
    if (objects.size() < leastKept)
        return void(ArtworkRenderer::draw(objects, context, std::nullopt, options));

    auto plan = plans.find(boardID).value_or(nullptr);
    if (!plan || !plan->source.sharesStorage(objects)) {
        plan = makePlan(objects);
        plans.store(boardID, plan);
    }
    // There must be room for all at once, or each would push out the next in every frame.
    const std::size_t keepable = maximumBytes / CanvasSurface::byteCount(clip);
    for (const Run& run : plan->runs) {
        if (run.rank && *run.rank < keepable)
            drawKept(run.objects, plan->runs.size() == 1 ? boardID : run.objects[0].id, context,
                     std::nullopt, options, isMoving);
        else
            ArtworkRenderer::draw(run.objects, context, std::nullopt, options);
    }
}

std::shared_ptr<const CanvasArtworkPreview::Plan> CanvasArtworkPreview::makePlan(
    const DrawingObjects& objects) {
    auto plan = std::make_shared<Plan>(objects);
    std::vector<std::size_t> kept;
    for (std::size_t start = 0, end; start < objects.size(); start = end) {
        const bool isLive = blends(objects[start]);
        std::vector<std::size_t> positions;
        for (end = start; end < objects.size() && blends(objects[end]) == isLive; end++)
            positions.push_back(end);
        plan->runs.push_back(
            {positions.size() == objects.size() ? objects : objects.picking(positions), {}});
        if (!isLive && positions.size() >= leastKept) kept.push_back(plan->runs.size() - 1);
    }
    std::ranges::stable_sort(kept, std::greater(),
                             [&](std::size_t run) { return plan->runs[run].objects.size(); });
    for (std::size_t rank = 0; rank < kept.size(); rank++) plan->runs[kept[rank]].rank = rank;
    return plan;
}

void CanvasArtworkPreview::drawKept(const DrawingObjects& objects, const UUID& key,
                                    DrawingContext& context,
                                    const std::optional<Data>& cmykBlendingProfile,
                                    const ArtworkRenderer::Options& options, bool isMoving) {
    const AffineTransform& map = context.transform();
    const ColorSpace space = context.colorSpace().value_or(
        options.previewTarget == SourceColor::Space::displayP3 ? ColorSpace::displayP3()
                                                               : ColorSpace::sRGB());
    if (map.b == 0 && map.c == 0 && map.a != 0 && map.d != 0 && space.model() == ColorModel::rgb) {
        const auto surface = surfaces.find(key).value_or(std::make_shared<CanvasSurface>());
        try {
            if (surface->draw(objects, {map.a, map.d, space, cmykBlendingProfile, options}, context,
                              isMoving)) {
                surfaces.store(key, surface, surface->byteCount());
                return;
            }
        } catch (const std::bad_alloc&) {
            // There is less to keep in memory when it is drawn at once.
        }
        surfaces.store(key, std::make_shared<CanvasSurface>());
    }
    ArtworkRenderer::draw(objects, context, cmykBlendingProfile, options);
}

}  // namespace zerafin
