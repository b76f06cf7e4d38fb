#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "platform/fonts/Shaping.h"

namespace zerafin {

// What optical kerning did to a text.
struct OpticalKerningReport {
    struct Adjustment {
        std::uint32_t index;  // UTF-16 unit at which the moved cluster starts, counted in its row
        double thousandths;   // of an em, negative when it moved closer
    };

    bool requested = false;
    int evaluatedPairs = 0;
    int skippedClusters = 0;
    std::vector<Adjustment> adjustments;
    std::vector<std::string> issues;
    std::map<std::string, int> reasonCounts;  // why clusters were skipped
};

// Spaces neighbouring clusters so that the white between their shapes is that between two n's of
// the font. Only in runs that come from a span with the mark; what has no outline, runs from right
// to left or joins its neighbours stays as it was shaped.
void kernOptically(ShapedLine&, const std::vector<bool>& isOpticalSpan, OpticalKerningReport&);

}  // namespace zerafin
