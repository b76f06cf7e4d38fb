#pragma once

#include <cstddef>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

#include "core/geometry/CurveNode.h"
#include "platform/base/EnumText.h"
#include "platform/base/IDSet.h"
#include "platform/path/Segment.h"

// Changes of the nodes of one contour.
namespace zerafin {

// Has nodes changed as they are seen under a transform, for edits that go by lengths and angles.
// They may also take nodes out. What changes by no more than the rounding of coordinates stays
// exactly as it is.
void editAsSeen(std::vector<CurveNode>&, const AffineTransform&,
                const std::function<void(std::vector<CurveNode>&)>& edit);

// How a curve passes a point.
enum class PointBend { smooth, corner, separate };

// The names of these edits.
constexpr std::pair<PointBend, std::string_view> pointBendTexts[] = {
    {PointBend::smooth, "Make Point Smooth"},
    {PointBend::corner, "Make Point Corner"},
    {PointBend::separate, "Separate Handles"},
};
constexpr const auto& enumTexts(PointBend) {
    return pointBendTexts;
}

// Smooth points have their handles in line, corners have none, and separate ones keep theirs.
void bendPoints(std::vector<CurveNode>&, bool closed, const IDSet& vertexIDs, PointBend);

// Moves the end of a handle to an offset from its anchor. The opposite one turns with it when the
// node is smooth, and becomes its mirror image on demand.
void moveHandle(CurveNode&, bool incoming, Point to, bool mirrored);

Segment segmentBetween(const CurveNode&, const CurveNode& next);

// Splits the segment that begins at a node, at a parameter between 0 and 1, without a change of its
// shape. Returns the id of the new vertex.
UUID insertNode(std::vector<CurveNode>&, std::size_t segment, double t);

// A calmer curve: nodes that add next to nothing go, the others turn a little towards the direction
// in which their neighbours lie. Protected vertices stay where they are.
std::vector<CurveNode> smoothedNodes(std::vector<CurveNode>, bool closed,
                                     const IDSet& protectedIDs);

}  // namespace zerafin
