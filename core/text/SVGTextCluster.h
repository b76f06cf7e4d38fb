#pragma once

#include <string>
#include <vector>

#include "platform/fonts/Font.h"

namespace zerafin {

// Characters that are drawn as one, for formats that place text piece by piece. Letters that take
// their forms from each other, as Arabic and Hindi ones do, stay together.
struct SVGTextCluster {
    std::string text;
    double x = 0, y = 0;  // left end of its baseline, in layout space
    double width = 0;     // never negative
    std::string font;     // PostScript name of the font really used
    Font resolvedFont;
    double size = 0;  // points
    bool rightToLeft = false;
    double start = 0;  // x of the end where reading begins, without the tracking there
    // How far kerning and tracking move each character to the right, and all that follow it in the
    // text. Empty where they move none.
    std::vector<double> shifts;
    bool usesLigatures = true;  // those that fonts have for looks, and that tracking ends
    bool lacksOutline = false;  // shows something that is no outline, such as a coloured picture
};

}  // namespace zerafin
