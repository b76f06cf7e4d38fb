#pragma once

#include <vector>

#include "platform/path/Segment.h"

namespace zerafin {

// Distances along a segment.
class ArcLength {
  public:
    explicit ArcLength(const Segment&);

    double total() const { return stretches.back().distance; }
    double parameterAt(double distance) const;

  private:
    // The curve up to a parameter. Between two of them a fixed rule gives the length as good as
    // exactly.
    struct Stretch {
        double to, distance;
    };

    double measure(double from, double to) const;
    void add(double from, double to, double estimate, int depth);

    Segment segment;
    std::vector<Stretch> stretches;
};

}  // namespace zerafin
