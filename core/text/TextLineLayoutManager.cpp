/*
 * Draws the text either filled with the caller's colour, or as outlines in the manager's own
 * colour and zoom.
 */
#include "core/text/TextLineLayoutManager.h"

#include "core/text/OutlineView.h"

namespace zerafin {

void TextLineLayoutManager::draw(DrawingContext& context, const Color& color) const {
    if (showsOutlines)
        ArtworkOutline::drawText(outlinedText, outlineZoom, context, outlineColor);
    else
        outlinedText.draw(context, color);
}

}  // namespace zerafin
