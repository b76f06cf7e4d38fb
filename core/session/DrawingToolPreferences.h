#pragma once

#include <optional>

#include "core/model/DrawingToolSettings.h"
#include "platform/session/StoredPreferences.h"

namespace zerafin {

// What new objects look like, remembered from one document to the next. Colours are not: they come
// from the palette of the new document. For the main thread.
class DrawingToolPreferences {
  public:
    explicit DrawingToolPreferences(StoredPreferences preferences)
        : preferences(std::move(preferences)) {}
    static DrawingToolPreferences ofUser() {
        return DrawingToolPreferences(StoredPreferences::ofUser());
    }

    std::optional<DrawingToolSettings> settings() const;
    DrawingToolSettings initialSettings(const DocumentPalette&) const;

    // Stores what differs between the two. The rest stays as other sessions have left it.
    void store(const DrawingToolSettings&, const DrawingToolSettings& replaced);

  private:
    StoredPreferences preferences;
};

}  // namespace zerafin
