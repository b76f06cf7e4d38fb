/*
 * Fills a row of pixels from an endlessly repeated tile, averaging 3 by 3 samples for each pixel,
 * with the sums scaled from bytes to the range 0 to 1.
 */
#include "platform/pages/TileSource.h"

#include <algorithm>
#include <cmath>

namespace zerafin {

void TileSource::read(int x, int y, int count, float* pixels) const {
    constexpr float share = 1.f / (255 * fineness * fineness);
    const int size = tile.colorSpace().componentCount() + 1;
    // Places between two of the tile's pixels must fall on the same one wherever the view is.
    constexpr double noise = 1e-9;
    const auto index = [](double place, int side) {
        place += noise;
        // The fraction wraps places outside the unit square: -0.25 in a tile 4 wide gives column
        // 3. For a tiny negative place it can round to 1, hence the limit.
        return std::min(static_cast<int>((place - std::floor(place)) * side), side - 1);
    };
    std::fill_n(pixels, count * size, 0.f);
    for (int i = 0; i < count * fineness; i++) {
        // Sample column 4 belongs to pixel 1 and lies at x + 1.5.
        float* const pixel = pixels + i / fineness * size;
        for (int k = 0; k < fineness; k++) {
            const Point p =
                toTiles.apply(Point{x + (i + 0.5) / fineness, y + (k + 0.5) / fineness});
            const int column = index(p.x, tile.width()), row = index(1 - p.y, tile.height());
            const std::uint8_t* from =
                &tile.pixels()[(std::size_t(row) * tile.width() + column) * size];
            for (int c = 0; c < size; c++) pixel[c] += from[c] * share;
        }
    }
    invertInks(tile.colorSpace().model(), std::span(pixels, count * size));
}

}  // namespace zerafin
