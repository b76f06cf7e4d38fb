#pragma once

#include "platform/draw/DrawingContext.h"
#include "platform/draw/PixelSheet.h"
#include "platform/draw/RampSamples.h"
#include "platform/draw/ReducedImage.h"

namespace zerafin {

// The colours of a ramp over the plane, where `toRamp` maps pixels so that a linear gradient runs
// from x = 0 to x = 1, and a radial one from the origin to the circle of radius 1.
class GradientSource : public PixelSource {
  public:
    enum class Shape { linear, radial };

    GradientSource(const ColorRamp&, Shape, const AffineTransform& toRamp,
                   const ColorSpace& target);
    void read(int x, int y, int count, float* pixels) const override;

  private:
    using Sample = RampSamples::Sample;
    class RampAverages;

    void softenJumps(std::span<const float> jumps);

    Shape shape;
    AffineTransform toRamp;
    int size;  // of a pixel
    SharedList<Sample> samples;
};

// A picture, where `toImage` maps pixels to its own, the top left at the origin. Beyond its edges
// the outermost pixels go on.
class ImageSource : public PixelSource {
  public:
    // It is read inside the box only.
    ImageSource(const Image&, const AffineTransform& toImage, const PixelBox&, Interpolation,
                const ColorSpace& target);
    void read(int x, int y, int count, float* pixels) const override;
    const std::uint8_t* bytes(int x, int y, int count, std::uint8_t* buffer) const override;

  private:
    enum class Filter { nearest, linear, cubic };
    // Pixels around a place. Only the cubic filter needs the outer two.
    struct Neighbours {
        std::array<int, 4> positions;
        std::array<float, 4> weights;
    };

    Neighbours neighbours(double place, int length) const;
    template <int size, int firstTap, int lastTap>
    void readUpright(int x, int y, int count, std::uint8_t* pixels) const;

    std::shared_ptr<ReducedImage> image;
    Filter filter = Filter::nearest;
    AffineTransform toReduced;  // from pixels to those of the reduced picture
    int size;
    int left;                         // of the box
    std::vector<Neighbours> columns;  // in the box; empty for a picture that isn't upright
};

// A picture whose pixels are those that are painted on, in the same colour space and without inks.
class CopiedImageSource : public PixelSource {
  public:
    // Where the picture's top left corner lies.
    CopiedImageSource(const Image& image, int left, int top) : image(image), left(left), top(top) {}
    void read(int x, int y, int count, float* pixels) const override;
    const std::uint8_t* bytes(int x, int y, int count, std::uint8_t*) const override;

  private:
    const Image& image;
    int left, top;
};

// What was painted in another colour space.
class SheetSource : public PixelSource {
  public:
    SheetSource(const PixelSheet&, const ColorSpace& from, const ColorSpace& to);
    void read(int x, int y, int count, float* pixels) const override;
    const std::uint8_t* bytes(int x, int y, int count, std::uint8_t* buffer) const override;

  private:
    template <class T>
    void convert(int x, int y, int count, T* pixels) const;

    const PixelSheet& sheet;
    ColorSpace from, to;
    ColorConversion conversion;
};

}  // namespace zerafin
