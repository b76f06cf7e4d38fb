#pragma once

#include <array>

#include "platform/path/Path.h"

namespace zerafin::region {

// How often the contours of the first and of the second operand wind around a place.
using Winding = std::array<int, 2>;

enum class Operation { normalize, unite, intersect, subtract };

// Decides from a place's windings whether it belongs to the result.
struct Selection {
    Operation operation;
    FillRule rule;
    Winding background{};  // of contours that were left out since they only surround the rest
    int sign = 0;          // of the windings that count; 0 for both

    bool operator()(const Winding& winding) const {
        const bool first = isFilled(winding[0] + background[0]),
                   second = isFilled(winding[1] + background[1]);
        switch (operation) {
            case Operation::normalize:
                return first;
            case Operation::unite:
                return first || second;
            case Operation::intersect:
                return first && second;
            case Operation::subtract:
                return first && !second;
        }
        return false;
    }

  private:
    bool isFilled(int winding) const {
        if (sign != 0) return winding * sign > 0;
        return rule == FillRule::evenOdd ? winding % 2 != 0 : winding != 0;
    }
};

}  // namespace zerafin::region
