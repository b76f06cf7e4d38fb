#pragma once

#include <string>
#include <vector>

#include "platform/fonts/Font.h"

namespace zerafin {

// Characters that are drawn as one, for formats that place text piece by piece. Joined letters, as
// of Arabic, take their forms from each other and stay together.
struct SVGTextCluster {
    std::string text;
    double x = 0, y = 0;  // left end of its baseline, in layout space
    double width = 0;     // never negative
    std::string font;     // PostScript name of the font really used
    Font resolvedFont;
    double size = 0;  // points
    bool rightToLeft = false;
    double start = 0;  // x of the end where reading begins, without the tracking there
    // How far tracking moves each character away from the one before; empty where it moves none.
    std::vector<double> gaps;
    bool lacksOutline = false;  // shows something that is no outline, such as a coloured picture
};

}  // namespace zerafin
