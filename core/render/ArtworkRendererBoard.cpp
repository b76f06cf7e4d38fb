#include <cmath>
#include <functional>
#include <new>

#include "core/render/ArtworkRenderer.h"

namespace zerafin {
namespace {

constexpr double tileSide = 2048;

std::optional<ColorSpace> inkSpace(const std::optional<Data>& profile) {
    if (!profile) return std::nullopt;
    return SourceColor{
        .space = SourceColor::Space::iccCMYK, .components = {0, 0, 0, 0}, .iccProfile = profile}
        .colorSpace();
}

// False when memory was missing.
bool drawIfPossible(const std::function<void()>& draw) {
    try {
        draw();
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

// Draws a part of the board, given in device pixels, as inks.
void drawTile(const Rect& tile, const DrawingObjects& objects, const std::vector<Rect>& bounds,
              DrawingContext& context, const ColorSpace& space,
              const ArtworkRenderer::ObjectOptions& options) {
    const SavedState saved(context);
    // Sharp, so that tiles neither overlap nor leave seams, however the board is turned.
    context.setAntialiasing(false);
    if (const auto frame = Path::rectangle(tile).transformed(context.transform().inverted()))
        context.clip(*frame, FillRule::nonZero);
    context.beginLayer(space);
    const Rect visible = context.toUser(tile);
    for (std::size_t i = 0; i < objects.size(); i++)
        if (bounds[i].intersects(visible)) ArtworkRenderer::draw(objects[i], context, options);
    context.endLayer();
}

}  // namespace

bool ArtworkRenderer::draw(const DrawingObjects& objects, DrawingContext& context,
                           const std::optional<Data>& cmykBlendingProfile, const Options& options) {
    ObjectOptions objectOptions{options};
    const auto space = inkSpace(cmykBlendingProfile);
    bool isComplete = true;
    if (!space) {
        for (const DrawingObject& object : objects)
            isComplete &= drawIfPossible([&] { draw(object, context, objectOptions); });
        return isComplete;
    }

    std::vector<Rect> bounds;
    Rect area = Rect::null();
    for (const DrawingObject& object : objects) {
        bounds.push_back(object.visualBounds());
        area = area.united(bounds.back());
    }
    area = area.intersected(context.clipBoundingBox());
    if (area.isEmpty()) return true;
    const Rect device = context.toDevice(area).integral();
    if (device.isEmpty() || !device.isFinite()) return true;

    objectOptions.inInkGroup = true;
    for (double y = device.minY(); y < device.maxY(); y += tileSide)
        for (double x = device.minX(); x < device.maxX(); x += tileSide) {
            const Rect tile{x, y, std::min(device.maxX() - x, tileSide),
                            std::min(device.maxY() - y, tileSide)};
            isComplete &= drawIfPossible(
                [&] { drawTile(tile, objects, bounds, context, *space, objectOptions); });
        }
    return isComplete;
}

}  // namespace zerafin
