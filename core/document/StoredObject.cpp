/*
 * Turns drawing objects into their stored records and back. StoredObject hands geometry and
 * appearance to their own conversions and copies the rest, leaving out values that say nothing,
 * such as an identity transform, for which reading puts a default. Geometry is one flat record for
 * all kinds: storing visits the variant and fills the members of its kind, and restoring checks
 * that the members fit the kind before it reads any of them. The checks throw
 * NativeDocumentError::invalidContent, so a record that breaks them yields no object at all.
 */
#include "core/document/StoredObject.h"

#include "core/base/NativeDocumentError.h"

namespace zerafin {

namespace {

void require(bool condition) {
    if (!condition) throw NativeDocumentError(NativeDocumentError::invalidContent);
}

// Callers name Out, which can't be deduced; the other two are. Any list with size() and iteration
// will do, so vectors and shared lists both pass. Order and count are kept.
template <class Out, class List, class Convert>
std::vector<Out> mapped(const List& list, Convert convert) {
    std::vector<Out> result;
    result.reserve(list.size());
    for (const auto& element : list) result.push_back(convert(element));
    return result;
}

// Nothing instead of an empty list.
template <class T>
std::optional<std::vector<T>> unlessEmpty(std::vector<T> list) {
    if (list.empty()) return std::nullopt;
    return list;
}

StoredVertex store(const PathVertex& v) {
    return {v.id, v.position.x, v.position.y};
}
PathVertex restore(const StoredVertex& v) {
    return {v.id, {v.x, v.y}};
}

StoredContour store(const SharedList<CurveNode>& nodes) {
    return mapped<StoredCurveNode>(nodes, [](const CurveNode& n) {
        // Filled by position, so the values must follow the order of StoredCurveNode's members.
        // Swapped coordinates would still compile.
        return StoredCurveNode{n.anchor.id,  n.anchor.position.x, n.anchor.position.y, n.incoming.x,
                               n.incoming.y, n.outgoing.x,        n.outgoing.y,        n.smooth};
    });
}
SharedList<CurveNode> restore(const StoredContour& nodes) {
    return mapped<CurveNode>(nodes, [](const StoredCurveNode& n) {
        return CurveNode{{n.id, {n.x, n.y}}, {n.inX, n.inY}, {n.outX, n.outY}, n.smooth};
    });
}

// The start goes first; restore() tells the two ends apart by their order alone.
StoredLine store(const LineGeometry& line) {
    return {{store(line.start), store(line.end)}, line.thickness};
}
// Takes vertices and thickness apart from each other because a lone line keeps them in
// StoredGeometry itself, while the lines of a compound path come as StoredLine.
LineGeometry restore(const std::vector<StoredVertex>& vertices, double thickness) {
    // A file can list any number of vertices, so this has to come before the indexing below.
    require(vertices.size() == 2);
    return {restore(vertices[0]), restore(vertices[1]), thickness};
}

// One function for each kind fills in the members that belong to it.
struct StoringGeometry {
    // The caller's record, which has to outlive the visit. The operators can be const because they
    // change what this refers to, not the visitor.
    StoredGeometry& out;

    void operator()(const ReferenceImage& image) const { out.image = image; }
    void operator()(const PreservedPDF& pdf) const { out.pdf = pdf; }
    void operator()(const NativeText& text) const { out.text = text; }
    // Rectangle and ellipse fill the same single member; only the kind, set by
    // StoredGeometry::from, tells them apart.
    void operator()(const RectangleGeometry& shape) const {
        out.bounds = StoredRect::from(shape.bounds);
    }
    void operator()(const EllipseGeometry& shape) const {
        out.bounds = StoredRect::from(shape.bounds);
    }
    void operator()(const RoundedRectangleGeometry& shape) const {
        out.bounds = StoredRect::from(shape.bounds);
        out.cornerRadius = shape.radius;
    }
    void operator()(const LineGeometry& line) const {
        out.vertices = store(line).vertices;
        out.thickness = line.thickness;
    }
    void operator()(const ClosedCurve& curve) const { out.nodes = store(curve.nodes); }
    void operator()(const CompoundPath& path) const {
        const auto storeNodes = [](const auto& contour) { return store(contour.nodes); };
        // Stored even when empty, because geometry() demands contours of a compound path. The
        // three lists after it may be missing there, so they are left out when empty.
        out.contours = mapped<StoredContour>(path.contours, storeNodes);
        out.openContours = unlessEmpty(mapped<StoredContour>(path.openContours, storeNodes));
        out.lines = unlessEmpty(
            mapped<StoredLine>(path.lines, [](const auto& line) { return store(line); }));
        out.welds = unlessEmpty(path.welds.vector());
    }
    void operator()(const PolygonGeometry& polygon) const {
        out.vertices =
            mapped<StoredVertex>(polygon.vertices, [](const auto& v) { return store(v); });
    }
};

// Relies on geometry() having checked that contours is set; it is dereferenced here without a
// test.
CompoundPath restoreCompound(const StoredGeometry& stored) {
    CompoundPath path;
    path.contours = mapped<ClosedCurve>(*stored.contours,
                                        [](const auto& c) { return ClosedCurve{restore(c)}; });
    if (stored.openContours)
        path.openContours = mapped<OpenCurve>(*stored.openContours,
                                              [](const auto& c) { return OpenCurve{restore(c)}; });
    if (stored.lines)
        path.lines = mapped<LineGeometry>(*stored.lines, [](const StoredLine& stored) {
            // `stored` is the single line here and hides the function's parameter of the same
            // name.
            const LineGeometry line = restore(stored.vertices, stored.thickness);
            // One invalid line is enough to refuse the whole path.
            require(line.isValid());
            return line;
        });
    if (stored.welds) path.welds = *stored.welds;
    return path;
}

}  // namespace

StoredGeometry StoredGeometry::from(const DrawingGeometry& geometry) {
    StoredGeometry stored;
    // Works only while StoredKind lists its cases in the order of the variant's alternatives:
    // index 3 has to be the rectangle in both. A new kind needs the same place in each, and an
    // operator in StoringGeometry.
    stored.kind = static_cast<StoredKind>(geometry.index());
    // The cast hands std::visit the variant itself instead of the type built on it.
    std::visit(StoringGeometry{stored}, static_cast<const DrawingGeometry::variant&>(geometry));
    return stored;
}

DrawingGeometry StoredGeometry::geometry() const {
    const bool isRounded = kind == StoredKind::roundedRectangle,
               isCompound = kind == StoredKind::compound;
    const bool isBox = kind == StoredKind::rectangle || kind == StoredKind::ellipse || isRounded;
    const bool isLine = kind == StoredKind::line;
    // Each equality works both ways: a member must be there if the kind needs it and must be
    // missing if not. A line with vertices but no thickness passes the first two checks and fails
    // the third; a line with bounds fails at once. The switch below dereferences on the strength
    // of these checks.
    require(bounds.has_value() == isBox);
    require(vertices.has_value() == (isLine || kind == StoredKind::polygon));
    require(thickness.has_value() == isLine);
    require(nodes.has_value() == (kind == StoredKind::curve));
    require(cornerRadius.has_value() == isRounded);
    require(text.has_value() == (kind == StoredKind::text));
    require(pdf.has_value() == (kind == StoredKind::pdf));
    require(image.has_value() == (kind == StoredKind::image));
    require(contours.has_value() == isCompound);
    // A compound path may lack any of these, so only their presence in another kind is an error.
    require(isCompound || !(openContours || lines || welds));

    switch (kind) {
        case StoredKind::image:
            return *image;
        case StoredKind::pdf:
            return *pdf;
        case StoredKind::text:
            return *text;
        case StoredKind::rectangle:
            return RectangleGeometry{bounds->rect()};
        case StoredKind::roundedRectangle:
            return RoundedRectangleGeometry{bounds->rect(), *cornerRadius};
        case StoredKind::ellipse:
            return EllipseGeometry{bounds->rect()};
        case StoredKind::line:
            return restore(*vertices, *thickness);
        case StoredKind::curve:
            return ClosedCurve{restore(*nodes)};
        case StoredKind::compound:
            return restoreCompound(*this);
        case StoredKind::polygon:
            return PolygonGeometry{
                mapped<PathVertex>(*vertices, [](const auto& v) { return restore(v); })};
    }
    // Each enumerator returns above, so kind must hold one of them. A new one needs its own case,
    // or it would end up here, where behavior is undefined.
    __builtin_unreachable();
}

StoredObject StoredObject::from(const DrawingObject& object) {
    StoredObject stored{.id = object.id,
                        .artboardID = object.artboardID,
                        .layerID = object.layerID,
                        .geometry = StoredGeometry::from(object.geometry),
                        .frameBasis = object.frameBasis,
                        .appearance = StoredAppearance::from(object.appearance),
                        .padding = object.padding,
                        .groupPath = unlessEmpty(object.groupPath.vector()),
                        .circularRepeat = object.circularRepeat,
                        .concentricOuterID = object.concentricOuterID};
    // The identity is left out, and object() puts ObjectTransform{} in its place.
    if (!object.transform.isIdentity()) stored.transform = object.transform;
    // Written only when true; a missing member reads as unlocked.
    if (object.isLocked) stored.isLocked = true;
    return stored;
}

DrawingObject StoredObject::object() const {
    // An empty path in a file is refused, not taken for no group; from() leaves the member out in
    // that case.
    require(!groupPath || !groupPath->empty());
    DrawingObject object{.id = id,
                         .circularRepeat = circularRepeat,
                         .geometry = geometry.geometry(),
                         .transform = transform.value_or(ObjectTransform{}),
                         .frameBasis = frameBasis,
                         .padding = padding,
                         .concentricOuterID = concentricOuterID,
                         .isLocked = isLocked.value_or(false),
                         .artboardID = artboardID,
                         .layerID = layerID};
    if (groupPath) object.groupPath = *groupPath;
    // Comes after the object is built because the default appearance depends on its restored
    // geometry. from() sets an appearance each time, so the default serves records that lack one.
    object.appearance =
        appearance ? ObjectAppearance::from(*appearance) : defaultAppearance(object.geometry);
    return object;
}

}  // namespace zerafin
