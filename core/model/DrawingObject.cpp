/*
 * Places a geometry in the document: it combines the shape with its transform, appearance,
 * optional padding and optional frame basis to get outlines, boxes, snap points and moved, resized
 * or duplicated copies. Selection boxes come from one helper that measures the outline under a
 * given map, either into the document or into the axes of the frame basis. Resizing works in those
 * local frame coordinates, so settingSelectionBounds() expects a box in the same space as
 * localFrameBounds(). The methods return new objects and leave their own unchanged.
 */
#include "core/model/DrawingObject.h"

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

// In the order of the variant's alternatives, since kind() looks them up by index. The assertion
// below checks only the count.
constexpr std::string_view kinds[] = {"Reference Image",
                                      "Preserved PDF Page",
                                      "Text",
                                      "Rectangle",
                                      "Rounded Rectangle",
                                      "Ellipse",
                                      "Line",
                                      "Curve",
                                      "Compound Path",
                                      "Polygon"};
static_assert(std::size(kinds) == std::variant_size_v<DrawingGeometry::variant>);

// What the selection box surrounds, under a map from local coordinates.
Rect selectionOutlineBox(const DrawingObject& object, const AffineTransform& map) {
    // Pictures and text are measured by their box, other shapes by their outline after mapping,
    // which is tighter than a mapped box when rotated. If the outline can't be mapped, an empty
    // path takes its place, and callers test for a null box and fall back.
    const auto& geometry = object.geometry;
    if (const auto* compound = geometry.as<CompoundPath>()) return compound->bounds(map);
    if (!object.supportsPaintEditing() || geometry.is<NativeText>())
        return map.apply(geometry.bounds());
    const Path outline = object.localSelectionPath().value_or(geometry.path());
    return outline.transformed(map).value_or(Path()).boundingBox();
}

}  // namespace

// Holds indices, so the table is valid only until objects are added, removed or reordered.
IDTable positionsByID(const DrawingObjects& objects) {
    IDTable positions;
    positions.reserve(objects.size());
    for (std::size_t i = 0; i < objects.size(); ++i)
        positions.insert(objects[i].id, static_cast<std::uint32_t>(i));
    return positions;
}

const ObjectAppearance& defaultAppearance(const DrawingGeometry& geometry) {
    return geometry.is<LineGeometry>() ? ObjectAppearance::line() : ObjectAppearance::initial();
}

std::string_view DrawingObject::kind() const {
    return kinds[geometry.index()];
}

bool DrawingObject::supportsPaintEditing() const {
    return !geometry.is<ReferenceImage>() && !geometry.is<PreservedPDF>();
}

bool DrawingObject::isValid() const {
    if (!transform.isValid() || !appearance.isValid() || !geometry.isValid()) return false;
    // The basis gives the frame directions and units only. A translation in it is refused, and
    // settingSelectionBounds() clears the one it computes.
    if (frameBasis && (!frameBasis->isValid() || frameBasis->tx != 0 || frameBasis->ty != 0))
        return false;
    // Pictures may be scaled and flipped, never turned.
    if (geometry.is<ReferenceImage>() && (transform.b != 0 || transform.c != 0)) return false;

    // Tests the box where it ends up: a geometry within the limit can still be moved or scaled
    // beyond it.
    const Rect box = geometry.bounds(), placed = transform.affine().apply(box);
    if (!isWithinLimit(placed.origin()) || !isWithinLimit({placed.maxX(), placed.maxY()}))
        return false;
    // Padding belongs to rectangles only and has to fit into the box before it is transformed.
    if (padding && (!geometry.cornerRadius() || !padding->isValid(box))) return false;
    return appearance.stroke.isNone() || hasValidStrokeStyle();
}

Path DrawingObject::path() const {
    const Path local = geometry.path();
    return transform.isIdentity() ? local : local.transformed(transform.affine()).value_or(local);
}

Rect DrawingObject::bounds() const {
    // Without a transform the box is returned as it is, fractions included; otherwise it is
    // rounded outwards. A rectangle {1, 2, 3.5, 4} keeps its width of 3.5, but moved by a
    // transform of 1 to the right it gets {2, 2, 4, 4}.
    if (transform.isIdentity()) return geometry.bounds();
    if (const auto* compound = geometry.as<CompoundPath>())
        return compound->integralBounds(transform.affine());
    if (const auto* text = geometry.as<NativeText>())
        return outwardIntegralRect(transform.affine().apply(text->bounds));
    return outwardIntegralRect(path().boundingBox());
}

Rect DrawingObject::selectionBounds() const {
    const Rect box = selectionOutlineBox(*this, transform.affine());
    return box.isNull() ? bounds() : withExtents(box);
}

Rect DrawingObject::outlineBounds() const {
    const Rect box = selectionOutlineBox(*this, transform.affine());
    return box.isNull() ? selectionBounds() : box;
}

std::optional<DrawingObject::Placement> DrawingObject::placedRectangle() const {
    const auto radius = geometry.cornerRadius();
    if (!radius || !transform.isTranslation()) return std::nullopt;
    // Standardized first, so a flipped box {50, 50, -40, -30} moved by 5 to the right gives {15,
    // 20, 40, 30}.
    return Placement{geometry.bounds().standardized().translated(transform.tx, transform.ty),
                     *radius};
}

std::vector<Point> DrawingObject::snapPoints() const {
    auto points = geometry.snapPoints();
    for (Point& point : points) point = transform.applying(point);
    return points;
}

ObjectTransform DrawingObject::selectionFrameTransform() const {
    if (!frameBasis) return transform;
    // The basis applies first and the object's transform second: from frame to local to document
    // coordinates.
    return ObjectTransform::from(frameBasis->affine().concatenating(transform.affine()));
}

Rect DrawingObject::localSelectionBounds() const {
    // Measured along the axes of the frame, hence the inverse of the basis.
    const auto toFrame = frameBasis ? frameBasis->affine().inverted() : AffineTransform{};
    const Rect box = selectionOutlineBox(*this, toFrame);
    return box.isNull() ? geometry.bounds() : box;
}

Rect DrawingObject::localFrameBounds() const {
    if (frameBasis) return localSelectionBounds();
    if (geometry.isFreeform() || geometry.is<LineGeometry>())
        return withExtents(localSelectionBounds());
    return geometry.bounds();
}

Rect DrawingObject::displayedFrameBounds() const {
    const Size stretch = selectionFrameTransform().stretch();
    // Mapping the unit square to the stretch multiplies place and size alike: a stretch of 2 by 3
    // turns {1, 1, 10, 10} into {2, 3, 20, 30}.
    return withExtents(remapRect(false, localSelectionBounds(), {0, 0, 1, 1},
                                 {0, 0, stretch.width, stretch.height}));
}

DrawingObject DrawingObject::settingSelectionBounds(bool wholePixels, const Rect& box) const {
    DrawingObject result = *this;
    if (frameBasis) {
        // The frame takes on the scale, so that its directions and its unit of length stay.
        const AffineTransform frame = frameBasis->affine(),
                              resize = remapping(localFrameBounds(), box);
        // Goes from local into frame coordinates, resizes there, and goes back before the old
        // transform applies. The new basis undoes the resize, so basis and transform combined keep
        // their linear part and the selection frame doesn't turn or change its scale. The geometry
        // itself isn't touched.
        result.transform = ObjectTransform::from(
            frame.inverted().concatenating(resize).concatenating(frame).concatenating(
                transform.affine()));
        result.frameBasis = ObjectTransform::from(resize.inverted().concatenating(frame));
        result.frameBasis->tx = result.frameBasis->ty = 0;
        return result;
    }
    const Point origin = wholePixels ? rounded(box.origin()) : box.origin();
    // What rounding took from the origin goes into the translation: at 10.4 the geometry is put at
    // 10 and the 0.4 reaches the document through the linear part of the transform. Otherwise the
    // object would jump while being resized.
    const Point rest = transform.affine().applyLinear(box.origin() - origin);
    // Boxes take the size as it is asked for; only vertices are put on whole pixels.
    const bool hasVertices = geometry.is<LineGeometry>() || geometry.is<PolygonGeometry>();
    result = fitted(wholePixels && hasVertices, localFrameBounds(),
                    {origin.x, origin.y, box.extentX(), box.extentY()});
    result.transform.tx += rest.x;
    result.transform.ty += rest.y;
    return result;
}

DrawingObject DrawingObject::fitted(bool wholePixels, const Rect& from, const Rect& to) const {
    DrawingObject result = *this;
    result.geometry = geometry.fitted(wholePixels, from, to);
    if (!geometry.isFreeform() || (!appearance.fill.gradient() && !appearance.stroke.gradient()))
        return result;
    // Gradients lie in the whole box around the shape, which doesn't grow at the same rate.
    const Rect before = geometry.bounds(), after = result.geometry.bounds();
    // Boxes of freeform shapes are rounded outwards. A curve 9.5 wide has a box of 10; doubled, it
    // is 19 wide, while the mapped box would be 20. The gradients are then adjusted to the new
    // box, and if that isn't possible the appearance stays as it was.
    if (remapRect(false, before, from, to) != after)
        if (const auto kept = appearance.mappingGradients(before, after, remapping(from, to)))
            result.appearance = *kept;
    return result;
}

std::optional<ResolvedPaddingBox> DrawingObject::resolvedPaddingBox() const {
    const auto radius = geometry.cornerRadius();
    const Rect box = geometry.bounds();
    // Tested again here, so an object whose padding no longer fits its box gives nothing instead
    // of a box turned inside out.
    if (!radius || !padding || !padding->isValid(box)) return std::nullopt;
    return ResolvedPaddingBox{box, padding->contentBounds(box), *padding, transform, *radius};
}

DrawingObject DrawingObject::translated(double dx, double dy) const {
    DrawingObject result = *this;
    // Without a transform the geometry itself moves, so the transform stays the identity.
    // Otherwise only the translation changes, which keeps the distance in document coordinates
    // whatever the scale or rotation.
    if (transform.isIdentity()) {
        result.geometry = geometry.translated(dx, dy);
    } else {
        result.transform.tx += dx;
        result.transform.ty += dy;
    }
    return result;
}

DrawingObject DrawingObject::duplicated(double dx, double dy) const {
    DrawingObject copy = translated(dx, dy);
    // The copy shares neither its own id nor vertex ids with the original, and it leaves the
    // group, the circular repeat and the link to an outer rectangle. A caller that copies a whole
    // group has to restore those relations itself.
    copy.id = UUID::random();
    copy.geometry = copy.geometry.withFreshVertexIDs();
    copy.groupPath = {};
    copy.circularRepeat.reset();
    copy.concentricOuterID.reset();
    return copy;
}

}  // namespace zerafin
