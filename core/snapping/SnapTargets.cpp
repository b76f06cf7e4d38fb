/*
 * Turns a fixed list of objects into boxes, points, edges and an alignment index to search, each
 * built on the first request and then kept. For texts, glyphs() is the base that texts(), edges(),
 * metric() and the alignment targets read from. An object's position in the list is also its index
 * in frames() and texts(). The numbers that addAlignmentTargets() gives out are decoded by key()
 * and feature(), so these three must change together. The caches are filled without a lock, so
 * calls on one instance must not overlap.
 */
#include "core/snapping/SnapTargets.h"

#include <utility>

namespace zerafin {

namespace {

constexpr std::uint32_t boxTargetCount = 5;

std::vector<Segment> sides(const Path& path) {
    std::vector<Segment> result;
    forEachSegment(path.elements(), false, [&](const Segment& side) { result.push_back(side); });
    return result;
}

}  // namespace

SnapTargets::SnapTargets(DrawingObjects objects) : objects(std::move(objects)) {}

std::optional<std::size_t> SnapTargets::find(const UUID& id) {
    if (!positions) positions = positionsByID(objects);
    return positions->find(id);
}

const BoxTree& SnapTargets::frames() {
    if (!frameTree) {
        std::vector<Rect> boxes;
        for (std::size_t i = 0; i < objects.size(); ++i) boxes.push_back(objects[i].bounds());
        frameTree.emplace(std::move(boxes));
    }
    return *frameTree;
}

const BoxTree& SnapTargets::texts() {
    if (!textTree) {
        std::vector<Rect> boxes;
        // A null box keeps the place of an object that is not a text, so that positions in the
        // tree stay positions in the list.
        for (std::size_t i = 0; i < objects.size(); ++i)
            boxes.push_back(isText(i) ? glyphs(i).bounds() : Rect::null());
        textTree.emplace(std::move(boxes));
    }
    return *textTree;
}

// The entry is inserted empty and stays so for a text that is fully transparent, which then has
// null bounds and no metrics. References into the map survive later insertions, so a caller may
// hold the result while other entries are added.
const GlyphSnapGeometry& SnapTargets::glyphs(std::size_t i) {
    const auto [entry, isNew] = glyphsOfTexts.try_emplace(i);
    const auto& appearance = objects[i].appearance;
    if (isNew && appearance.opacity > 0 && appearance.fill.maximumAlpha() > 0)
        entry->second =
            objects[i].geometry.as<NativeText>()->glyphSnapGeometry(objects[i].transform.affine());
    return entry->second;
}

const SnapTargets::Points& SnapTargets::points(std::size_t i) {
    const auto [entry, isNew] = pointsOfObjects.try_emplace(i);
    if (isNew) {
        entry->second.list = objects[i].snapPoints();
        std::vector<Rect> boxes;
        for (const Point& point : entry->second.list) boxes.push_back(Rect{point.x, point.y, 0, 0});
        entry->second.tree = BoxTree(std::move(boxes));
    }
    return entry->second;
}

const SnapTargets::Edges& SnapTargets::edges(std::size_t i) {
    const auto [entry, isNew] = edgesOfObjects.try_emplace(i);
    Edges& edges = entry->second;
    if (!isNew) return edges;
    if (isText(i)) {
        if (!glyphs(i).contourBounds.isNull())
            edges.segments = sides(
                objects[i].geometry.as<NativeText>()->glyphContour(objects[i].transform.affine()));
        // Taken before the metric lines are appended, since metric() subtracts it: with 40 outline
        // segments, edge 41 is metrics[1].
        edges.outlineCount = edges.segments.size();
        for (const SnapSegment& metric : glyphs(i).metrics)
            edges.segments.push_back(Segment::line(metric.a, metric.b));
    } else {
        // Of a line it's the one that was drawn, not the outline of its body.
        const DrawingObject& object = objects[i];
        if (const auto* line = object.geometry.as<LineGeometry>())
            edges.segments = {Segment::line(object.transform.applying(line->start.position),
                                            object.transform.applying(line->end.position))};
        else
            edges.segments = sides(object.path());
        edges.outlineCount = edges.segments.size();
    }
    std::vector<Rect> boxes;
    // A curve stays within the box of its control points, so a search by box can't miss it.
    for (const Segment& segment : edges.segments) boxes.push_back(segment.controlPointBox());
    edges.tree = BoxTree(std::move(boxes));
    return edges;
}

const SnapSegment* SnapTargets::metric(std::size_t i, std::size_t edge) {
    const std::size_t outlineCount = edges(i).outlineCount;
    return edge < outlineCount ? nullptr : &glyphs(i).metrics[edge - outlineCount];
}

void SnapTargets::addAlignmentTargets(std::size_t i, std::vector<AlignmentPoint>& targets) {
    std::uint32_t number = 0;
    const auto add = [&](SnapKind kind, Point point) {
        auto& target = targets.emplace_back();
        target.point = point;
        target.object = i;
        target.number = number++;
        target.kind = kind;
    };
    const bool text = isText(i);
    const Rect box = text ? glyphs(i).contourBounds : objects[i].selectionBounds();
    if (!box.isNull()) {
        add(text ? SnapKind::glyph : SnapKind::point, {box.midX(), box.midY()});
        const SnapKind kind = text ? SnapKind::glyph : SnapKind::edge;
        add(kind, {box.minX(), box.midY()});
        add(kind, {box.maxX(), box.midY()});
        add(kind, {box.midX(), box.minY()});
        add(kind, {box.midX(), box.maxY()});
    }
    // The points start at 5 even when the box is null and adds nothing, so that a number keeps its
    // meaning. For a text, key() and feature() take each number from here on as the end of a
    // metric, which relies on snapPoints() being empty for texts.
    number = boxTargetCount;
    for (const Point& point : objects[i].snapPoints()) add(SnapKind::point, point);
    if (text)
        for (const SnapSegment& metric : glyphs(i).metrics)
            for (const Point& end : {metric.a, metric.b}) add(SnapKind::glyph, end);
}

std::string SnapTargets::key(const AlignmentPoint& target) {
    if (target.number == 0) return "center";
    if (target.number < boxTargetCount) return "extent:" + std::to_string(target.number - 1);
    // Two ends share a metric: for a text, number 8 leaves 3, which is end b of metrics[1]. For
    // another object it is "point:3".
    const std::uint32_t rest = target.number - boxTargetCount;
    if (!isText(target.object)) return "point:" + std::to_string(rest);
    return glyphs(target.object).metrics[rest / 2].key + (rest % 2 == 0 ? ":a" : ":b");
}

std::optional<GlyphFeature> SnapTargets::feature(const AlignmentPoint& target) {
    if (target.number == 0 || !isText(target.object)) return std::nullopt;
    if (target.number < boxTargetCount) return GlyphFeature::contour;
    return glyphs(target.object).metrics[(target.number - boxTargetCount) / 2].feature;
}

const AlignmentIndex& SnapTargets::alignment() {
    if (!alignmentIndex) {
        std::vector<AlignmentPoint> targets;
        targets.reserve(objects.size() * 16);  // untouched memory costs nothing
        for (std::size_t i = 0; i < objects.size(); ++i) addAlignmentTargets(i, targets);
        alignmentIndex.emplace(std::move(targets));
    }
    return *alignmentIndex;
}

}  // namespace zerafin
