/*
 * Works out the area that an object's stroke covers, the box around it and a way to paint it.
 * strokeOutline() takes the exact route: lines become strips, closed shapes go through
 * clippedBand(), and compound paths are united and kept. If that is too complex it throws
 * PathTooComplex, and strokeParts() falls back on overlapping pen pieces that are neither united
 * nor cut, only given a clip. visualBounds() reads the stroke's box from a StrokeBox. Both kept
 * results store the inputs they were made from, so that belongTo() can tell whether they still fit
 * an object.
 */
#include <cmath>
#include <utility>

#include "core/model/DrawingObject.h"
#include "core/model/PreparedStrokes.h"
#include "platform/base/Cache.h"
#include "platform/base/Parallel.h"
#include "platform/draw/Rectangles.h"

namespace zerafin {

namespace {

Path dashedIfSet(const Path& path, const StrokeStyle& style) {
    if (!style.isDashed) return path;
    const double lengths[] = {style.dash, style.gap};
    return path.dashed(0, lengths);
}

Path band(const Path& path, double width) {
    return path.stroked({.width = width});
}

// The opposite winding keeps the hole open under the nonzero rule as well as under the even-odd
// one. If the stroke is too wide to leave a hole, the outer box stays filled throughout.
Path frame(const Rect& outer, const Rect& hole) {
    PathBuilder path;
    path.rectangle(outer);
    if (!hole.isEmpty()) {  // the other way round
        path.move({hole.minX(), hole.minY()});
        path.line({hole.minX(), hole.maxY()});
        path.line({hole.maxX(), hole.maxY()});
        path.line({hole.maxX(), hole.minY()});
        path.close();
    }
    return path.build();
}

// Splits the weight at the edge. For a box of 100 by 100 and a weight of 4, a centred stroke lies
// between 104 and 96, an inside one between 100 and 92, and an outside one between 108 and 100.
Path rectangleBand(const Rect& shape, const StrokeStyle& style) {
    if (!(style.weight > 0)) return {};
    const double outside = style.alignment == StrokeAlignment::inside   ? 0
                           : style.alignment == StrokeAlignment::center ? style.weight / 2
                                                                        : style.weight;
    const double inside = style.weight - outside;
    return frame(shape.inset(-outside, -outside), shape.inset(inside, inside));
}

// Covers the stroke along closed outlines and, unless it is centred, as much on the side where it
// will be cut off.
StrokeOptions uncutPen(const Path& shape, const StrokeStyle& style) {
    if (style.alignment == StrokeAlignment::center) return {.width = style.weight};
    // Half of a pen's width falls on either side of the outline, so a weight of 3 needs a pen of 6
    // for 3 to remain after the cut.
    return {.width = style.weight * 2,
            .visibleSide = ShapeSide{shape, style.alignment == StrokeAlignment::inside}};
}

// The cut follows the whole shape even when the pen follows dashes, because open dashes have no
// inside.
Path makeClippedBand(const Path& shape, const StrokeStyle& style) {
    const Path both = dashedIfSet(shape, style).stroked(uncutPen(shape, style));
    if (style.alignment == StrokeAlignment::center) return both;
    return style.alignment == StrokeAlignment::inside ? both.intersection(shape, FillRule::evenOdd)
                                                      : both.subtracting(shape, FillRule::evenOdd);
}

// A stroke, or that it was too complex: another attempt would take as long.
class StrokeResult {
  public:
    template <class Make>
    explicit StrokeResult(Make make) {
        try {
            outline = make();
        } catch (const PathTooComplex&) {
        }
    }
    Path path() const {
        if (!outline) throw PathTooComplex();
        return *outline;
    }
    std::size_t elementCount() const { return outline ? outline->elements().size() : 0; }

  private:
    std::optional<Path> outline;
};

struct BandKey {
    Path shape;
    StrokeStyle style;

    bool operator==(const BandKey&) const = default;
};

// Uses only the weight and the elements' end points. Shapes that differ just in their control
// points, or styles that differ in alignment or dashes, share a hash and are told apart by
// BandKey's comparison.
struct BandKeyHash {
    std::size_t operator()(const BandKey& key) const {
        std::size_t hash = std::hash<double>()(key.style.weight);
        for (const PathElement& element : key.shape.elements())
            for (const double value : {element.end().x, element.end().y})
                hash = hash * 31 + std::hash<double>()(value);
        return hash;
    }
};

// The stroke along closed outlines. Drawing, measuring and exporting ask for the same ones again
// and again, and copies of an object share theirs.
Path clippedBand(const Path& shape, const StrokeStyle& style) {
    constexpr std::size_t maximumCount = 1 << 16, maximumBytes = 64 << 20;
    static Cache<BandKey, StrokeResult, BandKeyHash> bands(maximumCount, maximumBytes);
    if (shape.isEmpty()) return {};
    // Undashed rectangles are worked out directly and take no room in the cache. Dashed ones need
    // the general way, as their band is no plain frame.
    if (const auto rectangle = tracedRectangle(shape);
        rectangle && !rectangle->isEmpty() && !style.isDashed)
        return rectangleBand(*rectangle, style);
    const BandKey key{shape, style};
    if (auto known = bands.find(key)) return known->path();

    // A failure is stored as well, so the next lookup of the same key throws at once instead of
    // trying again.
    const StrokeResult made([&] { return makeClippedBand(shape, style); });
    // Long outlines use up the 64 MiB sooner than short ones. A failure counts with the elements
    // of its shape alone.
    bands.store(key, made, (shape.elements().size() + made.elementCount()) * sizeof(PathElement));
    return made.path();
}

// The part of a line's thickness that lies against its normal.
double thicknessAgainstNormal(const LineGeometry& line, const StrokeStyle& style) {
    if (style.usesLegacyLinePlacement) return std::floor(line.thickness / 2);
    if (style.alignment == StrokeAlignment::center) return line.thickness / 2;
    return style.alignment == StrokeAlignment::outside ? line.thickness : 0;
}

// Leads from the line between the end points to the middle of the body. For a thickness of 3 it is
// 0 when centred, 1.5 along the normal for inside, 1.5 against it for outside, and 0.5 along it
// for the legacy placement, where 1 lies against the normal and 2 along it.
Point bodyOffset(const LineGeometry& line, const StrokeStyle& style) {
    return line.normal() * (line.thickness / 2 - thicknessAgainstNormal(line, style));
}

// Along the middle of a line's body, from its left end, or the upper one; that's where dashes
// begin.
Path lineMiddle(const LineGeometry& line, const StrokeStyle& style) {
    if (line.normal() == Point{}) return {};  // no length
    Point first = line.start.position, second = line.end.position;
    if (second.x < first.x || (second.x == first.x && second.y < first.y)) std::swap(first, second);
    // Taken from the line as stored, not from the swapped ends, so that the body stays on its side
    // wherever the dashes begin.
    const Point shift = bodyOffset(line, style);
    PathBuilder middle;
    middle.move(first + shift);
    middle.line(second + shift);
    return dashedIfSet(middle.build(), style);
}

// What a line covers, whichever end comes first.
Path lineBody(const LineGeometry& line, const StrokeStyle& style) {
    if (style.usesLegacyLinePlacement && !style.isDashed) return line.path();
    if (!style.isDashed) return line.strip(thicknessAgainstNormal(line, style));
    return band(lineMiddle(line, style), line.thickness);
}

// Half by half, so that nothing is gone through once for every other part.
Path unitedParts(std::span<const Path> parts) {
    // A single part comes back untouched. Of 8 parts, each goes through 3 unions.
    if (parts.size() <= 1) return parts.empty() ? Path() : parts[0];
    const std::size_t half = parts.size() / 2;
    return unitedParts(parts.first(half))
        .united(unitedParts(parts.subspan(half)), FillRule::evenOdd);
}

// Closed, open and straight parts may cross, and strokeParts() fills the result by the even-odd
// rule. Without the union, crossings would turn into holes.
Path compoundStroke(const CompoundPath& compound, const StrokeStyle& style) {
    std::vector<Path> parts;
    const auto add = [&](Path part) {
        if (!part.isEmpty()) parts.push_back(std::move(part));
    };
    add(clippedBand(compound.cachedPaths().fill, style));
    for (const auto& contour : compound.openContours)  // always centred: they have no inside
        if (contour.nodes.size() > 1) add(band(dashedIfSet(contour.path(), style), style.weight));
    for (const auto& line : compound.lines) add(lineBody(line, style));
    return unitedParts(parts);
}

Rect placedBox(const Path& path, const AffineTransform& place) {
    return path.transformed(place).value_or(path).boundingBox();
}

// The stroke along closed outlines as what its pen passes over, cut off at them where it lies on
// one side.
StrokePart clippedPieces(const Path& shape, const StrokeStyle& style) {
    const StrokeOptions pen = uncutPen(shape, style);
    StrokePart part{dashedIfSet(shape, style).strokePieces(pen), FillRule::nonZero};
    if (style.alignment == StrokeAlignment::inside) part.clip = shape;
    if (style.alignment == StrokeAlignment::outside) {
        // The clip of an outside stroke is a box around everything with the shape added. Under the
        // even-odd rule, which StrokePart::contains() applies to clips, the shape becomes a hole.
        // The margin keeps the box's edge clear of the stroke.
        const Rect box = part.area.boundingBox().united(shape.boundingBox());
        PathBuilder surroundings;
        surroundings.rectangle(box.inset(-pen.width, -pen.width));
        surroundings.append(shape);
        part.clip = surroundings.build();
    }
    return part;
}

// A stroke that is known long before its outline is.
std::vector<StrokePart> strokePieces(const DrawingGeometry& geometry, const StrokeStyle& style) {
    const auto* line = geometry.as<LineGeometry>();
    const auto* compound = geometry.as<CompoundPath>();
    const Path shape = line ? Path() : compound ? compound->cachedPaths().fill : geometry.path();
    std::vector<StrokePart> parts;
    PathBuilder whole;  // all that isn't cut off
    const auto addPen = [&](const Path& path, double width) {
        whole.append(path.strokePieces({.width = width}));
    };

    if (!shape.isEmpty()) {
        StrokePart closed = clippedPieces(shape, style);
        // The clip may affect only the closed outlines, so a clipped stroke stays a part of its
        // own. The result has at most two parts: this one and all the rest.
        if (closed.clip)
            parts.push_back(std::move(closed));
        else
            whole.append(closed.area);
    }
    if (line) addPen(lineMiddle(*line, style), line->thickness);
    if (compound) {
        for (const auto& contour : compound->openContours)
            if (contour.nodes.size() > 1) addPen(dashedIfSet(contour.path(), style), style.weight);
        for (const auto& part : compound->lines) addPen(lineMiddle(part, style), part.thickness);
    }
    if (!whole.isEmpty()) parts.push_back({whole.build(), FillRule::nonZero});
    return parts;
}

}  // namespace

// Boxes are intersected here, not outlines, so the result can be larger than what shows.
Rect StrokePart::boundingBox(const AffineTransform& place) const {
    const Rect box = placedBox(area, place);
    return clip ? box.intersected(placedBox(*clip, place)) : box;
}

Rect boundingBox(std::span<const StrokePart> parts, const AffineTransform& place) {
    Rect box = Rect::null();
    for (const StrokePart& part : parts) box = box.united(part.boundingBox(place));
    return box;
}

bool StrokePart::contains(Point point) const {
    return area.contains(point, rule) && (!clip || clip->contains(point, FillRule::evenOdd));
}

struct DrawingObject::StrokeBox {
    DrawingGeometry geometry;
    StrokeStyle style;
    ObjectTransform transform;
    Rect box;  // null without a stroke

    explicit StrokeBox(const DrawingObject& object)
        : geometry(object.geometry),
          style(object.appearance.strokeStyle),
          transform(object.transform),
          box(Rect::null()) {
        // strokePieces() doesn't check the style itself, so too many dashes have to be stopped
        // here.
        if (!object.hasValidStrokeStyle()) return;
        try {
            measure(object);
        } catch (const PathTooComplex&) {
            // Then it isn't drawn either.
        }
    }
    bool belongTo(const DrawingObject& object) const {
        return transform == object.transform && style == object.appearance.strokeStyle &&
               geometry == object.geometry;
    }

  private:
    void measure(const DrawingObject& object) {
        const AffineTransform place = transform.affine();
        const bool isCutOff = style.alignment != StrokeAlignment::center;
        const bool isShape = !geometry.is<LineGeometry>() && !geometry.is<CompoundPath>();
        // An undashed inside stroke reaches as far as the shape does, so no pen is needed to
        // measure it.
        if (isShape && !style.isDashed && style.alignment == StrokeAlignment::inside) {
            box = placedBox(geometry.path(), place);
            return;
        }
        // Where dashes are cut off, only the outline tells how far they reach.
        box = boundingBox(
            style.isDashed && isCutOff ? object.strokeParts() : strokePieces(geometry, style),
            place);
    }
};

// The outline is in local coordinates. No transform is compared, so it still fits after a move
// that changes only the transform.
struct DrawingObject::KeptStroke : StrokeResult {
    DrawingGeometry geometry;
    StrokeStyle style;

    // The base is built before the members, so its function must read the object and not geometry
    // or style. The object has to hold a compound path.
    explicit KeptStroke(const DrawingObject& object)
        : StrokeResult([&] {
              return compoundStroke(*object.geometry.as<CompoundPath>(),
                                    object.appearance.strokeStyle);
          }),
          geometry(object.geometry),
          style(object.appearance.strokeStyle) {}
    bool belongTo(const DrawingObject& object) const {
        return style == object.appearance.strokeStyle && geometry == object.geometry;
    }
};

double DrawingObject::strokeWeight() const {
    const auto* line = geometry.as<LineGeometry>();
    return line ? line->thickness : appearance.strokeStyle.weight;
}

// With a dash and a gap of 1, an outline may be 20,000 long. A control polygon is never shorter
// than its curve, so measuring by it errs towards refusing.
bool DrawingObject::hasValidStrokeStyle() const {
    constexpr double maximumDashCycles = 10'000;
    const auto& style = appearance.strokeStyle;
    if (!style.isValid()) return false;
    if (!style.isDashed) return true;

    const double maximumLength = maximumDashCycles * (style.dash + style.gap);
    double total;
    if (const auto* line = geometry.as<LineGeometry>())
        total = length(line->end.position - line->start.position);
    else if (const auto* compound = geometry.as<CompoundPath>())
        total = compound->cachedPaths().outline.controlPolygonLength();
    else if (const auto* text = geometry.as<NativeText>())
        total = text->outlineLength(maximumLength);
    else
        total = geometry.path().controlPolygonLength();
    return total <= maximumLength;
}

// The result is in local coordinates and meant for the even-odd rule. An invalid style gives an
// empty path and doesn't throw, so strokeParts() won't go on to its fallback for it.
Path DrawingObject::strokeOutline() const {
    if (!hasValidStrokeStyle()) return {};
    const auto& style = appearance.strokeStyle;
    if (const auto* line = geometry.as<LineGeometry>()) return lineBody(*line, style);
    return geometry.is<CompoundPath>() ? keptStroke.find(*this)->path()
                                       : clippedBand(geometry.path(), style);
}

std::vector<StrokePart> DrawingObject::strokeParts() const {
    try {
        return {{strokeOutline(), FillRule::evenOdd}};
    } catch (const PathTooComplex&) {
        // Painting needs no clean outline.
    }
    try {
        return strokePieces(geometry, appearance.strokeStyle);
    } catch (const PathTooComplex&) {
        return {};  // more than a million pieces
    }
}

// A stroke that is too complex comes back empty here, whereas strokePath() lets PathTooComplex
// through.
Path DrawingObject::localStrokePath() const {
    try {
        return strokeOutline();
    } catch (const PathTooComplex&) {
        return {};
    }
}

void prepareStrokes(const DrawingObjects& objects) {
    constexpr std::size_t objectsPerThread = 256;
    // The outlines are asked for only so that clippedBand() and keptStroke remember them for
    // later. One that is too complex is remembered too, and localStrokePath() keeps its exception
    // from leaving the loop.
    inParallel(objects.size(), objectsPerThread, [&](std::size_t i) {
        if (!objects[i].appearance.stroke.isNone()) objects[i].localStrokePath();
    });
}

Path DrawingObject::strokePath() const {
    return strokeOutline().transformed(transform.affine()).value_or(Path());
}

Point DrawingObject::lineBodyOffset() const {
    const auto* line = geometry.as<LineGeometry>();
    return line ? bodyOffset(*line, appearance.strokeStyle) : Point{};
}

// The dashes are dropped from a copy of the style, so the gaps belong to the line as well while
// its placement stays the same.
std::optional<Path> DrawingObject::localSelectionPath() const {
    const auto* line = geometry.as<LineGeometry>();
    if (!line) return std::nullopt;
    StrokeStyle solid = appearance.strokeStyle;
    solid.isDashed = false;
    return lineBody(*line, solid);
}

// Joins the boxes of whatever has a paint. If the fill is none and the stroke is none or can't be
// drawn, the box is still null at the end and bounds() takes its place.
Rect DrawingObject::visualBounds() const {
    Rect box = Rect::null();
    if (!appearance.fill.isNone()) {
        const auto* text = geometry.as<NativeText>();
        box = text ? transform.affine().apply(text->inkBounds())
                   : placedBox(geometry.fillPath(), transform.affine());
    }
    if (!appearance.stroke.isNone()) box = box.united(strokeBox.find(*this)->box);
    return box.isNull() ? bounds() : box;
}

}  // namespace zerafin
