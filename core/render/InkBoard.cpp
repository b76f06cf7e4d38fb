/*
 * Draws the objects of a board, blended as inks if there is a CMYK profile with a colour space.
 * Without one they go straight to the context. Otherwise the visible part is cut into tiles of
 * device pixels: each gets a sheet in the ink space, takes the objects that touch it, and is
 * copied to its place. One sheet exists at a time, so its memory depends on the tile, not on the
 * board.
 */
#include <cmath>

#include "core/render/ArtworkRenderer.h"
#include "platform/draw/BitmapContext.h"

namespace zerafin {
namespace {

constexpr double tileSide = 2048;

// The ink values don't matter here: the colour only serves to ask for the space of its profile.
std::optional<ColorSpace> inkSpace(const std::optional<Data>& profile) {
    if (!profile) return std::nullopt;
    return SourceColor{
        .space = SourceColor::Space::iccCMYK, .components = {0, 0, 0, 0}, .iccProfile = profile}
        .colorSpace();
}

// Draws a part of the board, given in device pixels, on a sheet of its own and puts that in its
// place.
bool drawTile(const Rect& tile, const DrawingObjects& objects, const std::vector<Rect>& bounds,
              DrawingContext& context, const ColorSpace& space,
              const ArtworkRenderer::ObjectOptions& options) {
    const auto sheet =
        BitmapContext::create(static_cast<int>(tile.width), static_cast<int>(tile.height), space);
    if (!sheet) return false;
    // Board coordinates become device pixels through the context's transform and are then shifted,
    // so that the tile's corner lies at the sheet's origin.
    sheet->translate(-tile.x, -tile.y);
    sheet->concatenate(context.transform());
    const Rect visible = context.toUser(tile);
    for (std::size_t i = 0; i < objects.size(); i++)
        if (bounds[i].intersects(visible)) ArtworkRenderer::draw(objects[i], *sheet, options);

    // In device space, so that tiles neither overlap nor leave seams, however the board is turned.
    const SavedState saved(context);
    context.concatenate(context.transform().inverted());
    context.setInterpolation(Interpolation::none);
    context.setAntialiasing(false);
    context.draw(sheet->image(), tile);
    return true;
}

}  // namespace

bool ArtworkRenderer::draw(const DrawingObjects& objects, DrawingContext& context,
                           const std::optional<Data>& cmykBlendingProfile, const Options& options) {
    ObjectOptions objectOptions{options};
    const auto space = inkSpace(cmykBlendingProfile);
    if (!space) {
        for (const DrawingObject& object : objects) draw(object, context, objectOptions);
        return true;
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
    bool isComplete = true;
    for (double y = device.minY(); y < device.maxY(); y += tileSide)
        for (double x = device.minX(); x < device.maxX(); x += tileSide) {
            // A width of 5000 pixels gives tiles of 2048, 2048 and 904.
            const Rect tile{x, y, std::min(device.maxX() - x, tileSide),
                            std::min(device.maxY() - y, tileSide)};
            // When one tile fails, the others are still drawn.
            isComplete &= drawTile(tile, objects, bounds, context, *space, objectOptions);
        }
    return isComplete;
}

}  // namespace zerafin
