#pragma once

#include <optional>
#include <span>
#include <tuple>
#include <vector>

#include "core/geometry/PathVertex.h"
#include "platform/base/SharedList.h"
#include "platform/json/Coding.h"
#include "platform/path/Path.h"

namespace zerafin {

// A point of a curve. Two neighbours span the cubic from one anchor to the other, with the first
// one's outgoing and the second one's incoming handle.
struct CurveNode {
    static constexpr std::size_t maximumPerContour = 10'000;
    // The handle of a quarter circle with radius 1.
    static constexpr double quarterCircleHandle = 0.5522847498307936;

    PathVertex anchor;
    Point incoming, outgoing;    // offsets from the anchor; (0, 0) is no handle
    std::optional<bool> smooth;  // absent: the handles tell

    static constexpr auto fields() {
        return std::tuple{json::field("anchor", &CurveNode::anchor),
                          json::field("incoming", &CurveNode::incoming),
                          json::field("outgoing", &CurveNode::outgoing),
                          json::field("smooth", &CurveNode::smooth)};
    }

    bool isSmooth() const;
    bool isWithinLimits() const;
    bool operator==(const CurveNode&) const = default;
};

// Whether two handles lie on one line. Both must have a length.
bool areCollinear(Point, Point);

struct ClosedCurve {
    SharedList<CurveNode> nodes;  // the last is joined to the first

    static constexpr auto fields() { return std::tuple{json::field("nodes", &ClosedCurve::nodes)}; }

    // Top, right, bottom, left. Takes four ids.
    static ClosedCurve ellipse(const Rect&, std::span<const UUID> vertexIDs);

    std::vector<PathVertex> vertices() const;
    Path path() const;
    bool isValid() const;
    // Keeps its place in a frame that becomes another one.
    ClosedCurve fitted(const Rect& from, const Rect& to) const;

    bool operator==(const ClosedCurve&) const = default;
};

struct OpenCurve {
    SharedList<CurveNode> nodes;

    static constexpr auto fields() { return std::tuple{json::field("nodes", &OpenCurve::nodes)}; }

    Path path() const;
    bool operator==(const OpenCurve&) const = default;
};

}  // namespace zerafin
