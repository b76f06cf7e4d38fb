/*
 * Finds the colour that stacked objects show at one place by drawing them into a bitmap of a
 * single pixel. The painted areas are worked out first, then a small cell that lies inside them
 * all is searched for, and the drawing is scaled until that cell fills the pixel. Because the cell
 * touches no edge, the pixel holds a pure blend and no antialiasing. Each failure on the way is
 * thrown as a VisibleColorBakeError.
 */
#include "core/session/appearance/VisibleColorSample.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/render/ArtworkRenderer.h"
#include "core/session/appearance/VisibleColorBake.h"
#include "platform/draw/BitmapContext.h"

namespace zerafin {

namespace {

// A square as large as the one pixel that is drawn, and its middle.
struct Cell {
    Point center;
    double side;
};

// What an object paints, in document coordinates.
Path paintedArea(const DrawingObject& object) {
    // A line has no area to fill, so the outline of its stroke stands for it. For other shapes a
    // failed transform gives an empty path, in which no place can be found.
    if (object.geometry.is<LineGeometry>()) return object.strokePath();
    return object.geometry.fillPath().transformed(object.transform.affine()).value_or(Path());
}

// The first of 33 × 33 places whose cell lies within all shapes and keeps away from their edges.
Cell sharedInterior(const std::vector<Path>& shapes) {
    constexpr int places = 33;
    constexpr double cellsAcross = 4096;

    Rect region = shapes.front().boundingBox();
    for (const Path& shape : shapes) region = region.intersected(shape.boundingBox());
    const double side = std::min(region.extentX(), region.extentY()) / cellsAcross;
    // Shapes that only touch share a region without width or height, which makes the side zero.
    // Written as !(side > 0), the test also catches NaN.
    if (region.isNull() || !std::isfinite(side) || !(side > 0))
        throw VisibleColorBakeError("This object has no safe filled interior to sample.");

    for (int row = 0; row < places; ++row)
        for (int column = 0; column < places; ++column) {
            const Point place{region.minX() + (column + 0.5) * region.extentX() / places,
                              region.minY() + (row + 0.5) * region.extentY() / places};
            // A corner of the cell is about 0.71 sides from its middle, so a distance of two sides
            // keeps the whole cell inside with room to spare. Even-odd leaves holes out.
            if (std::ranges::all_of(shapes, [&](const Path& shape) {
                    return shape.contains(place, FillRule::evenOdd) &&
                           shape.distance(place) > 2 * side;
                }))
                return {place, side};
        }
    throw VisibleColorBakeError(
        "No safe shared interior pixel was found. Thin, touching or intricate paths cannot be "
        "baked yet.");
}

// A little noise of the conversions doesn't take a colour out of its range.
double withoutNoise(double component) {
    constexpr double noise = 1e-5;
    const double nearest = std::clamp(component, 0.0, 1.0);
    return std::abs(component - nearest) <= noise ? nearest : component;
}

}  // namespace

VisibleColorSample sampleVisibleColor(const DrawingObjects& objects, const SourceColor& backdrop,
                                      SourceColor::Space target,
                                      const std::optional<Data>& cmykBlendingProfile) {
    std::vector<Path> shapes;
    for (const auto& object : objects) shapes.push_back(paintedArea(object));
    const Cell cell = sharedInterior(shapes);

    const auto& space =
        target == SourceColor::Space::sRGB ? ColorSpace::sRGB() : ColorSpace::displayP3();
    const auto context = BitmapContext::create(1, 1, space, BitmapContext::Depth::float32);
    const auto below = backdrop.previewColor(target);
    const char unavailable[] = "The managed color sampler could not be created.";
    if (!context || !below) throw VisibleColorBakeError(unavailable);
    // The backdrop is painted before the scaling below, while one unit is still one pixel.
    context->setFillColor(*below);
    context->fill(Rect{0, 0, 1, 1});

    // Maps the cell onto the pixel and turns y over. The cell's centre lands at (side / 2) / side
    // = 0.5 in both directions, the middle of the pixel.
    context->scale(1 / cell.side, -1 / cell.side);
    context->translate(cell.side / 2 - cell.center.x, -cell.side / 2 - cell.center.y);
    if (!ArtworkRenderer::draw(objects, *context, cmykBlendingProfile, {.previewTarget = target}))
        throw VisibleColorBakeError(unavailable);

    const auto pixel = context->floatPixels();
    const SourceColor seen{
        .space = target,
        .components = {withoutNoise(pixel[0]), withoutNoise(pixel[1]), withoutNoise(pixel[2])}};
    if (!seen.isValid())
        throw VisibleColorBakeError("The sampled color is outside supported RGB bounds.");
    return {cell.center, seen};
}

}  // namespace zerafin
