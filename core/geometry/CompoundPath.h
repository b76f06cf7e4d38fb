#pragma once

#include <optional>
#include <span>
#include <tuple>
#include <vector>

#include "core/geometry/CurveNode.h"
#include "core/geometry/LineGeometry.h"
#include "platform/base/IDSet.h"
#include "platform/base/KeptResults.h"
#include "platform/base/SharedList.h"
#include "platform/json/Coding.h"
#include "platform/path/Path.h"

namespace zerafin {

// One shape of several contours, open curves and lines. Paths and boxes are worked out once for all
// copies and anew after a change, on any thread.
struct CompoundPath {
    static constexpr std::size_t maximumComponents = 256;
    static constexpr std::size_t maximumVertices = 10'000;

    using Weld = std::vector<UUID>;  // vertices at one point that move together

    SharedList<ClosedCurve> contours;
    SharedList<OpenCurve> openContours;
    SharedList<LineGeometry> lines;
    SharedList<Weld> welds;

    static constexpr auto fields() {
        return std::tuple{json::field("contours", &CompoundPath::contours),
                          json::fieldWithDefault("openContours", &CompoundPath::openContours),
                          json::fieldWithDefault("lines", &CompoundPath::lines),
                          json::fieldWithDefault("welds", &CompoundPath::welds)};
    }

    // Closed contours after the path's own. Nothing when no area is left or a limit is passed; the
    // reason is stored where one is wanted.
    enum class Refusal { noArea, tooManyContours, tooManyVertices, outOfBounds };
    static std::optional<CompoundPath> fromPath(const Path&, Refusal* = nullptr);

    struct Paths {
        Path fill;     // the closed contours
        Path painted;  // these, the legacy strips of the lines, and the open contours
        Path outline;  // the closed contours, the lines from end to end, and the open contours
        Path open;     // the last two
    };
    Paths cachedPaths() const;

    // What is painted and every anchor; null without any.
    Rect bounds(const AffineTransform& = {}) const;
    // The same in whole numbers and at least 1 × 1, so that a flat stroke has a box to scale and to
    // place gradients in. Zero without any.
    Rect integralBounds(const AffineTransform& = {}) const;

    std::vector<PathVertex> vertices() const;
    bool isValid() const;

    // The given vertices and those welded to them.
    static IDSet includingWeldPartners(const IDSet& ids, std::span<const Weld> welds);
    // Keeps its place in a frame that becomes another one.
    CompoundPath fitted(const Rect& from, const Rect& to) const;

    // Welds all vertices that lie at exactly the same position, and no others.
    void weldOverlappingVertices();
    // Neighbours that one of these welds holds together, without a handle between them, become one
    // node.
    void collapseCoincidentWelds(const IDSet& involving);
    // Takes the handles off segments that are all but a point, and lets the curve run smoothly
    // through. With a set, only where one of its vertices takes part. Whether anything changed.
    bool cleanOverlappingVertices(const IDSet* involving = nullptr);

    // Calls edit(CurveNode&) for every node.
    template <class Edit>
    void editNodes(Edit edit) {
        const auto editContours = [&](auto& list) {
            if (list.empty()) return;
            for (auto& contour : list.edit())
                for (auto& node : contour.nodes.edit()) edit(node);
        };
        editContours(contours);
        editContours(openContours);
    }
    // Calls edit(PathVertex&) for every anchor and line end.
    template <class Edit>
    void editVertices(Edit edit) {
        editNodes([&](CurveNode& node) { edit(node.anchor); });
        if (lines.empty()) return;
        for (auto& line : lines.edit()) edit(line.start), edit(line.end);
    }
    // Calls visit(const PathVertex&) for the same vertices.
    template <class Visit>
    void visitVertices(Visit visit) const {
        const auto visitAnchors = [&](const auto& list) {
            for (const auto& contour : list)
                for (const CurveNode& node : contour.nodes) visit(node.anchor);
        };
        visitAnchors(contours);
        visitAnchors(openContours);
        for (const auto& line : lines) visit(line.start), visit(line.end);
    }

    bool operator==(const CompoundPath&) const = default;

    struct Geometry;
    KeptResults<Geometry> cache;
};

}  // namespace zerafin
