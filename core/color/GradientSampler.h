#pragma once

#include <optional>
#include <vector>

#include "core/color/GradientPaint.h"
#include "core/color/OKLabColor.h"
#include "core/color/SourceColor.h"

namespace zerafin {

// The colours along a valid gradient. A segment runs from one stop to the next and bears the index
// of the first; a fraction is a place within it, from 0 to 1.
class GradientSampler {
  public:
    // Nothing for an invalid gradient, or one whose stop colours can't be mixed.
    static std::optional<GradientSampler> make(const GradientPaint&);

    const GradientPaint& gradient() const { return paint; }

    // In the stops' own terms, not mapped into an output space.
    std::optional<SourceColor> sample(double location) const;

    // Mapped into sRGB or Display P3; other targets give nothing.
    std::optional<SourceColor> mapped(int lower, int upper, double fraction,
                                      SourceColor::Space to) const;
    std::optional<SourceColor> mapped(double location, SourceColor::Space to) const;

    // Where a segment is to be sampled by those who mix linearly between samples, ascending.
    std::vector<double> segmentFractions(int lower) const;

    // How much the next stop counts at a fraction: its midpoint bends the transition.
    double weight(int lower, double fraction) const;

  private:
    struct Place {
        int lower, upper;
        double fraction;
    };

    explicit GradientSampler(const GradientPaint& gradient) : paint(gradient) {}
    Place place(double location) const;
    SourceColor sourceMix(int lower, int upper, double weight) const;
    std::optional<SourceColor> mappedLab(int lower, int upper, double weight,
                                         SourceColor::Space to) const;
    std::optional<SourceColor> mappedSource(SourceColor, SourceColor::Space to) const;

    GradientPaint paint;
    // One entry a stop, in the form that the gradient's interpolation mixes; the other list is
    // empty.
    std::vector<OKLabColor> labs;
    std::vector<SourceColor> sourceColors;  // all in the space and profile of the first
};

}  // namespace zerafin
