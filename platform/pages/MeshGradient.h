#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <variant>
#include <vector>

#include "platform/draw/Bitmap.h"
#include "platform/pages/MeshPatch.h"

namespace zerafin {

// A triangle or a patch, in pixels.
struct MeshPart {
    // The components of a colour, or the one number that a function makes a colour of.
    using Numbers = std::array<float, 32>;

    std::variant<std::array<Point, 3>, MeshPatch> area;
    // For the shares (0, 0), (1, 0), (0, 1) and (1, 1); a triangle ends before the last. In between
    // they are mixed.
    Numbers corners[4];

    std::span<const Point> points() const {
        if (const auto* triangle = std::get_if<0>(&area)) return *triangle;
        return std::span(std::get<MeshPatch>(area).points[0].data(), 16);
    }
};

// The colours of many parts, where later ones hide earlier ones.
class MeshGradient : public PixelSource {
  public:
    // Makes components of the numbers at a place.
    using Colors = std::function<void(const MeshPart::Numbers&, std::array<float, 4>& components)>;

    // For these pixels only. Without colours, the numbers are the components.
    MeshGradient(const PixelBox&, ColorModel, int numberCount, const Colors&);

    void paint(const MeshPart&);
    // Every pixel that a part touches, in full. So meshes that meet leave no seam, and edges are as
    // soft as the clip around them, not twice as soft.
    const Mask& shape() const { return touchedPixels; }
    void read(int x, int y, int count, float* pixels) const override;

  private:
    using Components = std::array<std::uint8_t, 4>;
    // In each pixel lie 8 rows of 8 places.
    struct Pixel {
        std::uint64_t covered = 0;  // a bit for each place
        // Of the last part at one place in each row; where nothing covers that, of the last part in
        // the pixel.
        std::array<Components, 8> rows{};
    };

    void paint(const MeshCorner&, const MeshCorner&, const MeshCorner&);
    Components componentsAt(Point share) const;

    const PixelBox box;
    const ColorModel model;
    const int numberCount;
    const Colors& colors;
    std::vector<Pixel> pixels;
    Mask touchedPixels;
    // Of the part that is painted: start + across · x + up · y + twist · x · y.
    MeshPart::Numbers start{}, across{}, up{}, twist{};
};

}  // namespace zerafin
