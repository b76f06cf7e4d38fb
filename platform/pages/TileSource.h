#pragma once

#include "platform/draw/Image.h"
#include "platform/draw/PixelSheet.h"

namespace zerafin {

// One picture again and again, without seams.
class TileSource : public PixelSource {
  public:
    // `toTiles` maps pixels to a plane where every tile is a unit square, the top row of the
    // picture at y = 1.
    TileSource(Image tile, const AffineTransform& toTiles)
        : tile(std::move(tile)), toTiles(toTiles) {}
    void read(int x, int y, int count, float* pixels) const override;

    // So much finer than the pixels that are painted the picture is best.
    static constexpr int fineness = 3;

  private:
    const Image tile;
    const AffineTransform toTiles;
};

}  // namespace zerafin
