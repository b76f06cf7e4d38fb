#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

namespace zerafin {

// The colour table of a printer profile: a curve for each channel, a grid of measured colours, a
// curve for each result. Gives what the ICC engine gives, several times as fast. On the other side
// of the device numbers stand XYZ of D50; all is relative colorimetric.
class ICCTable {
  public:
    enum Direction { toXYZ, fromXYZ };

    // From the ICC engine's handle of an open profile. Nothing for one that is built another way.
    static std::optional<ICCTable> read(void* profile, Direction);

    void convert(const float* from, float* to, std::size_t count) const;

  private:
    ICCTable() = default;

    using Curve = std::vector<float>;   // at even distances; empty for a straight line
    using Node = std::array<float, 4>;  // fixed width, for speed

    Node lookUp(const Node& input) const;

    Direction direction = toXYZ;
    std::size_t inputs = 0, outputs = 0;
    std::vector<Curve> inputCurves;  // they give places in the grid
    std::vector<Curve> outputCurves;
    std::array<int, 4> gridSizes{};
    std::array<std::size_t, 4> strides{};  // in nodes
    std::vector<Node> nodes;
    float labScale = 1;  // the older 16-bit encoding of Lab ends a little below its greatest number
};

}  // namespace zerafin
