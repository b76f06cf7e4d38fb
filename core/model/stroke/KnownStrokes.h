#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "core/model/stroke/StrokeStyle.h"
#include "platform/path/Path.h"

// The outlines of strokes that were worked out, remembered for the whole process. Drawing,
// measuring and exporting ask for the same ones again and again, and copies of an object share
// theirs, also those that were moved. When they take more than 64 MiB, those not used for longest
// are forgotten.
namespace zerafin {

// All that decides a stroke's shape.
struct StrokeSource {
    Path outline;  // what is stroked: closed contours, lines, open contours
    StrokeStyle style;
    std::vector<double> thicknesses;  // of the lines
};

// Throws PathTooComplex, at once for what is known to be too complex.
Path findOrMakeStroke(const StrokeSource&, const std::function<Path()>& make);

// Nothing for an unknown one, or one that is too complex.
std::optional<Path> findStroke(const StrokeSource&);

}  // namespace zerafin
