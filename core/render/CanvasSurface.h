#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "core/render/ArtworkRenderer.h"
#include "platform/draw/BitmapContext.h"

namespace zerafin {

// A few rectangles instead of many: those that lie close together become one.
class Areas {
  public:
    void add(const Rect&);
    void clear() { rects.clear(); }
    const std::vector<Rect>& all() const { return rects; }

  private:
    std::vector<Rect> rects;
};

// Objects drawn on paper, on pixels that follow a view. Only what changed or came into sight is
// drawn again.
class CanvasSurface {
  public:
    // How the objects look, wherever the view has been moved to.
    struct Look {
        double scaleX, scaleY;  // from the board to pixels, negative where an axis is turned over
        ColorSpace space;
        Color paper;  // opaque
        std::optional<Data> cmykBlendingProfile;
        ArtworkRenderer::Options options;
        bool operator==(const Look&) const = default;
    };

    // In pixels of the canvas.
    struct View {
        Point origin;  // of the board
        Rect frame;    // of the board; nothing is seen outside of it
        Rect seen;     // a part of the frame, on whole pixels
        // Allows the objects to be off by less than a pixel, unless they have changed.
        bool isMoving = false;
    };

    // Makes the pixels right, as far as they are seen. False when that can't be done this way. On
    // any thread.
    bool update(const DrawingObjects&, const Look&, const View&);
    // Fills the clip of a context, which must lie in what was seen last.
    void draw(DrawingContext&) const;

    std::size_t byteCount() const;

  private:
    void takeOver(const DrawingObjects&);
    AffineTransform toPixels() const {
        return {look->scaleX, 0, 0, look->scaleY, origin.x, origin.y};
    }
    Rect bitmapFrame() const {
        return {window.x, window.y, double(bitmap->width()), double(bitmap->height())};
    }
    bool canHold(const Rect& area) const;
    bool cover(const View&);
    bool render(const Rect& area);

    // What the pixels show, apart from the areas that are out of date.
    DrawingObjects objects;
    std::vector<Rect> bounds;  // of each object
    Rect extent = Rect::null();
    Areas outdated;  // in board coordinates

    std::unique_ptr<BitmapContext> bitmap;
    std::optional<Look> look;
    // In pixels of the canvas: where the board's origin lies, and what the bitmap shows from its
    // corner on. There may be room for more.
    Point origin;
    Rect window = Rect::null();  // while nothing of the bitmap is right
};

}  // namespace zerafin
