#include "platform/path/region/RegionSweep.h"

#include <numeric>

namespace zerafin::region {

namespace {

// Sweeps over the vertices from left to right. `reach` holds the edges that cross the sweep line,
// from bottom to top; what arrives at a vertex is replaced by what leaves it.
class Sweep {
  public:
    Sweep(const PlanarGraph& graph, const Selection& isInside)
        : graph(graph), isInside(isInside), states(graph.edges.size()) {}

    Outline run() {
        int first = 0;
        const int count = int(graph.edges.size());
        for (const int vertex : verticesInOrder()) {
            int end = first;
            while (end < count && graph.edges[end].start == vertex) end++;
            visit(vertex, first, end);
            first = end;
        }
        return {loops(), leastWinding, mostWinding};
    }

  private:
    struct EdgeState {
        Winding above;        // the windings over the edge
        bool isSide = false;  // the result has it in its outline
        bool forward = false;
        bool isUsed = false;
        int next = -1;  // the outline's next edge
    };

    // An edge of the outline at the vertex being visited.
    struct Spoke {
        int edge;
        bool outward;
    };

    std::vector<int> verticesInOrder() const {
        std::vector<int> order;
        order.reserve(2 * graph.edges.size());
        for (const Edge& edge : graph.edges) {
            order.push_back(edge.start);
            order.push_back(edge.end);
        }
        std::sort(order.begin(), order.end(),
                  [&](int a, int b) { return graph.points[a] < graph.points[b]; });
        order.erase(std::unique(order.begin(), order.end()), order.end());
        return order;
    }

    void visit(int vertex, int firstLeaving, int endLeaving) {
        const GridPoint here = graph.points[vertex];
        const auto arriving = std::partition_point(reach.begin(), reach.end(), [&](int e) {
            return orientation(graph.points[graph.edges[e].start], graph.points[graph.edges[e].end],
                               here) > 0;
        });
        auto arrivingEnd = arriving;
        while (arrivingEnd != reach.end() && graph.edges[*arrivingEnd].end == vertex) ++arrivingEnd;

        leaving.resize(endLeaving - firstLeaving);
        std::iota(leaving.begin(), leaving.end(), firstLeaving);
        std::sort(leaving.begin(), leaving.end(), [&](int a, int b) {
            return orientation(here, graph.points[graph.edges[a].end],
                               graph.points[graph.edges[b].end]) > 0;
        });
        Winding winding{};
        if (arriving != reach.begin()) winding = states[*std::prev(arriving)].above;
        for (const int edge : leaving) {
            const bool insideBelow = isInside(winding);
            for (const int operand : {0, 1}) winding[operand] += graph.edges[edge].weight[operand];
            const bool insideAbove = isInside(winding);
            leastWinding = std::min(leastWinding, winding[0]);
            mostWinding = std::max(mostWinding, winding[0]);
            states[edge] = {
                .above = winding, .isSide = insideBelow != insideAbove, .forward = insideAbove};
        }

        // Anticlockwise around the vertex: up the leaving edges, down the arriving ones.
        spokes.clear();
        for (const int edge : leaving)
            if (states[edge].isSide) spokes.push_back({edge, states[edge].forward});
        for (auto edge = arrivingEnd; edge != arriving;)
            if (states[*--edge].isSide) spokes.push_back({*edge, !states[*edge].forward});
        // With the inside to the left, the outline goes on along the next edge clockwise.
        for (std::size_t i = 0; i < spokes.size(); i++)
            if (!spokes[i].outward)
                states[spokes[i].edge].next = spokes[i > 0 ? i - 1 : spokes.size() - 1].edge;

        const auto place = reach.erase(arriving, arrivingEnd);
        reach.insert(place, leaving.begin(), leaving.end());
    }

    std::vector<std::vector<Side>> loops() {
        std::vector<std::vector<Side>> result;
        for (std::size_t first = 0; first < states.size(); first++) {
            if (!states[first].isSide || states[first].isUsed) continue;
            std::vector<Side>& loop = result.emplace_back();
            for (int edge = int(first); !states[edge].isUsed; edge = states[edge].next) {
                states[edge].isUsed = true;
                loop.push_back({edge, states[edge].forward});
            }
        }
        return result;
    }

    const PlanarGraph& graph;
    const Selection& isInside;
    std::vector<EdgeState> states;
    std::vector<int> reach;
    std::vector<int> leaving;
    std::vector<Spoke> spokes;
    int leastWinding = 0, mostWinding = 0;
};

}  // namespace

Outline findOutline(const PlanarGraph& graph, const Selection& isInside) {
    return Sweep(graph, isInside).run();
}

}  // namespace zerafin::region
