#pragma once

#include <vector>

#include "platform/draw/DrawingContext.h"

namespace zerafin {

// Pixels in any colour space, 8 bits or float a component, transparent at first. CMYK is blended as
// PDF defines it for subtractive spaces.
class BitmapContext : public DrawingContext {
  public:
    enum class Depth { bits8, float32 };

    // Nothing when the memory cannot be had or a side is below 1.
    static std::unique_ptr<BitmapContext> create(int width, int height, const ColorSpace&,
                                                 Depth = Depth::bits8);

    virtual int width() const = 0;
    virtual int height() const = 0;
    // Moves the whole picture while no layer is open. What comes in at the edges is transparent.
    virtual void scroll(int right, int up) = 0;

    // The picture so far, unaffected by later drawing; 8 bits a component.
    virtual Image image() const = 0;
    // Colour components and alpha, premultiplied, the top row first.
    virtual std::vector<float> floatPixels() const = 0;
};

}  // namespace zerafin
