/*
 * Draws a laid-out text run by run, leaving out runs whose ink box misses the clip. Within a run
 * the glyphs in `others` go first, one by one through their color layers, then the gathered
 * outlines in a single fill. The placement is concatenated before the clip is asked for, so that
 * both boxes are in layout space.
 */
#include "core/text/NativeText.h"
#include "core/text/TextLayout.h"
#include "platform/draw/DrawingContext.h"

namespace zerafin {

namespace {

// The layer turns the parts into one picture before the caller's alpha applies. Parts without a
// color of their own therefore take the text color at alpha 1; its own alpha here would count
// twice, 0.5 becoming 0.25.
void drawColored(DrawingContext& context, const std::vector<Font::ColorLayer>& layers,
                 const Color& color) {
    context.beginLayer();
    for (const auto& layer : layers) {
        if (const auto* outline = std::get_if<Font::PaintedOutline>(&layer)) {
            context.setFillColor(outline->color.value_or(color.withAlpha(1)));
            context.fill(outline->path, FillRule::nonZero);
        } else {
            const auto& picture = std::get<Font::Picture>(layer);
            context.draw(picture.image, picture.box);
        }
    }
    context.endLayer();
}

}  // namespace

void NativeText::draw(DrawingContext& context, const Color& color) const {
    const auto layout = TextLayout::cached(runs);
    const SavedState saved(context);
    context.concatenate(placement(layout->size));
    const Rect visible = context.clipBoundingBox();
    for (const TextLayout::RunInk& run : layout->runInks()) {
        if (!run.box.intersects(visible)) continue;
        for (const auto& [glyph, place] : run.others) {
            const SavedState savedGlyph(context);
            context.concatenate(place);
            context.beginLayer();
            context.setAlpha(color.alpha);
            drawColored(context, run.font.colorLayers(glyph), color);
            context.endLayer();
        }
        if (run.outlines.empty()) continue;
        context.setFillColor(color);
        // At once, so that overlapping letters don't show through one another.
        context.fill(run.outlines, FillRule::nonZero);
    }
}

}  // namespace zerafin
