#include <atomic>
#include <cmath>
#include <functional>
#include <new>

#include "core/model/PreparedPictures.h"
#include "core/render/ArtworkRenderer.h"
#include "platform/base/Parallel.h"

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
bool drawIfPossible(const std::function<bool()>& draw) {
    try {
        return draw();
    } catch (const std::bad_alloc&) {
        return false;
    }
}

// Objects in front of each other, on several threads where that pays.
class ObjectsDrawing {
  public:
    ObjectsDrawing(const DrawingObjects& objects, const ArtworkRenderer::ObjectOptions& options)
        : objects(objects), options(options), bounds(objects.size()) {
        constexpr std::size_t countPerThread = 256;
        inParallel(objects.size(), countPerThread,
                   [&](std::size_t i) { bounds[i] = objects[i].visualBounds(); });
    }

    Rect extent() const { return extent(0, objects.size()); }

    // False when memory was missing for some.
    bool draw(DrawingContext& context) const {
        // Those for which memory is missing now are tried again, one after the other.
        drawIfPossible([&] {
            preparePictures(pictures(context));
            return true;
        });
        bool isComplete = true;
        for (std::size_t start = 0, end; start < objects.size(); start = end) {
            end = start;
            while (end < objects.size() && !objects[end].geometry.is<PreservedPDF>()) end++;
            // Threads can't share an opened page, and each would read all of it.
            if (end == start)
                isComplete &= draw(start, ++end, context);
            else if (isMuch(start, end, context))
                isComplete &= drawIfPossible([&] { return drawInParts(start, end, context); });
            else
                isComplete &= draw(start, end, context);
        }
        return isComplete;
    }

  private:
    Rect extent(std::size_t start, std::size_t end) const {
        Rect all = Rect::null();
        for (std::size_t i = start; i < end; i++) all = all.united(bounds[i]);
        return all;
    }

    std::vector<NeededPicture> pictures(const DrawingContext& context) const {
        const Rect seen = visible(context);
        std::vector<NeededPicture> result;
        for (std::size_t i = 0; i < objects.size(); i++)
            if (const auto* picture = objects[i].geometry.as<ReferenceImage>())
                if (bounds[i].intersects(seen))
                    result.push_back(
                        {picture->data, picture->halvings(context, objects[i].transform.affine())});
        return result;
    }

    // What the context can show, and a pixel more: edges may be moved onto pixels.
    static Rect visible(const DrawingContext& context) {
        return context.toUser(context.toDevice(context.clipBoundingBox()).inset(-1, -1));
    }

    // What there is to draw of an object besides its area.
    static double detail(const DrawingGeometry& geometry) {
        constexpr double worthOfLetter = 2'000, worthOfVertex = 400;  // in pixels to fill
        double worth = 0;
        if (const auto* text = geometry.as<NativeText>())
            for (const TextRun& run : text->runs) worth += worthOfLetter * run.text.size();
        geometry.visitVertices([&](const PathVertex&) { worth += worthOfVertex; });
        return worth;
    }

    // Whether it takes longer than threads take to start.
    bool isMuch(std::size_t start, std::size_t end, const DrawingContext& context) const {
        constexpr double worthOfObject = 2'000, leastWorth = 400'000;  // in pixels to fill
        const Rect seen = visible(context);
        const double scale = std::abs(context.transform().determinant());
        double worth = 0;
        for (std::size_t i = start; i < end && worth < leastWorth; i++)
            if (const Rect part = bounds[i].intersected(seen); !part.isNull())
                worth +=
                    worthOfObject + detail(objects[i].geometry) + part.width * part.height * scale;
        return worth >= leastWorth;
    }

    bool drawInParts(std::size_t start, std::size_t end, DrawingContext& context) const {
        std::atomic<bool> isComplete = true;
        context.drawInParts(extent(start, end), [&](DrawingContext& part) {
            if (!draw(start, end, part)) isComplete = false;
        });
        return isComplete;
    }

    bool draw(std::size_t start, std::size_t end, DrawingContext& context) const {
        const Rect seen = visible(context);
        bool isComplete = true;
        for (std::size_t i = start; i < end; i++)
            if (bounds[i].intersects(seen))
                isComplete &= drawIfPossible([&] {
                    ArtworkRenderer::draw(objects[i], context, options);
                    return true;
                });
        return isComplete;
    }

    const DrawingObjects& objects;
    const ArtworkRenderer::ObjectOptions options;
    std::vector<Rect> bounds;
};

// Draws a part of the board, given in device pixels, as inks. False when memory was missing.
bool drawTile(const Rect& tile, const ObjectsDrawing& objects, DrawingContext& context,
              const ColorSpace& space) {
    const SavedState saved(context);
    // Sharp, so that tiles neither overlap nor leave seams, however the board is turned.
    context.setAntialiasing(false);
    if (const auto frame = Path::rectangle(tile).transformed(context.transform().inverted()))
        context.clip(*frame, FillRule::nonZero);
    context.beginLayer(space);
    const bool isComplete = objects.draw(context);
    context.endLayer();
    return isComplete;
}

}  // namespace

bool ArtworkRenderer::draw(const DrawingObjects& objects, DrawingContext& context,
                           const std::optional<Data>& cmykBlendingProfile, const Options& options) {
    const auto space = inkSpace(cmykBlendingProfile);
    const ObjectsDrawing drawing(objects, {options, space.has_value()});
    if (!space) return drawing.draw(context);

    const Rect area = drawing.extent().intersected(context.clipBoundingBox());
    if (area.isEmpty()) return true;
    const Rect device = context.toDevice(area).integral();
    if (device.isEmpty() || !device.isFinite()) return true;

    bool isComplete = true;
    for (double y = device.minY(); y < device.maxY(); y += tileSide)
        for (double x = device.minX(); x < device.maxX(); x += tileSide) {
            const Rect tile{x, y, std::min(device.maxX() - x, tileSide),
                            std::min(device.maxY() - y, tileSide)};
            isComplete &= drawIfPossible([&] { return drawTile(tile, drawing, context, *space); });
        }
    return isComplete;
}

}  // namespace zerafin
