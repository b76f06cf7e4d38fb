/*
 * Defines the records that stand between drawing objects and the JSON of a document. A
 * StoredObject contains a StoredGeometry, which in turn is made of rectangles, vertices, curve
 * nodes and lines; from() fills them from the model, and object() and geometry() lead back and
 * check. The fields() of a record ties its JSON keys to its members and is kept in alphabetical
 * order of the keys. A member missing from that list would not reach the file, though the default
 * comparison would still count it.
 */
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "core/model/DrawingObject.h"
#include "platform/json/Coding.h"

// Objects as they stand in a document, their members in the order in which they are written.
// Members that an optional stands for may be missing; those with a default may not be null either.
namespace zerafin {

struct StoredRect {
    double x = 0, y = 0, width = 0, height = 0;

    // This and rect() pass the four numbers on as they are; no range is checked here.
    static StoredRect from(const Rect& r) { return {r.x, r.y, r.width, r.height}; }
    Rect rect() const { return {x, y, width, height}; }

    // Follows the keys, with height first, and not the declaration, which has the order that
    // from() and rect() fill by position.
    static constexpr auto fields() {
        return std::tuple{json::field("height", &StoredRect::height),
                          json::field("width", &StoredRect::width),
                          json::field("x", &StoredRect::x), json::field("y", &StoredRect::y)};
    }
    bool operator==(const StoredRect&) const = default;
};

struct StoredVertex {
    UUID id;
    double x = 0, y = 0;

    static constexpr auto fields() {
        return std::tuple{json::field("id", &StoredVertex::id), json::field("x", &StoredVertex::x),
                          json::field("y", &StoredVertex::y)};
    }
    bool operator==(const StoredVertex&) const = default;
};

// The conversions fill this by position, so the order of members counts: ID, point, incoming,
// outgoing, smooth.
struct StoredCurveNode {
    UUID id;
    double x = 0, y = 0;
    double inX = 0, inY = 0, outX = 0, outY = 0;  // offsets from the point
    // Unset and false stay distinct, as the value passes through both conversions unchanged.
    std::optional<bool> smooth;

    static constexpr auto fields() {
        using N = StoredCurveNode;
        return std::tuple{
            json::field("id", &N::id),     json::field("inX", &N::inX),
            json::field("inY", &N::inY),   json::field("outX", &N::outX),
            json::field("outY", &N::outY), json::fieldWithDefault("smooth", &N::smooth),
            json::field("x", &N::x),       json::field("y", &N::y)};
    }
    bool operator==(const StoredCurveNode&) const = default;
};
using StoredContour = std::vector<StoredCurveNode>;

struct StoredLine {
    // Decoding can leave any number here; exactly two are demanded only when the line is restored.
    std::vector<StoredVertex> vertices;  // start and end
    double thickness = 1;

    static constexpr auto fields() {
        return std::tuple{json::field("thickness", &StoredLine::thickness),
                          json::field("vertices", &StoredLine::vertices)};
    }
    bool operator==(const StoredLine&) const = default;
};

// The numeric values matter: StoredGeometry::from casts the index of the geometry's variant to
// this type. A case inserted here but not at the same place there would give objects the wrong
// kind. The file has the texts below instead of the numbers.
enum class StoredKind {
    image,
    pdf,
    text,
    rectangle,
    roundedRectangle,
    ellipse,
    line,
    curve,
    compound,
    polygon,
};
// In the order of the geometry's own cases.
constexpr std::pair<StoredKind, std::string_view> storedKindTexts[] = {
    {StoredKind::image, "image"},
    {StoredKind::pdf, "pdf"},
    {StoredKind::text, "text"},
    {StoredKind::rectangle, "rectangle"},
    {StoredKind::roundedRectangle, "roundedRectangle"},
    {StoredKind::ellipse, "ellipse"},
    {StoredKind::line, "line"},
    {StoredKind::curve, "curve"},
    {StoredKind::compound, "compound"},
    {StoredKind::polygon, "polygon"},
};
// The argument's value is not used; its type alone picks this overload. A new enumerator needs its
// text in the table as well.
constexpr const auto& enumTexts(StoredKind) {
    return storedKindTexts;
}

// One flat record for all kinds. Rectangle and ellipse use bounds, and a rounded rectangle adds
// cornerRadius; a line uses vertices and thickness, a polygon vertices alone, a curve nodes. A
// compound path needs contours and may have openContours, lines and welds. Text, PDF and image
// each use the member of that name.
struct StoredGeometry {
    // A record left as constructed is not valid: it claims to be a rectangle but has no bounds, so
    // geometry() throws.
    StoredKind kind = StoredKind::rectangle;
    std::optional<StoredRect> bounds;
    std::optional<std::vector<StoredVertex>> vertices;
    std::optional<double> thickness;
    std::optional<StoredContour> nodes;
    std::optional<double> cornerRadius;
    std::optional<NativeText> text;
    std::optional<std::vector<StoredContour>> contours;
    std::optional<PreservedPDF> pdf;
    std::optional<ReferenceImage> image;
    std::optional<std::vector<StoredContour>> openContours;
    std::optional<std::vector<StoredLine>> lines;
    std::optional<std::vector<CompoundPath::Weld>> welds;

    static StoredGeometry from(const DrawingGeometry&);
    // Throws NativeDocumentError::invalidContent when members are missing or belong to another
    // kind.
    DrawingGeometry geometry() const;

    static constexpr auto fields() {
        using G = StoredGeometry;
        // By the rule at the head of this file, a null `pdf` counts as missing while a null
        // `lines` is refused. Changing between the two functions thus changes which files can be
        // read.
        return std::tuple{json::field("bounds", &G::bounds),
                          json::field("contours", &G::contours),
                          json::field("cornerRadius", &G::cornerRadius),
                          json::fieldWithDefault("image", &G::image),
                          json::field("kind", &G::kind),
                          json::fieldWithDefault("lines", &G::lines),
                          json::field("nodes", &G::nodes),
                          json::fieldWithDefault("openContours", &G::openContours),
                          json::field("pdf", &G::pdf),
                          json::field("text", &G::text),
                          json::field("thickness", &G::thickness),
                          json::field("vertices", &G::vertices),
                          json::fieldWithDefault("welds", &G::welds)};
    }
    bool operator==(const StoredGeometry&) const = default;
};

struct StoredObject {
    UUID id, artboardID, layerID;
    StoredGeometry geometry;
    // Unset stands for ObjectTransform{}. The frame basis below has no such default: it stays
    // unset in the object too.
    std::optional<ObjectTransform> transform;
    std::optional<ObjectTransform> frameBasis;
    // Unset makes object() choose a default that depends on the geometry.
    std::optional<StoredAppearance> appearance;
    std::optional<ObjectPadding> padding;
    // From the outside in or not, the path must hold at least one ID if it is set at all.
    std::optional<std::vector<UUID>> groupPath;
    std::optional<CircularRepeat> circularRepeat;
    std::optional<UUID> concentricOuterID;
    std::optional<bool> isLocked;

    static StoredObject from(const DrawingObject&);
    // Throws NativeDocumentError::invalidContent.
    DrawingObject object() const;

    static constexpr auto fields() {
        using O = StoredObject;
        return std::tuple{json::field("appearance", &O::appearance),
                          json::field("artboardID", &O::artboardID),
                          json::field("circularRepeat", &O::circularRepeat),
                          json::fieldWithDefault("concentricOuterID", &O::concentricOuterID),
                          json::fieldWithDefault("frameBasis", &O::frameBasis),
                          json::field("geometry", &O::geometry),
                          json::fieldWithDefault("groupPath", &O::groupPath),
                          json::field("id", &O::id),
                          json::fieldWithDefault("isLocked", &O::isLocked),
                          json::field("layerID", &O::layerID),
                          json::fieldWithDefault("padding", &O::padding),
                          json::field("transform", &O::transform)};
    }
    // Compares what is stored, not what it means: a missing isLocked and an explicit false differ
    // here, though object() makes the same of both.
    bool operator==(const StoredObject&) const = default;
};

}  // namespace zerafin
