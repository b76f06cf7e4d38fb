#include <algorithm>
#include <utility>

#include "core/geometry/CompoundPath.h"

namespace zerafin {

namespace {

// Gathers the nodes of one subpath. Where the last point meets the first one they become one node.
class ContourReader {
  public:
    void move(Point start) { nodes = {node(start)}; }

    void cubic(Point control1, Point control2, Point end) {
        const Point start = nodes.back().anchor.position;
        if (control1 == start && control2 == end && start == end) return;
        nodes.back().outgoing = control1 - start;
        nodes.push_back(node(end));
        nodes.back().incoming = control2 - end;
    }
    void line(Point end) { cubic(nodes.back().anchor.position, end, end); }
    void quadratic(Point control, Point end) {
        const Point start = nodes.back().anchor.position;
        cubic(start + (control - start) * (2.0 / 3), end + (control - end) * (2.0 / 3), end);
    }

    // Nothing without an area.
    std::optional<ClosedCurve> finish() {
        auto contour = std::exchange(nodes, {});
        if (contour.empty()) return std::nullopt;
        if (contour.size() > 1 &&
            contour.front().anchor.position == contour.back().anchor.position) {
            contour.front().incoming = contour.back().incoming;
            contour.pop_back();
        }
        if (isFlat(contour)) return std::nullopt;
        while (contour.size() < 3) halveLongestSegment(contour);
        return ClosedCurve{std::move(contour)};
    }

  private:
    static CurveNode node(Point position) { return {{UUID::random(), position}, {}, {}, {}}; }

    // Whether all anchors and control points lie on one straight line.
    static bool isFlat(const std::vector<CurveNode>& contour) {
        std::vector<Point> offsets;
        Point farthest;
        for (const auto& node : contour)
            for (const Point handle : {Point{}, node.incoming, node.outgoing}) {
                offsets.push_back(node.anchor.position + handle - contour.front().anchor.position);
                if (length(offsets.back()) > length(farthest)) farthest = offsets.back();
            }
        const double noise = 1e-14 * dot(farthest, farthest);
        return std::all_of(offsets.begin(), offsets.end(), [&](Point offset) {
            return std::abs(cross(farthest, offset)) <= noise;
        });
    }

    static void halveLongestSegment(std::vector<CurveNode>& contour) {
        const auto polygonLength = [&](std::size_t i) {
            const auto &from = contour[i], &to = contour[(i + 1) % contour.size()];
            const Point control1 = from.anchor.position + from.outgoing;
            const Point control2 = to.anchor.position + to.incoming;
            return length(from.outgoing) + length(control2 - control1) + length(to.incoming);
        };
        std::size_t longest = 0;
        for (std::size_t i = 1; i < contour.size(); ++i)
            if (polygonLength(i) > polygonLength(longest)) longest = i;

        auto &from = contour[longest], &to = contour[(longest + 1) % contour.size()];
        const Point control1 = from.anchor.position + from.outgoing;
        const Point control2 = to.anchor.position + to.incoming;
        from.outgoing = from.outgoing * 0.5;
        to.incoming = to.incoming * 0.5;
        const Point between = (control1 + control2) * 0.5;
        const Point before = (from.anchor.position + from.outgoing + between) * 0.5;
        const Point after = (to.anchor.position + to.incoming + between) * 0.5;
        CurveNode middle = node((before + after) * 0.5);
        middle.incoming = before - middle.anchor.position;
        middle.outgoing = after - middle.anchor.position;
        contour.insert(contour.begin() + longest + 1, middle);
    }

    std::vector<CurveNode> nodes;
};

}  // namespace

std::optional<CompoundPath> CompoundPath::fromPath(const Path& path) {
    std::vector<ClosedCurve> contours;
    ContourReader reader;
    const auto finish = [&] {
        if (auto contour = reader.finish()) contours.push_back(std::move(*contour));
    };
    for (const auto& element : path.elements()) {
        const auto& points = element.points;
        switch (element.kind) {
            case PathElement::move:
                finish();
                reader.move(points[0]);
                break;
            case PathElement::line:
                reader.line(points[0]);
                break;
            case PathElement::quadratic:
                reader.quadratic(points[0], points[1]);
                break;
            case PathElement::cubic:
                reader.cubic(points[0], points[1], points[2]);
                break;
            case PathElement::close:
                finish();
                break;
        }
    }
    finish();
    CompoundPath result{.contours = std::move(contours)};
    if (!result.isValid()) return std::nullopt;
    return result;
}

}  // namespace zerafin
