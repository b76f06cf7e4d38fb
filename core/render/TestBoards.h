#pragma once

#include "core/render/CanvasArtworkPreview.h"

namespace zerafin::test {

// What the preview has to show, drawn one after another without keeping anything.
inline void drawEverything(std::span<const CanvasArtworkPreview::Board> boards,
                           DrawingContext& context, const ArtworkRenderer::Options& options = {}) {
    for (const auto& board : boards) {
        const SavedState saved(context);
        context.clip(Path::rectangle(board.frame), FillRule::nonZero);
        context.setFillColor(board.paper);
        context.fill(context.clipBoundingBox());
        context.translate(board.frame.x, board.frame.y);
        ArtworkRenderer::draw(board.objects, context, board.cmykBlendingProfile, options);
    }
}

}  // namespace zerafin::test
