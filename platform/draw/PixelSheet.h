#pragma once

#include <memory>
#include <span>

#include "platform/base/SharedList.h"
#include "platform/color/Color.h"
#include "platform/draw/BitmapContext.h"
#include "platform/draw/Coverage.h"

namespace zerafin {

// Colours that differ from pixel to pixel: a gradient, a picture.
class PixelSource {
  public:
    virtual ~PixelSource() = default;
    // Of `count` pixels from (x, y) on: components and alpha, premultiplied, as sheets keep them.
    virtual void read(int x, int y, int count, float* pixels) const = 0;
    // The same in bytes, where they are already or else in the buffer. Nothing from sources that
    // are read in floats only.
    virtual const std::uint8_t* bytes(int, int, int, std::uint8_t*) const { return nullptr; }
};

// Pixels on which is painted. Components are kept premultiplied and additive: inks as the light
// that they leave, so that every colour model blends by the same formulas.
class PixelSheet {
  public:
    // Nothing for a colour model that isn't painted in (Lab).
    static std::unique_ptr<PixelSheet> create(ColorModel, BitmapContext::Depth);

    virtual ~PixelSheet() = default;

    const PixelBox& box() const { return extent; }
    // Makes room, transparent at first. Keeps what is there. From then on, several threads may
    // paint within it, each on rows of its own. Throws std::bad_alloc.
    virtual void grow(const PixelBox&) = 0;

    // Moves all pixels within the box, and transparent ones in.
    virtual void move(int right, int down) = 0;

    // The boxes must lie within this sheet's own. `pixel` holds components and alpha like a
    // source's.
    virtual void paint(const PixelBox&, const Coverage&, std::span<const float> pixel,
                       BlendMode) = 0;
    virtual void paint(const PixelBox&, const Coverage&, const PixelSource&, double alpha,
                       BlendMode) = 0;
    // A sheet of the same kind. Where it has no room it is transparent.
    virtual void paint(const PixelBox&, const Coverage&, const PixelSheet&, double alpha,
                       BlendMode) = 0;
    // Replaces what is here by what is there, in part where coverage and alpha are partial. Both
    // sheets have room for the box.
    virtual void fadeInto(const PixelSheet& other, const PixelBox&, const Coverage&,
                          double alpha) = 0;
    // Replaces what is here, as far as the shape covers, by a thing as it looks on another
    // backdrop: `after` is that backdrop with the thing, `before` without. All have room for the
    // box.
    virtual void exchange(const PixelSheet& before, const PixelSheet& after, const PixelBox&,
                          const Coverage& shape) = 0;

    virtual void read(int x, int y, int count, float* pixels) const = 0;
    virtual void read(int x, int y, int count, std::uint8_t* pixels) const = 0;
    // All pixels of the box. Sheets of bytes copy them only when they are painted on again.
    virtual SharedList<std::uint8_t> bytes() const = 0;

  protected:
    PixelBox extent;
};

// Turns premultiplied inks into the light that they leave, and back. Other colours stay as they
// are.
template <class T>
void invertInks(ColorModel model, std::span<T> pixels) {
    if (model != ColorModel::cmyk) return;
    for (std::size_t i = 0; i + 5 <= pixels.size(); i += 5)
        for (std::size_t ink = 0; ink < 4; ink++) pixels[i + ink] = pixels[i + 4] - pixels[i + ink];
}

}  // namespace zerafin
