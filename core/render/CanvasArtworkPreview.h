#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "core/render/CanvasSurface.h"
#include "platform/base/Cache.h"

namespace zerafin {

// Draws boards on a canvas, frame after frame, as ArtworkRenderer does, but without drawing again
// what is still right: pictures of whole boards are kept, or of long stretches of their objects.
// One for each canvas, on one thread.
class CanvasArtworkPreview {
  public:
    // The context's user space is that of the board; its transform holds zoom, scrolling and the
    // screen's scale. While the view is moving, artwork may be off by less than a pixel.
    void draw(const DrawingObjects&, const UUID& boardID, DrawingContext&,
              const std::optional<Data>& cmykBlendingProfile, const ArtworkRenderer::Options& = {},
              bool isMoving = false);

  private:
    // What a board blends with lies below it on the canvas, so objects that blend are drawn there
    // in every frame.
    struct Run {
        DrawingObjects objects;
        std::optional<std::size_t> rank;  // 0 for the longest; none for those never kept
    };
    struct Plan {
        DrawingObjects source;
        std::vector<Run> runs;
    };

    static std::shared_ptr<const Plan> makePlan(const DrawingObjects&);
    void drawKept(const DrawingObjects&, const UUID& key, DrawingContext&,
                  const std::optional<Data>& cmykBlendingProfile, const ArtworkRenderer::Options&,
                  bool isMoving);

    Cache<UUID, std::shared_ptr<const Plan>> plans{256};
    static constexpr std::size_t maximumBytes = 256 << 20;  // of six surfaces on a 4K screen
    Cache<UUID, std::shared_ptr<CanvasSurface>> surfaces{SIZE_MAX, maximumBytes};
};

}  // namespace zerafin
