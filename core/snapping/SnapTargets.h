#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/model/DrawingObject.h"
#include "core/snapping/AlignmentIndex.h"
#include "core/snapping/BoxTree.h"
#include "core/text/GlyphSnapGeometry.h"
#include "platform/path/Segment.h"

namespace zerafin {

// What a list of objects offers to snap to. Everything is worked out when it is first asked for,
// and kept. Objects go by their position in the list.
class SnapTargets {
  public:
    explicit SnapTargets(DrawingObjects);

    std::optional<std::size_t> find(const UUID&);
    const UUID& id(std::size_t i) const { return objects[i].id; }
    bool isText(std::size_t i) const { return objects[i].geometry.is<NativeText>(); }

    // The boxes of all objects, and those of the glyphs of texts. Texts that are invisible or miss
    // a font have no glyphs.
    const BoxTree& frames();
    const BoxTree& texts();
    const GlyphSnapGeometry& glyphs(std::size_t text);

    struct Points {
        std::vector<Point> list;
        BoxTree tree;
    };
    const Points& points(std::size_t i);

    // The outline, and the metric lines of a text behind it.
    struct Edges {
        std::vector<Segment> segments;
        std::size_t outlineCount = 0;
        BoxTree tree;
    };
    const Edges& edges(std::size_t i);
    const SnapSegment* metric(std::size_t i, std::size_t edge);  // if that is one

    // The centres and sides of all boxes, and all points.
    const AlignmentIndex& alignment();
    void addAlignmentTargets(std::size_t i, std::vector<AlignmentPoint>&);
    std::string key(const AlignmentPoint&);  // within its object
    std::optional<GlyphFeature> feature(const AlignmentPoint&);

  private:
    DrawingObjects objects;
    std::optional<IDTable> positions;
    std::optional<BoxTree> frameTree, textTree;
    std::unordered_map<std::size_t, GlyphSnapGeometry> glyphsOfTexts;
    std::unordered_map<std::size_t, Points> pointsOfObjects;
    std::unordered_map<std::size_t, Edges> edgesOfObjects;
    std::optional<AlignmentIndex> alignmentIndex;
};

}  // namespace zerafin
