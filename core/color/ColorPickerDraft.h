#pragma once

#include <optional>

#include "core/color/SourceColor.h"
#include "platform/base/ClosedRange.h"

namespace zerafin {

// The colour being edited while a colour picker is open. It is always valid: an edit that would
// make it invalid is refused, returns false and changes nothing.
class ColorPickerDraft {
  public:
    // The colour has to be valid.
    explicit ColorPickerDraft(const SourceColor& color) : start(color), working(color) {}

    const SourceColor& original() const { return start; }
    const SourceColor& color() const { return working; }
    bool hasChanges() const { return working != start; }

    // An ICC space without a profile takes the usual one of its kind.
    bool setSpace(SourceColor::Space, std::optional<Data> profile = std::nullopt);
    bool setComponent(int index, double value);
    bool setColor(const SourceColor&);
    bool setAlpha(double);
    void reset() { working = start; }

    // The values a component may have; nothing when the space has no such component.
    static std::optional<ClosedRange<double>> componentRange(SourceColor::Space, int index);

    bool operator==(const ColorPickerDraft&) const = default;

  private:
    SourceColor start, working;
};

}  // namespace zerafin
