/*
 * Draws one object into a context, with its blend mode and opacity, as an image, a PDF page, or a
 * fill with a stroke on top. The saved states are nested, so clips, transforms and colours set for
 * one step end with it. Paths are either placed beforehand or drawn under the object's transform,
 * and a step must do just one of the two. Overlapping stroke parts and text with a gradient go
 * through a mask in a layer of their own. With actualPixels, edges of upright rectangles and lines
 * move onto device pixels where the stroke's width allows it.
 */
#include "core/render/ArtworkRenderer.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/Coordinates.h"
#include "core/render/GradientRenderer.h"
#include "platform/pdf/DocumentTurn.h"

namespace zerafin {
namespace {

using ArtworkRenderer::ObjectOptions;

// Nothing for a path with curves.
std::optional<Path> pixelAligned(const Path& path, const DrawingContext& context) {
    // Rounds in device pixels and returns to user coordinates, so the result holds only for the
    // context's present transform.
    std::vector<PathElement> elements(path.elements().begin(), path.elements().end());
    for (PathElement& element : elements) {
        if (element.kind == PathElement::close) continue;
        // Moves and lines have one point; more means a curve, whose shape rounding would bend.
        if (element.pointCount() > 1) return std::nullopt;
        element.points[0] = context.toUser(rounded(context.toDevice(element.points[0])));
    }
    return Path(std::move(elements));
}

// Places what fills the unit height downwards in a context that draws upwards.
void enterUpright(DrawingContext& context, const Rect& bounds) {
    context.translate(bounds.minX(), bounds.maxY());
    context.scale(1, -1);
}

// One object being drawn.
class ObjectDrawing {
  public:
    ObjectDrawing(const DrawingObject& object, DrawingContext& context,
                  const ObjectOptions& options)
        : object(object), context(context), options(options), place(object.transform.affine()) {}

    void draw() {
        const SavedState saved(context);
        const BlendMode mode = platformBlendMode(object.appearance.blendMode());
        // Set before the layer begins, so that they act on the finished group. At an opacity of
        // 0.5, a fill would otherwise show through the part of its stroke that covers it.
        context.setBlendMode(mode);
        context.setAlpha(object.appearance.opacity);

        const auto* image = object.geometry.as<ReferenceImage>();
        const auto* page = object.geometry.as<PreservedPDF>();
        // What has several parts is blended with what lies below as a whole.
        const bool isGroup =
            image || page || object.geometry.is<NativeText>() ||
            (!object.appearance.fill.isNone() && !object.appearance.stroke.isNone());
        if (isGroup) context.beginLayer();
        if (image) {
            drawImage(*image);
        } else if (page) {
            drawPage(*page);
        } else {
            drawFill();
            drawStroke();
        }
        if (isGroup) context.endLayer();
    }

  private:
    void drawImage(const ReferenceImage& reference) {
        // halvings() gets the place separately, so it's asked before the context takes the place
        // on.
        const auto image =
            ReferenceImage::cachedImage(reference.data, reference.halvings(context, place));
        if (!image) return;
        context.concatenate(place);
        context.setInterpolation(Interpolation::high);
        enterUpright(context, reference.bounds);
        context.draw(*image, {0, 0, reference.bounds.extentX(), reference.bounds.extentY()});
    }

    void drawPage(const PreservedPDF& preserved) {
        const auto page = preserved.loadPage();
        if (!page) return;
        const DocumentTurn turn(page->document());
        context.concatenate(place);
        enterUpright(context, preserved.bounds);
        // The last transform added acts first: the media box is fitted to the bounds' size, then
        // turned upright and moved, then placed with the object.
        context.concatenate(page->drawingTransform(
            page->mediaBox(), {0, 0, preserved.bounds.extentX(), preserved.bounds.extentY()}));
        context.draw(*page);
    }

    std::optional<Color> shownColor(const SourceColor& color) const {
        // In an ink group, CMYK colours keep their own platform colour, while others become a
        // preview for the target.
        return options.inInkGroup && color.space == SourceColor::Space::iccCMYK
                   ? color.platformColor()
                   : color.previewColor(options.previewTarget);
    }

    void drawGradient(const GradientPaint& gradient) {
        // The bounds are those of the geometry for fill and stroke alike, so both show the same
        // stretch of the gradient.
        GradientRenderer::draw(gradient, object.geometry.bounds(), object.transform, context,
                               options.previewTarget, options.inInkGroup);
    }

    bool isUprightRectangle() const {
        return object.geometry.is<RectangleGeometry>() && object.transform.preservesAxes();
    }
    Path placedFillPath() const {
        const Path path = object.geometry.fillPath();
        return path.transformed(place).value_or(path);
    }

    void drawFill() {
        if (object.geometry.is<LineGeometry>()) return;
        const SavedState saved(context);
        const auto* text = object.geometry.as<NativeText>();
        if (const SolidPaint* solid = object.appearance.fill.solid()) {
            const auto color = shownColor(solid->color);
            if (!color) return;
            if (text) return drawText(*text, *color);
            context.setFillColor(*color);
            if (!isUprightRectangle()) {
                context.setAntialiasing(true);
                return context.fill(placedFillPath(), FillRule::evenOdd);
            }
            // With actualPixels, edges at 10.4 and 20.6 device pixels move to 10 and 21, and
            // smoothing has nothing left to do.
            context.setAntialiasing(!options.actualPixels);
            const Rect box = place.apply(object.geometry.fillPath().boundingBox());
            context.fill(options.actualPixels ? ArtworkRenderer::pixelAlignedBounds(box, context)
                                              : box);
        } else if (const GradientPaint* gradient = object.appearance.fill.gradient()) {
            // Text is drawn in a single colour, so for a gradient its letters become a mask,
            // unless the options bring a clip to use instead.
            if (text && !options.gradientTextClip) return drawGradientText(*text, *gradient);
            const bool isSharp = options.actualPixels && isUprightRectangle();
            context.setAntialiasing(!isSharp);
            if (options.gradientTextClip)
                context.clip(*options.gradientTextClip, FillRule::nonZero);
            else if (isSharp)
                context.clip(Path::rectangle(ArtworkRenderer::pixelAlignedBounds(
                                 object.path().boundingBox(), context)),
                             FillRule::evenOdd);
            else
                context.clip(placedFillPath(), FillRule::evenOdd);
            drawGradient(*gradient);
        }
    }

    void drawText(const NativeText& text, const Color& color) {
        const SavedState saved(context);
        context.setAntialiasing(true);
        context.concatenate(place);
        text.draw(context, color);
    }

    void drawGradientText(const NativeText& text, const GradientPaint& gradient) {
        // The gradient would fill the whole sheet. A pixel around the letters leaves them as they
        // are.
        const Rect ink = context.toDevice(place.apply(text.inkBounds()));
        if (ink.isNull()) return;
        // Ink from 10.2 to 19.7 is widened to 10 and 20, then to 9 and 21.
        context.clip(Path::rectangle(context.toUser(ink.integral().inset(-1, -1))),
                     FillRule::nonZero);
        drawThrough(
            [&] {
                // Only the mask's opacity counts later, so another opaque colour would do as well.
                drawText(text, {ColorSpace::sRGB(), {1, 1, 1}, 1});
            },
            [&] { drawGradient(gradient); });
    }

    // The colours, where the mask has something.
    void drawThrough(const auto& drawMask, const auto& drawColors) {
        // sourceIn keeps new paint in proportion to the opacity already there, so the mask needs a
        // layer of its own; on the board itself, everything below would count as mask.
        context.beginLayer();
        drawMask();
        context.setBlendMode(BlendMode::sourceIn);
        drawColors();
        context.setBlendMode(BlendMode::normal);
        context.endLayer();
    }

    // Whether the stroke's edges can lie on pixels without changing its width.
    bool canStrokeBeSharp() const {
        const StrokeStyle& style = object.appearance.strokeStyle;
        const auto* line = object.geometry.as<LineGeometry>();
        const bool isUpright =
            line ? line->isAxisAligned() : object.geometry.is<RectangleGeometry>();
        // Centred, a width of 3 has its edges 1.5 from the outline, while a width of 2 has them 1
        // away. The legacy placement of a line rounds down, to 1 and 2 for a width of 3, and so
        // doesn't count as centred.
        const bool isCentered =
            style.alignment == StrokeAlignment::center && !(line && style.usesLegacyLinePlacement);
        const double width = line ? line->thickness : style.weight;
        return isUpright && object.transform.preservesAxes() &&
               !(isCentered && std::fmod(width, 2) != 0);
    }

    void drawStroke() {
        const Paint& paint = object.appearance.stroke;
        if (paint.isNone()) return;
        const SavedState saved(context);
        context.setAntialiasing(true);
        const std::vector<StrokePart> parts = object.strokeParts();
        // A single part has no other to overlap with, so it's spared the layer.
        if (parts.size() == 1) return drawStrokePart(parts[0], paint);
        if (parts.empty() || (paint.solid() && !shownColor(paint.solid()->color))) return;
        // They may overlap, and what is translucent mustn't be darker there.
        const StrokePart all{Path::rectangle(boundingBox(parts).inset(-1, -1)), FillRule::nonZero};
        const Paint opaque = SourceColor::rgb(0, 0, 0);
        // The parts are first drawn in opaque black, where overlapping adds nothing, and then a
        // rectangle around them all is painted once. Both are in the object's own coordinates,
        // because drawStrokePart places them; the margin of 1 keeps the rectangle's smoothed edge
        // off the stroke.
        drawThrough(
            [&] {
                for (const StrokePart& part : parts) drawStrokePart(part, opaque);
            },
            [&] { drawStrokePart(all, paint); });
    }

    void drawStrokePart(const StrokePart& part, const Paint& paint) {
        const SavedState saved(context);
        if (part.clip)
            context.clip(part.clip->transformed(place).value_or(Path()), FillRule::evenOdd);
        const auto placedArea = [&] {
            return joined(part.area).transformed(place).value_or(Path());
        };
        std::optional<Path> sharp;
        if (options.actualPixels && canStrokeBeSharp()) {
            sharp = pixelAligned(placedArea(), context);
            if (sharp) context.setAntialiasing(false);
        }
        if (const SolidPaint* solid = paint.solid()) {
            const auto color = shownColor(solid->color);
            if (!color) return;
            context.setFillColor(*color);
            // sharp is already placed; placing the context too would apply the transform twice.
            if (sharp) return context.fill(*sharp, part.rule);
            context.concatenate(place);
            context.fill(part.area, part.rule);
        } else if (const GradientPaint* gradient = paint.gradient()) {
            context.clip(sharp ? *sharp : placedArea(), part.rule);
            drawGradient(*gradient);
        }
    }

    const DrawingObject& object;
    DrawingContext& context;
    const ObjectOptions& options;
    const AffineTransform place;
};

}  // namespace

void ArtworkRenderer::draw(const DrawingObject& object, DrawingContext& context,
                           const ObjectOptions& options) {
    ObjectDrawing(object, context, options).draw();
}

Rect ArtworkRenderer::pixelAlignedBounds(const Rect& rect, const DrawingContext& context) {
    // The context may turn the axes over, so the corners are sorted before rounding and the result
    // gets a positive size again. Rectangles that share an edge round it alike and leave no gap.
    const Point a = context.toDevice(Point{rect.minX(), rect.minY()});
    const Point b = context.toDevice(Point{rect.maxX(), rect.maxY()});
    const Point low = rounded({std::min(a.x, b.x), std::min(a.y, b.y)});
    const Point high = rounded({std::max(a.x, b.x), std::max(a.y, b.y)});
    return context.toUser(Rect::fromEdges(low.x, low.y, high.x, high.y)).standardized();
}

}  // namespace zerafin
