/*
 * Splits an outline in two along the selected vertices. Separation walks the closed contours, then
 * the open ones, then the lines, and sorts what it finds into a remaining and a separated path.
 * Closed contours without a cut are set aside until all cuts are known, as a cut shape may take
 * them along as holes. Welds come last, because they depend on which vertices ended up on which
 * side. separatedObjects wraps this for a whole object, adapting gradients and strokes to the two
 * parts. A failure at any step gives up the whole separation, so no half-done result gets out.
 */
#include "core/session/points/PathSeparation.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/session/points/CurveNodeEditing.h"
#include "core/session/points/EditableOutline.h"
#include "core/session/points/NodeRuns.h"

namespace zerafin {

namespace {

// Checked before the shapes are built, since separateShapes compares each piece with those before
// it: 256 pieces already make up to 32640 pairs.
constexpr std::size_t maximumPieces = 256;  // out of one contour

using Nodes = std::vector<CurveNode>;

// The closing segment runs from the last node to the first. It is straight only when the handles
// facing outwards there are zero, which endAt takes care of.
Path shapePath(const Nodes& nodes) {
    return ClosedCurve{nodes}.path();
}

// Flat outlines, such as two nodes joined by a straight line, have nothing left once normalized.
bool hasArea(const Path& path) {
    return !path.normalized(FillRule::evenOdd).isEmpty();
}

bool overlap(const Path& a, const Path& b) {
    // The boxes rule out distant pairs before the costlier test of the outlines.
    return a.boundingBox().intersects(b.boundingBox()) && a.intersects(b, FillRule::evenOdd);
}

// A shape between two nodes takes a third one, which every contour needs.
ClosedCurve shapeOf(Nodes nodes) {
    if (nodes.size() == 2) insertNode(nodes, 0, 0.5);
    return {std::move(nodes)};
}

void endAt(CurveNode& node, Point& outwardHandle, bool asCorner) {
    // Smoothness has to be read before the handle goes: it can follow from two opposite handles,
    // and with one of them zero only the flag still tells. The handle is a reference into the same
    // node.
    node.smooth = !asCorner && node.isSmooth();
    outwardHandle = {};
}

// Made for a single call of result(), which moves the collected paths out. It holds the source by
// reference, so the source has to outlive it.
class Separation {
  public:
    Separation(const CompoundPath& source, const IDSet& selected, PathSeparationMode mode)
        : source(source),
          selection(CompoundPath::includingWeldPartners(selected, source.welds)),
          makesShapes(mode == PathSeparationMode::shape) {
        // Each welded vertex is mapped to the first one of its weld, so two vertices are in the
        // same place when they map to the same id. Those without a weld are not in the map and
        // stand for themselves.
        for (const auto& weld : source.welds)
            for (const auto& id : weld) placeOf.emplace(id, weld.front());
    }

    std::optional<SeparatedPaths> result() {
        for (std::size_t i = 0; i < source.contours.size(); ++i)
            if (!separateClosed(i)) return std::nullopt;
        for (const auto& contour : source.openContours)
            if (!separateOpen(contour.nodes)) return std::nullopt;
        for (const auto& line : source.lines) {
            // A line can't be cut, so with one end selected it stays where it is. A whole one has
            // no area, so it can't become a shape.
            const bool isWhole = isSelected(line.start) && isSelected(line.end);
            if (isWhole && makesShapes) return std::nullopt;
            (isWhole ? separated : remaining).lines.push_back(line);
        }
        // The holes have to be placed before the test for empty parts, as untouched contours are
        // only handed out there. When just a hole is selected, the outer contour reaches the
        // remaining path in this call.
        if (!separateHoles() || separated.vertices().empty() || remaining.vertices().empty())
            return std::nullopt;
        // The cut ends of the remaining path have new ids, so its welds are renamed first. The
        // separated path kept the old ones and needs no renaming.
        remaining.welds = weldsOf(remaining, cutEnds);
        separated.welds = weldsOf(separated, {});
        return SeparatedPaths{std::move(remaining), std::move(separated)};
    }

  private:
    struct Pieces {
        std::vector<Nodes> extracted, remaining;
    };
    // A shape that was cut out of a closed contour.
    struct CutShape {
        std::size_t contour;
        Path path;
    };

    bool isSelected(const PathVertex& vertex) const { return selection.contains(vertex.id); }
    bool isSelected(const Nodes& nodes) const {
        return std::ranges::all_of(nodes,
                                   [&](const auto& node) { return isSelected(node.anchor); });
    }

    // ---- Cutting

    // Nothing when no segment lies between selected nodes.
    std::optional<Pieces> cut(Nodes nodes, bool closed) {
        const auto test = [&](const CurveNode& node) { return isSelected(node.anchor); };
        // Starts a closed contour at an unselected node, so that no run goes past the end of the
        // list. With 4, 1 and 2 selected, the nodes 1 2 3 4 become 3 4 1 2, with a single run. The
        // caller has already dealt with contours that are selected whole, so such a node exists.
        if (closed) std::ranges::rotate(nodes, std::ranges::find_if_not(nodes, test));
        auto runs = nodeRuns(nodes, test);
        // A lone selected node, or several welded in one place, has no segment to cut out. It
        // stays in the remaining part with its id.
        std::erase_if(runs, [&](const NodeRun& run) { return isPoint(nodes, run); });
        if (runs.empty()) return std::nullopt;

        // Both ends are included, so neighbouring pieces share the node at the cut.
        const auto part = [&](std::size_t first, std::size_t last) {
            return Nodes(nodes.begin() + first, nodes.begin() + last + 1);
        };
        const std::size_t last = nodes.size() - 1;
        Pieces pieces;
        for (const auto& run : runs) {
            Nodes piece = part(run.first, run.last);
            // Only ends made by a cut lose their outward handle. The first and last node of an
            // open curve keep theirs.
            if (closed || run.first > 0) endAt(piece.front(), piece.front().incoming, makesShapes);
            if (closed || run.last < last) endAt(piece.back(), piece.back().outgoing, makesShapes);
            pieces.extracted.push_back(std::move(piece));
        }
        // Straight lines close both sides of a cut contour in shape mode, which makes corners of
        // the cut ends. What remains of an open curve stays a curve, so its ends may stay smooth.
        const bool asCorner = makesShapes && closed;
        const auto keep = [&](Nodes piece, bool beginsAtCut, bool endsAtCut) {
            if (beginsAtCut) endAtCut(piece.front(), piece.front().incoming, asCorner);
            if (endsAtCut) endAtCut(piece.back(), piece.back().outgoing, asCorner);
            pieces.remaining.push_back(std::move(piece));
        };
        if (!closed && runs.front().first > 0) keep(part(0, runs.front().first), false, true);
        // What lies between two runs goes from the last node of one to the first node of the next.
        for (std::size_t i = 1; i < runs.size(); ++i)
            keep(part(runs[i - 1].last, runs[i].first), true, true);
        if (closed) {
            // The piece around the start of the list joins the end of the last run to the
            // beginning of the first. With 1 and 2 of a square selected, the order is 3 4 1 2:
            // this takes 2, then 3 4 1, and gives 2 3 4 1.
            Nodes around = part(runs.back().last, last);
            around.insert(around.end(), nodes.begin(), nodes.begin() + runs.front().first + 1);
            keep(std::move(around), true, true);
        } else if (runs.back().last < last) {
            keep(part(runs.back().last, last), true, false);
        }
        return pieces;
    }

    bool isPoint(const Nodes& nodes, const NodeRun& run) const {
        const auto place = [&](const CurveNode& node) {
            const auto found = placeOf.find(node.anchor.id);
            return found == placeOf.end() ? node.anchor.id : found->second;
        };
        return std::all_of(
            nodes.begin() + run.first, nodes.begin() + run.last + 1,
            [&](const auto& node) { return place(node) == place(nodes[run.first]); });
    }

    void endAtCut(CurveNode& node, Point& outwardHandle, bool asCorner) {
        endAt(node, outwardHandle, asCorner);
        // The right side is evaluated first, so the twin is entered under the old id before the
        // node takes the new one. A run that is cut has two different ends, so no vertex gets a
        // second twin.
        node.anchor.id = cutEnds[node.anchor.id] = UUID::random();
    }

    // ---- Contours. These return false when the whole separation is impossible.

    bool separateClosed(std::size_t index) {
        const Nodes& nodes = source.contours[index].nodes.vector();
        if (isSelected(nodes)) {
            separated.contours.push_back(source.contours[index]);
            return true;
        }
        auto pieces = cut(nodes, true);
        if (!pieces) {
            // Where it belongs is not known yet: a shape cut out of a later contour may still
            // enclose it. separateHoles decides.
            untouched.push_back(index);
            return true;
        }
        if (pieces->extracted.size() > maximumPieces) return false;
        if (makesShapes) return separateShapes(index, std::move(*pieces));
        for (auto& piece : pieces->extracted) separated.openContours.push_back({std::move(piece)});
        for (auto& piece : pieces->remaining) remaining.openContours.push_back({std::move(piece)});
        return true;
    }

    bool separateShapes(std::size_t index, Pieces pieces) {
        Nodes remainder;
        for (const auto& piece : pieces.remaining)
            remainder.insert(remainder.end(), piece.begin(), piece.end());
        const Path remainderPath = shapePath(remainder);
        if (!hasArea(remainderPath)) return false;

        // Only shapes of this contour are compared here. Those of other contours are left to
        // separateHoles.
        const std::size_t firstShape = cutShapes.size();
        PathBuilder all;
        for (auto& piece : pieces.extracted) {
            const Path path = shapePath(piece);
            if (!hasArea(path) ||
                std::any_of(cutShapes.begin() + firstShape, cutShapes.end(),
                            [&](const CutShape& other) { return overlap(path, other.path); }))
                return false;
            cutShapes.push_back({index, path});
            all.append(path);
            separated.contours.push_back(shapeOf(std::move(piece)));
        }
        // Where the outline bends inwards, the closing line can run outside it. The dent between
        // them would then belong to both the cut shape and the remainder.
        if (overlap(all.build(), remainderPath)) return false;
        remaining.contours.push_back(shapeOf(std::move(remainder)));
        return true;
    }

    bool separateOpen(const SharedList<CurveNode>& nodes) {
        // A curve that is selected whole skips the cutting and goes on as a single piece.
        std::vector<Nodes> extracted{nodes.vector()};
        if (!isSelected(nodes.vector())) {
            auto pieces = cut(nodes.vector(), false);
            if (!pieces) {
                remaining.openContours.push_back({nodes});
                return true;
            }
            for (auto& piece : pieces->remaining)
                remaining.openContours.push_back({std::move(piece)});
            extracted = std::move(pieces->extracted);
        }
        for (auto& piece : extracted) {
            if (!makesShapes) {
                separated.openContours.push_back({std::move(piece)});
                continue;
            }
            // Cut ends are corners by now, but the original ends of the curve may still have
            // outward handles, which would bend the closing line.
            endAt(piece.front(), piece.front().incoming, true);
            endAt(piece.back(), piece.back().outgoing, true);
            if (!hasArea(shapePath(piece))) return false;
            separated.contours.push_back(shapeOf(std::move(piece)));
        }
        return true;
    }

    // Holes go with the shape that they lie in.
    bool separateHoles() {
        std::unordered_set<std::size_t> split, moved;
        for (const auto& shape : cutShapes) split.insert(shape.contour);
        // Without cut shapes, as in curve mode, the loop is skipped and all untouched contours
        // remain.
        for (std::size_t i = 0; i < source.contours.size() && !cutShapes.empty(); ++i) {
            const Path path = source.contours[i].path();
            for (const auto& shape : cutShapes) {
                if (shape.contour == i || !overlap(shape.path, path)) continue;
                // A contour that meets a cut shape must lie in it entirely and be uncut itself. If
                // some of it sticks out, the cut runs through a hole, and neither part could take
                // it whole.
                if (split.contains(i) || hasArea(path.subtracting(shape.path, FillRule::evenOdd)))
                    return false;
                moved.insert(i);
            }
        }
        for (const auto i : untouched)
            (moved.contains(i) ? separated : remaining).contours.push_back(source.contours[i]);
        return true;
    }

    // ---- Welds

    SharedList<CompoundPath::Weld> weldsOf(const CompoundPath& part,
                                           const std::unordered_map<UUID, UUID>& renamed) const {
        if (source.welds.empty()) return {};
        const IDSet ids = IDSet::of(part.vertices());
        std::vector<CompoundPath::Weld> welds;
        // Each weld is copied, as it is renamed and thinned out for this part. If 2 and 21 are
        // welded and only the curve at 2 is cut, the remaining weld joins the twin of 2 to 21. A
        // single vertex left over is no weld and is dropped.
        for (auto weld : source.welds) {
            for (auto& id : weld)
                if (const auto found = renamed.find(id); found != renamed.end()) id = found->second;
            std::erase_if(weld, [&](const UUID& id) { return !ids.contains(id); });
            if (weld.size() > 1) welds.push_back(std::move(weld));
        }
        return welds;
    }

    const CompoundPath& source;
    const IDSet selection;
    const bool makesShapes;
    std::unordered_map<UUID, UUID> placeOf;  // the vertex that stands for a weld

    CompoundPath remaining, separated;
    std::unordered_map<UUID, UUID> cutEnds;  // selected vertices and their remaining twins
    std::vector<std::size_t> untouched;      // closed contours, by position
    std::vector<CutShape> cutShapes;
};

// Only a stroke shows a curve: one that was cut out of a shape without a stroke would vanish.
void showCurves(DrawingObject& object) {
    ObjectAppearance& appearance = object.appearance;
    // One closed contour is enough for the fill to show something, so the stroke is left alone
    // then. The geometry has to be a compound path already, as the pointer is used unchecked.
    if (appearance.stroke.isNone() && object.geometry.as<CompoundPath>()->contours.empty())
        appearance.stroke = appearance.fill;
}

}  // namespace

std::optional<SeparatedPaths> separating(const CompoundPath& source, const IDSet& selectedVertexIDs,
                                         PathSeparationMode mode) {
    if (selectedVertexIDs.empty()) return std::nullopt;
    return Separation(source, selectedVertexIDs, mode).result();
}

std::optional<SeparatedObjects> separatedObjects(const DrawingObject& object,
                                                 const PointEditingState& state,
                                                 PathSeparationMode mode) {
    const auto path = editableCurveNodes(object, state);
    auto parts = path ? separating(*path, state.selectedVertexIDs, mode) : std::nullopt;
    if (!parts) return std::nullopt;

    const Rect box = object.geometry.bounds();
    // Gradients are relative to the bounds, so each part needs its own mapping from the old box to
    // keep them in place. This has to happen before the paths are moved out of parts below.
    auto appearance = object.appearance.mappingGradients(box, parts->remaining.integralBounds());
    auto cutAppearance = object.appearance.mappingGradients(box, parts->separated.integralBounds());
    if (!appearance || !cutAppearance) return std::nullopt;

    // The remaining object keeps the identity of the original; only the cut one gets a new id. It
    // shares the transform, so it appears exactly where it was cut out.
    SeparatedObjects result{.remaining = object,
                            .separated = {.id = UUID::random(),
                                          .geometry = std::move(parts->separated),
                                          .transform = object.transform,
                                          .frameBasis = object.frameBasis,
                                          .appearance = std::move(*cutAppearance),
                                          .artboardID = object.artboardID,
                                          .layerID = object.layerID}};
    result.remaining.geometry = std::move(parts->remaining);
    result.remaining.appearance = std::move(*appearance);
    // Comes after geometry and appearance are set, since it reads both, and before the objects are
    // checked for validity.
    for (DrawingObject* part : {&result.remaining, &result.separated}) showCurves(*part);
    if (!result.remaining.isValid() || !result.separated.isValid()) return std::nullopt;
    return result;
}

}  // namespace zerafin
