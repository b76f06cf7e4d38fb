#pragma once

#include <cstdint>
#include <optional>
#include <stdexcept>

#include "core/color/PaletteMatcher.h"
#include "core/model/DrawingObject.h"
#include "platform/base/IDSet.h"

namespace zerafin {

// `what()` is the sentence for the user.
class VisibleColorBakeError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A translucent or blended colour, and the opaque one that looks the same where the object lies.
// It can be committed as long as nothing has changed since it was prepared.
struct VisibleColorBake {
    DrawingObject object;  // the one in front
    PaintChannel channel;  // whose paint is replaced
    Point referencePoint;  // where the colour was looked at, in document coordinates
    SourceColor backdrop;  // what lies below everything
    SourceColor::Space target;
    SourceColor sampledColor;  // as it is seen, in the target space
    SourceColor replacement;   // the same, or the swatch that comes nearest to it
    std::optional<PaletteMatch> paletteMatch;
    bool isOverlapSample = false;  // of two objects over each other

    IDSet selectionIDs;
    const void* sessionID = nullptr;
    std::uint64_t revision = 0;

    bool operator==(const VisibleColorBake&) const = default;
};

}  // namespace zerafin
