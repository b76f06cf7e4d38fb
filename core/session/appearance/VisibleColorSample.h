#pragma once

#include <optional>

#include "core/model/DrawingObject.h"

namespace zerafin {

// A colour as it is seen, and where.
struct VisibleColorSample {
    Point point;        // in document coordinates
    SourceColor color;  // opaque, in the space of the screen
};

// Looks at objects that lie over each other, bottom first, in a place that is well inside them all.
// The backdrop must be an opaque colour, the target sRGB or Display P3. Throws
// VisibleColorBakeError.
VisibleColorSample sampleVisibleColor(const DrawingObjects&, const SourceColor& backdrop,
                                      SourceColor::Space target,
                                      const std::optional<Data>& cmykBlendingProfile);

}  // namespace zerafin
