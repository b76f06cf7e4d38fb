/*
 * Answers questions about a shape whichever of the ten kinds it is: outline, box, snap points,
 * validity, resizing, moving, new vertex ids and its stored form. The kinds fall into two groups
 * that don't overlap: those with a stored box, reached through storedBounds(), and those with
 * vertices that carry ids, reached through editVertices(). Methods that change something work on a
 * copy and return it. Encoding and decoding choose the kind by its position in the variant, which
 * ties the table of names to the order of the alternatives.
 */
#include "core/model/DrawingGeometry.h"

#include <algorithm>
#include <array>
#include <type_traits>
#include <unordered_map>

#include "core/geometry/Coordinates.h"
#include "platform/json/CaseCoding.h"

namespace zerafin {

namespace {

// These stand in the order of the variant's alternatives: encode() looks a name up by index(), and
// decode() turns a name's position back into a kind. The assertion below compares only the counts,
// so two swapped names would still compile and files would be read as the wrong kind.
constexpr std::string_view caseNames[] = {
    "image",   "pdf",  "text",  "rectangle", "roundedRectangle",
    "ellipse", "line", "curve", "compound",  "polygon"};
static_assert(std::size(caseNames) == std::variant_size_v<DrawingGeometry::variant>);

// The kinds that are nothing but a box and what it holds.
template <class Kind>
concept Boxed = requires(Kind kind) {
    // Only a data member can be assigned to, so kinds whose bounds() is a function, like lines and
    // compound paths, don't match.
    kind.bounds = Rect{};
};

// Null for lines, curves, compound paths and polygons. The pointer leads into the geometry itself,
// so writing through it changes that geometry, and it dangles once another kind is put in.
template <class Geometry>
auto* storedBounds(Geometry& geometry) {
    using Box = std::conditional_t<std::is_const_v<Geometry>, const Rect, Rect>;
    return std::visit(
        [](auto& kind) -> Box* {
            if constexpr (Boxed<std::decay_t<decltype(kind)>>)
                return &kind.bounds;
            else
                return nullptr;
        },
        geometry);
}

constexpr std::array<UUID, 8> unnamed{};

// What shapes become when their points are edited. They are drawn like this before, too, so that
// dashes begin at the same place.
ClosedCurve closedCurve(const RoundedRectangleGeometry& rectangle) {
    return rectangle.closedCurve(unnamed);
}

ClosedCurve closedCurve(const EllipseGeometry& ellipse) {
    return ClosedCurve::ellipse(ellipse.bounds, unnamed);
}

// Starting from the null box keeps the origin out of the result. Without vertices the box stays
// null and becomes a zero one.
Rect boundsOf(std::span<const PathVertex> vertices) {
    Rect box = Rect::null();
    for (const auto& vertex : vertices) box = box.united(vertex.position);
    return box.isNull() ? Rect{} : box;
}

Path polygon(std::span<const PathVertex> vertices) {
    PathBuilder path;
    for (const auto& vertex : vertices)
        path.isEmpty() ? path.move(vertex.position) : path.line(vertex.position);
    path.close();
    return path.build();
}

// Files keep a size as it is, and their reader takes no negative one.
bool boxIsValid(const Rect& box) {
    return rectIsValid(box, false) && box.width >= 1 && box.height >= 1;
}

// Calls edit(PathVertex&) for every vertex that has an id of its own.
template <class Edit>
void editVertices(DrawingGeometry& geometry, Edit edit) {
    // Goes through the same kinds as visitVertices() in the header, and the two have to stay in
    // step: withFreshVertexIDs() collects ids with one and replaces them with the other. Boxed
    // kinds match no branch and are left alone.
    if (auto* line = geometry.as<LineGeometry>()) {
        edit(line->start), edit(line->end);
    } else if (auto* curve = geometry.as<ClosedCurve>()) {
        for (auto& node : curve->nodes.edit()) edit(node.anchor);
    } else if (auto* compound = geometry.as<CompoundPath>()) {
        compound->editVertices(edit);
    } else if (auto* polygon = geometry.as<PolygonGeometry>()) {
        for (auto& vertex : polygon->vertices.edit()) edit(vertex);
    }
}

}  // namespace

bool RectangleGeometry::isValid() const {
    return boxIsValid(bounds);
}

bool EllipseGeometry::isValid() const {
    return boxIsValid(bounds);
}

bool PolygonGeometry::isValid() const {
    if (vertices.size() < 3 || vertices.size() > CurveNode::maximumPerContour) return false;
    std::vector<UUID> ids;
    // Positions have to be within the limit, and no two vertices may share an id, since ids are
    // what replacingVertexIDs() goes by.
    for (const auto& vertex : vertices) {
        if (!isWithinLimit(vertex.position)) return false;
        ids.push_back(vertex.id);
    }
    return areDistinct(std::move(ids));
}

bool DrawingGeometry::isValid() const {
    return std::visit([](const auto& kind) { return kind.isValid(); }, *this);
}

Path DrawingGeometry::path() const {
    if (const auto* text = as<NativeText>()) return text->path();
    if (const auto* rounded = as<RoundedRectangleGeometry>()) return closedCurve(*rounded).path();
    if (const auto* ellipse = as<EllipseGeometry>()) return closedCurve(*ellipse).path();
    if (const auto* line = as<LineGeometry>()) return line->path();
    if (const auto* curve = as<ClosedCurve>()) return curve->path();
    if (const auto* compound = as<CompoundPath>()) return compound->cachedPaths().painted;
    if (const auto* corners = as<PolygonGeometry>()) return polygon(corners->vertices);
    // Only images, PDF pages and plain rectangles get here, and all of them have a stored box, so
    // the pointer isn't null. A new kind without a box needs a branch above.
    return Path::rectangle(*storedBounds(*this));
}

Path DrawingGeometry::fillPath() const {
    if (const auto* compound = as<CompoundPath>()) return compound->cachedPaths().fill;
    return path();
}

Rect DrawingGeometry::bounds() const {
    if (const Rect* stored = storedBounds(*this)) return *stored;
    if (const auto* line = as<LineGeometry>()) return line->bounds();
    if (const auto* compound = as<CompoundPath>()) return compound->integralBounds();
    if (const auto* curve = as<ClosedCurve>()) {
        const Rect box = curve->path().boundingBox();
        // Rounded outwards: a curve that spans 0.5 to 9.5 gets a box from 0 to 10.
        return box.isNull() ? Rect{} : outwardIntegralRect(box);
    }
    return boundsOf(as<PolygonGeometry>()->vertices);
}

std::vector<PathVertex> DrawingGeometry::vertices() const {
    std::vector<PathVertex> all;
    visitVertices([&](const PathVertex& vertex) { all.push_back(vertex); });
    return all;
}

std::vector<Point> DrawingGeometry::snapPoints() const {
    if (is<NativeText>()) return {};
    const auto* rounded = as<RoundedRectangleGeometry>();
    // Rounded rectangles have a box too but skip this branch, because they snap at the points of
    // their outline instead of at the corners that are cut off. Taking the smallest and largest
    // coordinates gives a flipped box the same points in the same order as an upright one.
    if (const Rect* box = storedBounds(*this); box && !rounded) {
        const double left = box->minX(), right = box->maxX(), top = box->minY(),
                     bottom = box->maxY();
        if (is<EllipseGeometry>())
            return {{box->midX(), top},
                    {right, box->midY()},
                    {box->midX(), bottom},
                    {left, box->midY()}};
        return {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
    }
    std::vector<Point> points;
    for (const auto& vertex : rounded ? closedCurve(*rounded).vertices() : vertices())
        points.push_back(vertex.position);
    return points;
}

bool DrawingGeometry::hasFractionalCoordinates() const {
    if (isFreeform()) return false;
    // Lines are tested by their ends, because their box is already whole: one from (0.5, 10) to
    // (10, 10) of width 2 has the box {0, 9, 10, 2}. A position beyond the limit counts as
    // fractional as well.
    if (!is<LineGeometry>() && !is<PolygonGeometry>()) return !rectIsValid(bounds(), true);
    const auto all = vertices();
    return std::any_of(all.begin(), all.end(), [](const PathVertex& vertex) {
        return !isWhole(vertex.position) || !isWithinLimit(vertex.position);
    });
}

std::optional<double> DrawingGeometry::cornerRadius() const {
    // A plain rectangle has radius 0, not none, so a value here also tells callers that the
    // geometry is one of the two rectangles.
    if (is<RectangleGeometry>()) return 0;
    if (const auto* rounded = as<RoundedRectangleGeometry>()) return rounded->radius;
    return std::nullopt;
}

std::optional<double> DrawingGeometry::maximumCornerRadius() const {
    if (!cornerRadius()) return std::nullopt;
    return RoundedRectangleGeometry::maximumRadius(bounds());
}

DrawingGeometry DrawingGeometry::withCornerRadius(double radius) const {
    const auto maximum = maximumCornerRadius();
    if (!maximum) return *this;
    // In a 40 by 25 box, whose largest radius is 12, 2.5 becomes 3, 99 becomes 12 and -5 becomes
    // 0. NaN passes through both comparisons and fails the test below, which yields a plain
    // rectangle. The kind therefore follows the radius: below 1 it is never a rounded rectangle.
    const double whole = std::min(std::max(std::round(radius), 0.0), *maximum);
    if (whole >= 1) return RoundedRectangleGeometry{bounds(), whole};
    return RectangleGeometry{bounds()};
}

DrawingGeometry DrawingGeometry::fitted(bool wholePixels, const Rect& from, const Rect& to) const {
    if (const auto* curve = as<ClosedCurve>()) return curve->fitted(from, to);
    if (const auto* compound = as<CompoundPath>()) return compound->fitted(from, to);

    DrawingGeometry result = *this;
    const auto mapVertices = [&](const Rect& before, const Rect& after) {
        editVertices(result, [&](PathVertex& vertex) {
            vertex.position = remapPoint(vertex.position, before, after);
            if (wholePixels) vertex.position = rounded(vertex.position);
        });
        return result;
    };
    // The box of a line includes its width, so its ends are mapped by the frames themselves and
    // not by that box.
    if (is<LineGeometry>()) return mapVertices(from, to);

    // The box is mapped first and a polygon's vertices then follow from the old box to the new
    // one, so its outermost vertices land on the edges of the target.
    const Rect box = bounds(), target = remapRect(wholePixels, box, from, to);
    if (is<PolygonGeometry>()) return mapVertices(box, target);
    *storedBounds(result) = target;
    // The radius isn't scaled, only limited again: 9 becomes 3 in a 21 by 7 box, and in a box 1
    // wide the result is a plain rectangle.
    return is<RoundedRectangleGeometry>() ? result.withCornerRadius(*cornerRadius()) : result;
}

DrawingGeometry DrawingGeometry::translated(double dx, double dy) const {
    DrawingGeometry result = *this;
    // No kind has both a stored box and editable vertices, so nothing is moved twice.
    if (Rect* box = storedBounds(result)) *box = box->translated(dx, dy);
    editVertices(result, [&](PathVertex& vertex) {
        vertex.position = vertex.position + Point{dx, dy};
    });
    return result;
}

DrawingGeometry DrawingGeometry::withFreshVertexIDs() const {
    std::unordered_map<UUID, UUID> fresh;
    // An id that occurs twice gets one replacement, so equal ids stay equal. Boxed kinds have none
    // and come back unchanged.
    for (const auto& vertex : vertices()) fresh.emplace(vertex.id, UUID::random());
    return fresh.empty() ? *this : replacingVertexIDs(fresh);
}

DrawingGeometry DrawingGeometry::replacingVertexIDs(
    const std::unordered_map<UUID, UUID>& ids) const {
    const auto replace = [&](UUID& id) {
        if (const auto found = ids.find(id); found != ids.end()) id = found->second;
    };
    DrawingGeometry result = *this;
    // Ids that aren't in the map are kept. Welds refer to vertices by id, so they go through the
    // same replacement; otherwise they would point to vertices that no longer exist.
    editVertices(result, [&](PathVertex& vertex) { replace(vertex.id); });
    if (auto* compound = result.as<CompoundPath>(); compound && !compound->welds.empty())
        for (auto& weld : compound->welds.edit()) std::for_each(weld.begin(), weld.end(), replace);
    return result;
}

void encode(json::Writer& out, const DrawingGeometry& geometry) {
    std::visit(
        [&](const auto& kind) {
            const auto name = caseNames[geometry.index()];
            using Kind = std::decay_t<decltype(kind)>;
            // A kind that is a record is written whole, another boxed one as its bare box and a
            // polygon as its list of vertices. decodeKind() has to make the same choices in the
            // same order.
            if constexpr (json::Record<Kind>)
                json::encodeCase(out, name, kind);
            else if constexpr (Boxed<Kind>)
                json::encodeCase(out, name, kind.bounds);
            else
                json::encodeCase(out, name, kind.vertices);
        },
        geometry);
}

namespace {

template <std::size_t index>
void decodeKind(const json::Value& payloads, DrawingGeometry& geometry) {
    // Replaces what the geometry held before anything is read, so if reading throws, it is left
    // with the new kind, incomplete.
    auto& kind = geometry.emplace<index>();
    using Kind = std::decay_t<decltype(kind)>;
    if constexpr (json::Record<Kind>)
        json::decodeMember(payloads, "_0", kind);
    else if constexpr (Boxed<Kind>)
        json::decodeMember(payloads, "_0", kind.bounds);
    else
        json::decodeMember(payloads, "_0", kind.vertices);
}

}  // namespace

void decode(const json::Value& in, DrawingGeometry& geometry) {
    // One function per alternative, so that a position known only at run time can select a type
    // fixed at compile time.
    constexpr auto decoders = []<std::size_t... index>(std::index_sequence<index...>) {
        return std::array{&decodeKind<index>...};
    }
    (std::make_index_sequence<std::size(caseNames)>());

    const auto found = json::decodeCase(in, caseNames);
    // Puts the name of the kind in front of an error from inside it, as in "At line: The member
    // "_0" is missing."
    json::decodeWithin([&] { return caseNames[found.first]; },
                       [&] { decoders[found.first](found.second, geometry); });
}

}  // namespace zerafin
