#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "core/import/PDFOptionalContent.h"
#include "core/model/Artboard.h"

namespace zerafin {

// The native layers of one page, made as its content enters the source's layers. A layer that is
// painted on again after others got paint continues in a new one, so that the paint order stays.
class PDFImportLayers {
  public:
    // Nothing when that would take more layers than an artboard can have.
    std::optional<UUID> layerID(const PDFOptionalContent::Chain&, bool painted);

    std::vector<DrawingLayer> layers() const;  // bottom first
    bool hasContinuations() const { return continues; }

  private:
    struct Entry {
        DrawingLayer layer;
        std::int64_t order;
        bool hasPaint;
    };

    std::vector<Entry> entries;
    std::vector<std::pair<PDFOptionalContent::Chain, std::size_t>> indices;
    std::optional<std::size_t> lastPaintedIndex;
    std::int64_t sequence = 0;
    bool continues = false;
};

}  // namespace zerafin
