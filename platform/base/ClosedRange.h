#pragma once

namespace zerafin {

// All values from the lower to the upper bound, both included.
template <class T>
struct ClosedRange {
    T lower{}, upper{};

    constexpr bool contains(T value) const { return value >= lower && value <= upper; }
    // What is no number becomes the lower bound.
    constexpr T clamp(T value) const {
        return !(value >= lower) ? lower : value > upper ? upper : value;
    }
    bool operator==(const ClosedRange&) const = default;
};

}  // namespace zerafin
