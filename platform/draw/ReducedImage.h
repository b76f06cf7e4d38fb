#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "platform/draw/Image.h"

namespace zerafin {

// A picture made smaller by whole numbers, as sheets of a colour space keep their pixels. Its rows
// are made when they are first needed. Safe on any thread.
class ReducedImage {
  public:
    // The sum of so many rows and columns of bytes still fits 32 bits.
    static constexpr int greatestReduction = 4096;

    struct Kind {
        int reductionX, reductionY;  // from 1 to the greatest
        ColorSpace target;
        bool operator==(const Kind&) const = default;
    };

    ReducedImage(const Image&, const Kind&);
    const Kind kind;
    int width() const { return columns; }
    int height() const { return rows; }

    // Rows can be read after they were prepared.
    void prepare(const Image&, int top, int bottom);
    const std::uint8_t* row(int y) const {
        return unchanged ? unchanged + y * rowBytes
                         : bands[y / bandHeight].pixels.data() + y % bandHeight * rowBytes;
    }
    std::size_t byteCount() const;  // of the rows made so far

  private:
    static constexpr int bandHeight = 32;
    // Each is made by the first thread that needs it, while others make others.
    struct Band {
        std::once_flag making;
        std::atomic<bool> isMade = false;
        std::vector<std::uint8_t> pixels;
    };

    void makeBand(const Image&, const ColorConversion&, int band);
    void makeRow(const Image&, const ColorConversion&, int y, std::uint8_t* to) const;

    const int columns, rows;
    const std::size_t rowBytes;
    const std::uint8_t* unchanged = nullptr;  // the picture's own pixels, where they serve
    std::vector<Band> bands;
};

// The last ones that were made of a picture, kept as long as that.
class ReducedImages {
  public:
    std::shared_ptr<ReducedImage> find(const Image&, const ReducedImage::Kind&);
    std::size_t byteCount();

  private:
    std::mutex mutex;
    std::vector<std::shared_ptr<ReducedImage>> kept;  // the newest last
};

// All that is in memory of a picture: it grows while it is drawn.
std::size_t heldBytes(const Image&);

}  // namespace zerafin
