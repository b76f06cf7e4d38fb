#pragma once

#include <optional>
#include <vector>

#include "platform/draw/PixelSheet.h"

namespace zerafin {

// The colours of a ramp on circles that move and grow evenly from one to another. Where several
// pass, the one nearest to the end shows; where none does, nothing.
class CircleGradient : public PixelSource {
  public:
    struct Circle {
        Point center;
        double radius;
    };

    CircleGradient(const ColorRamp&, const Circle& start, const Circle& end, bool extendsStart,
                   bool extendsEnd, const AffineTransform& toPixels, const ColorSpace& target);
    void read(int x, int y, int count, float* pixels) const override;

  private:
    // From 0 at the start to 1 at the end.
    std::optional<double> place(Point) const;

    Circle start, end;
    bool extendsStart, extendsEnd;
    AffineTransform toUser;
    std::size_t size;  // of a pixel
    std::vector<float> colors;
};

}  // namespace zerafin
