#pragma once

#include <string_view>

#include "core/text/NativeText.h"
#include "platform/color/Color.h"
#include "platform/draw/DrawingContext.h"

// The outline view shows shapes as thin lines. Widths and captions keep their size on the screen:
// the zoom is that of points on the screen to units of user space. At one that isn't positive and
// finite nothing is drawn.
namespace zerafin::ArtworkOutline {

void drawPath(const Path&, double zoom, DrawingContext&, const Color&);
// Dashed. The path must consist of straight sides.
void drawFrame(const Path&, double zoom, DrawingContext&, const Color&);

inline constexpr std::string_view missingOutlinesCaption =
    "Some glyphs have no outline — text remains editable";

// White on a dark rectangle, the top left corner at the point, y down.
void drawCaption(std::string_view, Point, double zoom, DrawingContext&);
Point captionPlaceBelow(const Rect& textBounds, double zoom);

// The letters' outlines, in the text's local space. A caption below tells when some have none.
void drawText(const NativeText&, double zoom, DrawingContext&, const Color&);

}  // namespace zerafin::ArtworkOutline
