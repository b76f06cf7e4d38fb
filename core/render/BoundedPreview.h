#pragma once

#include <functional>
#include <optional>

#include "platform/draw/DrawingContext.h"
#include "platform/draw/Image.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin {

// A small picture of an artboard in sRGB, on nothing: at most 512 pixels a side and never enlarged.
// It is drawn with the origin at the bottom left and y up, in points. Nothing without memory or for
// an artboard without a size.
std::optional<Image> boundedPreview(Size artboard,
                                    const std::function<void(DrawingContext&)>& draw);

// The colour component at the index, as it looks when such a picture lies on black or on white.
inline int shownComponent(const Image& picture, std::size_t index, bool onWhite) {
    const auto pixels = picture.pixels();
    return onWhite ? pixels[index] + 255 - pixels[index | 3] : pixels[index];
}

// As a page is shown: its crop box, upright.
Size shownSize(const PDFPage&);
// Over a rectangle of that size at the origin, and nowhere else.
void drawShownPage(const PDFPage&, DrawingContext&);

}  // namespace zerafin
