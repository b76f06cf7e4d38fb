#pragma once

#include <memory>
#include <optional>

#include "core/render/CanvasSurface.h"
#include "platform/base/Cache.h"

namespace zerafin {

// Draws boards on a canvas, frame after frame, as ArtworkRenderer does, but keeps a picture of each
// and draws again only what is no longer right. One for each canvas, on one thread.
class CanvasArtworkPreview {
  public:
    // Fills the context's clip with the paper, an opaque colour, and draws the objects on it. User
    // space is that of the board; the transform holds zoom, scrolling and the screen's scale. While
    // the view is moving, artwork may be off by less than a pixel.
    void draw(const DrawingObjects&, const UUID& boardID, const Color& paper, DrawingContext&,
              const std::optional<Data>& cmykBlendingProfile, const ArtworkRenderer::Options& = {},
              bool isMoving = false);

  private:
    bool drawKept(const DrawingObjects&, const UUID& boardID, const Color& paper, DrawingContext&,
                  const std::optional<Data>& cmykBlendingProfile, const ArtworkRenderer::Options&,
                  bool isMoving);

    static constexpr std::size_t maximumBytes = 256 << 20;  // of six surfaces on a 4K screen
    Cache<UUID, std::shared_ptr<CanvasSurface>> surfaces{SIZE_MAX, maximumBytes};
};

}  // namespace zerafin
