#pragma once

#include <memory>
#include <optional>
#include <span>

#include "core/render/CanvasSurface.h"
#include "platform/base/Cache.h"

namespace zerafin {

// Draws boards on a canvas, frame after frame, as ArtworkRenderer does, but keeps a picture of each
// and draws again only what is no longer right. One for each canvas, on one thread. What it draws
// is a picture, also in a PDF: printing takes PDFExporter.
class CanvasArtworkPreview {
  public:
    struct Board {
        UUID id;
        Rect frame;   // on the canvas; its corner is the origin of the objects
        Color paper;  // opaque
        DrawingObjects objects;
        std::optional<Data> cmykBlendingProfile;
    };

    // Draws all boards of a document, the one on top last. Those out of view cost nothing, and what
    // is kept of others is let go. User space is that of the canvas: the transform holds zoom,
    // scrolling and the screen's scale. While the view is moving, artwork may be off by less than a
    // pixel.
    void draw(std::span<const Board>, DrawingContext&, const ArtworkRenderer::Options& = {},
              bool isMoving = false);

  private:
    // Boards of a document that is shown twice have the same ids. The first of them bears 0.
    struct Key {
        UUID id;
        int repetition;
        bool operator==(const Key&) const = default;
    };
    struct KeyHash {
        std::size_t operator()(const Key& key) const {
            return std::hash<UUID>()(key.id) + key.repetition;
        }
    };

    std::shared_ptr<CanvasSurface> updatedSurface(const Board&, const Key&, const DrawingContext&,
                                                  const ArtworkRenderer::Options&, bool isMoving);

    static constexpr std::size_t maximumBytes = 320 << 20;  // of six surfaces on a 4K screen
    Cache<Key, std::shared_ptr<CanvasSurface>, KeyHash> surfaces{SIZE_MAX, maximumBytes};
};

}  // namespace zerafin
