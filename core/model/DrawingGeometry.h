#pragma once

#include <optional>
#include <unordered_map>
#include <variant>
#include <vector>

#include "core/geometry/CompoundPath.h"
#include "core/geometry/CurveNode.h"
#include "core/geometry/LineGeometry.h"
#include "core/geometry/RoundedRectangleGeometry.h"
#include "core/model/PreservedPDF.h"
#include "core/model/ReferenceImage.h"
#include "core/text/NativeText.h"
#include "platform/base/Geometry.h"
#include "platform/json/Coding.h"
#include "platform/path/Path.h"

namespace zerafin {

struct RectangleGeometry {
    Rect bounds;
    bool isValid() const;
    bool operator==(const RectangleGeometry&) const = default;
};

struct EllipseGeometry {
    Rect bounds;
    bool isValid() const;
    bool operator==(const EllipseGeometry&) const = default;
};

struct PolygonGeometry {
    SharedList<PathVertex> vertices;
    bool isValid() const;
    bool operator==(const PolygonGeometry&) const = default;
};

// What an object is, in coordinates of its own. Copies are cheap, whatever they hold.
struct DrawingGeometry : std::variant<ReferenceImage, PreservedPDF, NativeText, RectangleGeometry,
                                      RoundedRectangleGeometry, EllipseGeometry, LineGeometry,
                                      ClosedCurve, CompoundPath, PolygonGeometry> {
    using variant::variant;

    template <class Kind>
    bool is() const {
        return std::holds_alternative<Kind>(*this);
    }
    template <class Kind>
    const Kind* as() const {
        return std::get_if<Kind>(this);
    }
    template <class Kind>
    Kind* as() {
        return std::get_if<Kind>(this);
    }

    bool isValid() const;
    Path path() const;      // all that is drawn; may be empty
    Path fillPath() const;  // filled by the even-odd rule
    // Gradients are placed in it. Whole for kinds that are measured by their path, and zero without
    // one.
    Rect bounds() const;
    // The vertices that carry an id, in their order.
    std::vector<PathVertex> vertices() const;
    // Calls visit(const PathVertex&) for each of them.
    template <class Visit>
    void visitVertices(Visit visit) const {
        if (const auto* line = as<LineGeometry>())
            visit(line->start), visit(line->end);
        else if (const auto* curve = as<ClosedCurve>())
            for (const auto& node : curve->nodes) visit(node.anchor);
        else if (const auto* compound = as<CompoundPath>())
            compound->visitVertices(visit);
        else if (const auto* polygon = as<PolygonGeometry>())
            for (const auto& vertex : polygon->vertices) visit(vertex);
    }
    // The corners, anchors and ends that other things snap to.
    std::vector<Point> snapPoints() const;

    // Curves and compound paths: their edges may lie anywhere, also in documents of whole pixels.
    bool isFreeform() const { return is<ClosedCurve>() || is<CompoundPath>(); }
    // As far as documents of whole pixels care.
    bool hasFractionalCoordinates() const;

    // Of the two kinds of rectangles.
    std::optional<double> cornerRadius() const;
    std::optional<double> maximumCornerRadius() const;
    DrawingGeometry withCornerRadius(double) const;  // the nearest whole one that fits

    // Keeps its place in a frame that becomes another one. On whole pixels, all but curves and
    // compound paths get whole edges.
    DrawingGeometry fitted(bool wholePixels, const Rect& from, const Rect& to) const;
    DrawingGeometry translated(double dx, double dy) const;
    DrawingGeometry withFreshVertexIDs() const;
    // Vertices and welds take the id that stands for their own.
    DrawingGeometry replacingVertexIDs(const std::unordered_map<UUID, UUID>&) const;

    bool operator==(const DrawingGeometry&) const = default;
};

// {"line": {"_0": {"start": …}}}. Reading tests no values.
void encode(json::Writer&, const DrawingGeometry&);
void decode(const json::Value&, DrawingGeometry&);

}  // namespace zerafin
