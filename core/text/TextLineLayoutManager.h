#pragma once

#include <vector>

#include "core/text/NativeText.h"
#include "platform/color/Color.h"

namespace zerafin {

class DrawingContext;

// How a host's text view shows the text that is being edited, so that it looks as it does on the
// canvas around it.
struct TextLineLayoutManager {
    std::vector<Rect> lines;  // where the view has put its lines; it keeps them here
    NativeText outlinedText =
        NativeText::placed({0, 0}, {{.font = {.family = "Helvetica", .face = "Helvetica"}}}, true);
    bool showsOutlines = false;
    double outlineZoom = 1;  // points on the screen to one of the text
    Color outlineColor{ColorSpace::genericGray(), {0}};

    // In the text's local space. The colour is for letters that are filled.
    void draw(DrawingContext&, const Color&) const;
};

}  // namespace zerafin
