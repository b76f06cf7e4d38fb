#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <mutex>
#include <utility>

#include "core/geometry/Coordinates.h"
#include "core/model/DrawingObject.h"
#include "core/model/stroke/LetterStrokes.h"
#include "core/model/stroke/PreparedStrokes.h"
#include "core/model/stroke/ShapeStroke.h"
#include "platform/base/Cache.h"
#include "platform/base/HashMixer.h"
#include "platform/base/Parallel.h"
#include "platform/draw/Rectangles.h"

namespace zerafin {

namespace {

Path band(const Path& path, double width) {
    return path.stroked({.width = width});
}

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

Path rectangleBand(const Rect& shape, const StrokeStyle& style) {
    if (!(style.weight > 0)) return {};
    const double outside = style.alignment == StrokeAlignment::inside   ? 0
                           : style.alignment == StrokeAlignment::center ? style.weight / 2
                                                                        : style.weight;
    const double inside = style.weight - outside;
    return frame(shape.inset(-outside, -outside), shape.inset(inside, inside));
}

// What a stroke covers, or that it was too complex: another attempt would take as long.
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
    bool isTooComplex() const { return !outline; }
    std::size_t elementCount() const { return outline ? outline->elements().size() : 0; }
    StrokeResult moved(Point way) const {
        StrokeResult result = *this;
        if (outline && way != Point{})
            result.outline = outline->transformed(AffineTransform::translation(way.x, way.y));
        return result;
    }

  private:
    std::optional<Path> outline;
};

// All that decides a stroke's shape.
struct StrokeSource {
    Path outline;  // what is stroked: closed contours, lines, open contours
    StrokeStyle style;
    std::vector<double> thicknesses;  // of the lines

    Point start() const {
        return outline.isEmpty() ? Point{} : outline.elements().front().points[0];
    }
};

// How far `to` was moved from an equal source; nothing when they aren't equal.
std::optional<Point> wayBetween(const StrokeSource& from, const StrokeSource& to) {
    if (from.style != to.style || from.thicknesses != to.thicknesses) return std::nullopt;
    if (from.outline.sharesStorage(to.outline)) return Point{};
    Point way = to.start() - from.start();
    if (length(way - rounded(way)) < 1e-9) way = rounded(way);  // as most are
    const auto isMoved = [](double a, double b, double way) {   // sums differ in their last bits
        return std::abs(a + way - b) <= 0x1p-48 * (std::abs(a) + std::abs(b) + std::abs(way));
    };
    const auto areMoved = [&](const PathElement& a, const PathElement& b) {
        for (int i = 0; i < 3; ++i)
            if (i < a.pointCount() && (!isMoved(a.points[i].x, b.points[i].x, way.x) ||
                                       !isMoved(a.points[i].y, b.points[i].y, way.y)))
                return false;
        return a.kind == b.kind;
    };
    if (!std::ranges::equal(from.outline.elements(), to.outline.elements(), areMoved))
        return std::nullopt;
    return way;
}

// The same wherever the source lies.
std::uint64_t fingerprint(const StrokeSource& source) {
    // Differences are cut off at a place that no common number comes near to.
    constexpr double fine = 0x1p16, cut = 0.3719;
    const Point start = source.start();
    const StrokeStyle& style = source.style;
    HashMixer hash;
    hash.add(style.alignment);
    hash.add(style.isDashed);
    const auto add = [&](double value) { hash.add(std::floor(value * fine + cut)); };
    for (const double value : {style.weight, style.dash, style.gap}) add(value);
    for (const double thickness : source.thicknesses) add(thickness);
    for (const PathElement& element : source.outline.elements()) {
        const Point way = element.end() - start;
        if (element.kind != PathElement::close) add(way.x), add(way.y);
    }
    return hash.result();
}

// Strokes that were worked out. Drawing, measuring and exporting ask for the same ones again and
// again, and copies of an object share theirs, also those that were moved.
class KnownStrokes {
  public:
    std::optional<StrokeResult> find(const StrokeSource& source) {
        return find(source, fingerprint(source));
    }

    template <class Make>
    StrokeResult findOrMake(const StrokeSource& source, Make make) {
        const std::uint64_t key = fingerprint(source);
        if (auto known = find(source, key)) return *known;
        const StrokeResult made(make);
        const std::size_t size = source.outline.elements().size() + made.elementCount();
        strokes.store(key, {source, made}, size * sizeof(PathElement));
        return made;
    }

  private:
    struct Stroke {
        StrokeSource source;
        StrokeResult result;
    };

    std::optional<StrokeResult> find(const StrokeSource& source, std::uint64_t key) {
        const auto known = strokes.find(key);
        const auto way = known ? wayBetween(known->source, source) : std::nullopt;
        return way ? std::optional(known->result.moved(*way)) : std::nullopt;
    }

    static constexpr std::size_t maximumCount = 1 << 16, maximumBytes = 64 << 20;
    Cache<std::uint64_t, Stroke> strokes{maximumCount, maximumBytes};
};

KnownStrokes& knownStrokes() {
    static KnownStrokes strokes;
    return strokes;
}

// The stroke along closed outlines.
Path clippedBand(const Path& shape, const StrokeStyle& style) {
    if (shape.isEmpty()) return {};
    if (const auto rectangle = tracedRectangle(shape);
        rectangle && !rectangle->isEmpty() && !style.isDashed)
        return rectangleBand(*rectangle, style);
    return knownStrokes()
        .findOrMake({shape, style, {}}, [&] { return shapeStroke(shape, style); })
        .path();
}

// The part of a line's thickness that lies against its normal.
double thicknessAgainstNormal(const LineGeometry& line, const StrokeStyle& style) {
    if (style.usesLegacyLinePlacement) return std::floor(line.thickness / 2);
    if (style.alignment == StrokeAlignment::center) return line.thickness / 2;
    return style.alignment == StrokeAlignment::outside ? line.thickness : 0;
}

Point bodyOffset(const LineGeometry& line, const StrokeStyle& style) {
    return line.normal() * (line.thickness / 2 - thicknessAgainstNormal(line, style));
}

// Along the middle of a line's body, from its left end, or the upper one; that's where dashes
// begin.
Path lineMiddle(const LineGeometry& line, const StrokeStyle& style) {
    if (line.normal() == Point{}) return {};  // no length
    Point first = line.start.position, second = line.end.position;
    if (second.x < first.x || (second.x == first.x && second.y < first.y)) std::swap(first, second);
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
    if (parts.size() <= 1) return parts.empty() ? Path() : parts[0];
    const std::size_t half = parts.size() / 2;
    return unitedParts(parts.first(half))
        .united(unitedParts(parts.subspan(half)), FillRule::evenOdd);
}

Path makeCompoundStroke(const CompoundPath& compound, const StrokeStyle& style) {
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

StrokeSource strokeSource(const CompoundPath& compound, const StrokeStyle& style) {
    StrokeSource source{compound.cachedPaths().outline, style, {}};
    for (const LineGeometry& line : compound.lines) source.thicknesses.push_back(line.thickness);
    return source;
}

Path compoundStroke(const CompoundPath& compound, const StrokeStyle& style) {
    if (compound.openContours.empty() && compound.lines.empty())
        return clippedBand(compound.cachedPaths().fill, style);
    return knownStrokes()
        .findOrMake(strokeSource(compound, style),
                    [&] { return makeCompoundStroke(compound, style); })
        .path();
}

// A stroke that needs no more working out.
std::optional<Path> knownOutline(const DrawingGeometry& geometry, const StrokeStyle& style) {
    if (geometry.is<LineGeometry>()) return std::nullopt;
    const auto* compound = geometry.as<CompoundPath>();
    const auto known = knownStrokes().find(compound ? strokeSource(*compound, style)
                                                    : StrokeSource{geometry.path(), style, {}});
    return known && !known->isTooComplex() ? std::optional(known->path()) : std::nullopt;
}

Rect placedBox(const Path& path, const AffineTransform& place) {
    return path.transformed(place).value_or(path).boundingBox();
}

// The stroke along closed outlines as what its pen passes over, cut off at them where it lies on
// one side.
StrokePart clippedPieces(const Path& shape, const StrokeStyle& style) {
    const StrokeOptions pen = uncutPen(shape, style);
    const Path area = dashedIfSet(shape, style).strokePieces(pen);
    StrokePart part{area, FillRule::nonZero};
    if (style.alignment == StrokeAlignment::inside) part.clip = shape;
    if (style.alignment == StrokeAlignment::outside) {
        const Rect box = area.boundingBox().united(shape.boundingBox());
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
        if (closed.clip)
            parts.push_back(std::move(closed));
        else
            whole.append(closed.area[0].path);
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

Rect StrokePart::boundingBox(const AffineTransform& place) const {
    Rect box = Rect::null();
    for (const PlacedPath& part : area) box = box.united(part.boundingBox(place));
    return clip ? box.intersected(placedBox(*clip, place)) : box;
}

Rect boundingBox(std::span<const StrokePart> parts, const AffineTransform& place) {
    Rect box = Rect::null();
    for (const StrokePart& part : parts) box = box.united(part.boundingBox(place));
    return box;
}

bool StrokePart::contains(Point point) const {
    return joined(area).contains(point, rule) &&
           (!clip || clip->contains(point, FillRule::evenOdd));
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
        if (geometry.is<NativeText>()) {
            box = boundingBox(object.strokeParts(), place);
            return;
        }
        const bool isCutOff = style.alignment != StrokeAlignment::center;
        const bool isShape = !geometry.is<LineGeometry>() && !geometry.is<CompoundPath>();
        if (isShape && !style.isDashed && style.alignment == StrokeAlignment::inside) {
            box = placedBox(geometry.path(), place);
            return;
        }
        if (const auto known = knownOutline(geometry, style)) {
            box = placedBox(*known, place);
            return;
        }
        // Where dashes are cut off, only the outline tells how far they reach.
        box = boundingBox(
            style.isDashed && isCutOff ? object.strokeParts() : strokePieces(geometry, style),
            place);
    }
};

class DrawingObject::KeptStroke {
  public:
    explicit KeptStroke(const DrawingObject& object)
        : geometry(object.geometry), style(object.appearance.strokeStyle) {
        try {
            if (const auto* text = geometry.as<NativeText>())
                stroke.emplace(letterStrokes(*text, style), FillRule::nonZero);
            else
                stroke.emplace(compoundStroke(*geometry.as<CompoundPath>(), style),
                               FillRule::evenOdd);
        } catch (const PathTooComplex&) {
        }
    }
    bool belongTo(const DrawingObject& object) const {
        return style == object.appearance.strokeStyle && geometry == object.geometry;
    }
    const StrokePart& get() const {
        if (!stroke) throw PathTooComplex();
        return *stroke;
    }
    Path outline() const {
        if (!geometry.is<NativeText>()) return get().area[0].path;
        std::call_once(lettersCleaned, [&] { clean.emplace([&] { return united(get().area); }); });
        return clean->path();
    }

  private:
    DrawingGeometry geometry;
    StrokeStyle style;
    std::optional<StrokePart> stroke;  // nothing when it is too complex

    mutable std::once_flag lettersCleaned;
    mutable std::optional<StrokeResult> clean;
};

// How long the outlines of a text are before it is stretched into its box.
struct DrawingObject::TextOutlines {
    SharedList<TextRun> runs;
    Size size;
    double length;

    explicit TextOutlines(const DrawingObject& object)
        : runs(object.geometry.as<NativeText>()->runs),
          size(object.geometry.as<NativeText>()->layoutSize()),
          length(NativeText{{0, 0, size.width, size.height}, runs}.outlineLength(
              std::numeric_limits<double>::infinity())) {}
    bool belongTo(const DrawingObject& object) const {
        return runs == object.geometry.as<NativeText>()->runs;
    }
    // Where the axes are stretched differently, only measuring may tell.
    bool areWithin(double limit, const NativeText& text) const {
        const auto [least, most] =
            std::minmax({text.bounds.extentX() / size.width, text.bounds.extentY() / size.height});
        return length * most <= limit ||
               (length * least <= limit && text.outlineLength(limit) <= limit);
    }
};

double DrawingObject::strokeWeight() const {
    const auto* line = geometry.as<LineGeometry>();
    return line ? line->thickness : appearance.strokeStyle.weight;
}

bool DrawingObject::hasValidStrokeStyle() const {
    constexpr double maximumDashCycles = 10'000;
    const auto& style = appearance.strokeStyle;
    if (!style.isValid()) return false;
    if (!style.isDashed) return true;

    const double maximumLength = maximumDashCycles * (style.dash + style.gap);
    if (const auto* text = geometry.as<NativeText>())
        return textOutlines.find(*this)->areWithin(maximumLength, *text);
    double total;
    if (const auto* line = geometry.as<LineGeometry>())
        total = length(line->end.position - line->start.position);
    else if (const auto* compound = geometry.as<CompoundPath>())
        total = compound->cachedPaths().outline.controlPolygonLength();
    else
        total = geometry.path().controlPolygonLength();
    return total <= maximumLength;
}

Path DrawingObject::localStrokePath() const {
    if (!hasValidStrokeStyle()) return {};
    const auto& style = appearance.strokeStyle;
    if (const auto* line = geometry.as<LineGeometry>()) return lineBody(*line, style);
    const bool isKept = geometry.is<NativeText>() || geometry.is<CompoundPath>();
    return isKept ? keptStroke.find(*this)->outline() : clippedBand(geometry.path(), style);
}

std::vector<StrokePart> DrawingObject::strokeParts() const {
    try {
        if (geometry.is<NativeText>() && hasValidStrokeStyle())
            return {keptStroke.find(*this)->get()};
        return {{localStrokePath(), FillRule::evenOdd}};
    } catch (const PathTooComplex&) {
        // Painting needs no clean outline.
    }
    try {
        return strokePieces(geometry, appearance.strokeStyle);
    } catch (const PathTooComplex&) {
        return {};  // more than a million pieces
    }
}

void prepareStrokes(const DrawingObjects& objects) {
    constexpr std::size_t objectsPerThread = 256;
    inParallel(objects.size(), objectsPerThread, [&](std::size_t i) {
        if (!objects[i].appearance.stroke.isNone()) objects[i].strokeParts();
    });
}

Path DrawingObject::strokePath() const {
    return localStrokePath().transformed(transform.affine()).value_or(Path());
}

Point DrawingObject::lineBodyOffset() const {
    const auto* line = geometry.as<LineGeometry>();
    return line ? bodyOffset(*line, appearance.strokeStyle) : Point{};
}

std::optional<Path> DrawingObject::localSelectionPath() const {
    const auto* line = geometry.as<LineGeometry>();
    if (!line) return std::nullopt;
    StrokeStyle solid = appearance.strokeStyle;
    solid.isDashed = false;
    return lineBody(*line, solid);
}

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
