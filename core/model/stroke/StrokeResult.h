#pragma once

#include <cstddef>
#include <optional>

#include "platform/path/Path.h"

namespace zerafin {

// What a stroke covers, or that it was too complex: another attempt would take as long.
class StrokeResult {
  public:
    template <class Make>
    explicit StrokeResult(Make make) {
        try {
            outline = make();
        } catch (const PathTooComplex&) {
        }
    }
    Path path() const {
        if (!outline) throw PathTooComplex();
        return *outline;
    }
    bool isTooComplex() const { return !outline; }
    std::size_t elementCount() const { return outline ? outline->elements().size() : 0; }
    StrokeResult moved(Point way) const {
        StrokeResult result = *this;
        if (outline && way != Point{})
            result.outline = outline->transformed(AffineTransform::translation(way.x, way.y));
        return result;
    }

  private:
    std::optional<Path> outline;
};

}  // namespace zerafin
