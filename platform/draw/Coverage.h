#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <utility>

#include "platform/base/Geometry.h"
#include "platform/path/PlacedPath.h"

struct _cairo;
struct _cairo_surface;

namespace zerafin {

// Whole pixels, the row 0 on top. Without area when a far edge isn't beyond its near one.
struct PixelBox {
    int left = 0, top = 0, right = 0, bottom = 0;

    // The pixels that the rectangle touches, of those within the limits.
    static PixelBox around(const Rect&, const PixelBox& limits);

    Rect rect() const { return {double(left), double(top), double(width()), double(height())}; }
    int width() const { return right - left; }
    int height() const { return bottom - top; }
    bool isEmpty() const { return right <= left || bottom <= top; }
    bool contains(const PixelBox& other) const {
        return other.left >= left && other.top >= top && other.right <= right &&
               other.bottom <= bottom;
    }
    PixelBox intersected(const PixelBox& other) const {
        return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                std::min(bottom, other.bottom)};
    }
    PixelBox united(const PixelBox& other) const {
        if (isEmpty()) return other;
        if (other.isEmpty()) return *this;
        return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                std::max(bottom, other.bottom)};
    }
    bool operator==(const PixelBox&) const = default;
};

// How much of each pixel is covered, 255 for all of it. Lent by whoever holds the bytes; without
// bytes, every pixel is covered fully.
struct Coverage {
    const std::uint8_t* first = nullptr;  // of the pixel (0, 0), whether it is there or not
    std::ptrdiff_t stride = 0;

    const std::uint8_t* row(int x, int y) const { return first ? first + y * stride + x : nullptr; }
};

// Turns paths into coverage, on a sheet as large as the picture that is drawn.
class CoverageScanner {
  public:
    // Only the rows from `top` to `bottom` are there for shapes. What they get doesn't depend on
    // which ones these are. Throws std::bad_alloc.
    CoverageScanner(int width, int height, int top, int bottom);
    ~CoverageScanner();
    CoverageScanner(const CoverageScanner&) = delete;

    // The coverage of one shape, which may be edited. The sheet is wiped when it goes, and holds
    // one shape at a time.
    class Shape {
      public:
        Shape(CoverageScanner& scanner, const PixelBox& box) : box(box), scanner(&scanner) {}
        Shape(Shape&& other) noexcept
            : box(other.box), scanner(std::exchange(other.scanner, nullptr)) {}
        ~Shape();

        std::uint8_t* row(int x, int y) const { return scanner->bytes + y * scanner->stride + x; }
        Coverage coverage() const { return {scanner->bytes, scanner->stride}; }

        const PixelBox box;  // nothing is covered outside

      private:
        CoverageScanner* scanner;
    };

    // All paths as one. Coordinates may be of any size: what lies far outside the sheet is cut off
    // before scanning. With a window, so is all outside of it, to the fraction of a pixel. Throws
    // std::bad_alloc.
    Shape fill(std::span<const PlacedPath>, const AffineTransform& toPixels, FillRule,
               bool antialiasing, const PixelBox& within, const Rect* window = nullptr);
    Shape fill(const Path& path, const AffineTransform& toPixels, FillRule rule, bool antialiasing,
               const PixelBox& within) {
        const PlacedPath whole{path};
        return fill(std::span(&whole, 1), toPixels, rule, antialiasing, within);
    }

  private:
    struct Releaser {
        void operator()(void* memory) const { std::free(memory); }
    };

    // The row above takes part in scanning, but not in the result.
    int rowAbove(const PixelBox& box) const { return std::max(box.top - 1, firstRow); }
    void limitTo(const PixelBox&);
    Shape scan(const PixelBox&, FillRule, bool antialiasing);
    void recover();  // the scan converter does nothing more after a failure

    const PixelBox picture;
    const int firstRow;
    const std::ptrdiff_t stride;
    const std::unique_ptr<std::uint8_t, Releaser> rows;
    std::uint8_t* const bytes;  // of the row 0, whether it is there or not
    _cairo_surface* surface;
    _cairo* context;
};

}  // namespace zerafin
