#pragma once

#include <stdexcept>
#include <vector>

#include "core/color/SourceColor.h"

namespace zerafin {

// Colours of one lightness and chroma with evenly turned hues, all in OKLCH.
struct PaletteGeneration {
    std::vector<SourceColor> colors;

    // Of these, a screen shows a paler one.
    int outsideSRGBCount() const;
    int outsideP3Count() const;
    // Colours whose hue came up before.
    int repeatedHueCount() const;

    bool operator==(const PaletteGeneration&) const = default;
};

// `what()` is the sentence for the user.
class PaletteGenerationError : public std::runtime_error {
  public:
    enum Reason { invalidCount, invalidInterval, unsupportedBase };

    explicit PaletteGenerationError(Reason);
    Reason reason() const { return cause; }

  private:
    Reason cause;
};

namespace PaletteGenerator {

constexpr int maximumCount = 64;

// `count` colours, the base among them, `interval` degrees apart. Throws PaletteGenerationError.
PaletteGeneration preview(const SourceColor& base, double interval, int count);

}  // namespace PaletteGenerator

}  // namespace zerafin
