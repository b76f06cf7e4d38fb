#include "core/text/NativeText.h"
#include "core/text/TextLayout.h"
#include "platform/draw/DrawingContext.h"

namespace zerafin {

namespace {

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
    const auto toLocal = placement(layout->size);
    const SavedState saved(context);
    for (const auto& row : layout->rows) {
        for (const GlyphRun& run : row.runs) {
            // Filled at once, so that overlapping letters don't show through one another.
            PathBuilder letters;
            for (const ShapedGlyph& glyph : run.glyphs) {
                const auto map = TextLayout::placement(row, glyph).concatenating(toLocal);
                if (const auto outline = run.font.outline(glyph.glyph, map)) {
                    letters.append(*outline);
                } else if (const auto layers = run.font.colorLayers(glyph.glyph); !layers.empty()) {
                    const SavedState savedGlyph(context);
                    context.concatenate(map);
                    context.beginLayer();
                    context.setAlpha(color.alpha);
                    drawColored(context, layers, color);
                    context.endLayer();
                }
            }
            if (letters.isEmpty()) continue;
            context.setFillColor(color);
            context.fill(letters.build(), FillRule::nonZero);
        }
    }
}

}  // namespace zerafin
