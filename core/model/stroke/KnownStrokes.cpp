/*
 * Remembers strokes under a fingerprint of their source that doesn't depend on where the source
 * lies. A lookup goes by the fingerprint first, then compares the whole source with the stored
 * one, and moves the stored result by the way between them. Results that were too complex are
 * stored as well, so that the work isn't tried again.
 */
#include "core/model/stroke/KnownStrokes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "core/geometry/Coordinates.h"
#include "core/model/stroke/StrokeResult.h"
#include "platform/base/Cache.h"
#include "platform/base/HashMixer.h"

namespace zerafin {

namespace {

Point start(const StrokeSource& source) {
    return source.outline.isEmpty() ? Point{} : source.outline.elements().front().points[0];
}

// How far `to` was moved from an equal source; nothing when they aren't equal.
std::optional<Point> wayBetween(const StrokeSource& from, const StrokeSource& to) {
    if (from.style != to.style || from.thicknesses != to.thicknesses) return std::nullopt;
    if (from.outline.sharesStorage(to.outline)) return Point{};
    Point way = start(to) - start(from);
    // The stored stroke is moved by this way, so a way of 7 + 1e-12 would pass its error on to all
    // points.
    if (length(way - rounded(way)) < 1e-9) way = rounded(way);  // as most are
    const auto isMoved = [](double a, double b, double way) {   // sums differ in their last bits
        // The tolerance grows with the numbers: where they add up to 1000 it is about 3.6e-12.
        // Equality has to pass, since for three zeros the tolerance is zero too.
        return std::abs(a + way - b) <= 0x1p-48 * (std::abs(a) + std::abs(b) + std::abs(way));
    };
    const auto areMoved = [&](const PathElement& a, const PathElement& b) {
        for (int i = 0; i < 3; ++i)
            if (i < a.pointCount() && (!isMoved(a.points[i].x, b.points[i].x, way.x) ||
                                       !isMoved(a.points[i].y, b.points[i].y, way.y)))
                return false;
        return a.kind == b.kind;
    };
    // Outlines with different numbers of elements aren't equal either.
    if (!std::ranges::equal(from.outline.elements(), to.outline.elements(), areMoved))
        return std::nullopt;
    return way;
}

// The same wherever the source lies.
std::uint64_t fingerprint(const StrokeSource& source) {
    // Differences are cut off at a place that no common number comes near to.
    constexpr double fine = 0x1p16, cut = 0.3719;
    const Point origin = start(source);
    const StrokeStyle& style = source.style;
    HashMixer hash;
    hash.add(style.alignment);
    hash.add(style.isDashed);
    // Without the cut, 5 and a value a hair below it would give 327680 and 327679. With it both
    // give 327680, so sources that differ in their last bits still meet.
    const auto add = [&](double value) { hash.add(std::floor(value * fine + cut)); };
    for (const double value : {style.weight, style.dash, style.gap}) add(value);
    for (const double thickness : source.thicknesses) add(thickness);
    for (const PathElement& element : source.outline.elements()) {
        // Only end points are counted, so curves that differ in their control points share a
        // fingerprint. wayBetween tells them apart.
        const Point way = element.end() - origin;
        if (element.kind != PathElement::close) add(way.x), add(way.y);
    }
    return hash.result();
}

// The source is kept along with the result, since an equal fingerprint doesn't prove an equal
// source.
struct KnownStroke {
    StrokeSource source;
    StrokeResult result;
};

// By their fingerprints.
Cache<std::uint64_t, KnownStroke>& knownStrokes() {
    constexpr std::size_t maximumCount = 1 << 16, maximumBytes = 64 << 20;
    static Cache<std::uint64_t, KnownStroke> strokes(maximumCount, maximumBytes);
    return strokes;
}

// Also finds results that are too complex. The callers decide what to do with them.
std::optional<StrokeResult> find(const StrokeSource& source, std::uint64_t key) {
    const auto known = knownStrokes().find(key);
    const auto way = known ? wayBetween(known->source, source) : std::nullopt;
    return way ? std::optional(known->result.moved(*way)) : std::nullopt;
}

}  // namespace

Path findOrMakeStroke(const StrokeSource& source, const std::function<Path()>& make) {
    const std::uint64_t key = fingerprint(source);
    if (const auto known = find(source, key)) return known->path();
    const StrokeResult made(make);
    // Counts the elements of the source too, as the entry keeps it alive.
    const std::size_t size = source.outline.elements().size() + made.elementCount();
    // Has to come before the path is asked for, which throws for a stroke that is too complex.
    // Otherwise the failure wouldn't be remembered.
    knownStrokes().store(key, {source, made}, size * sizeof(PathElement));
    return made.path();
}

std::optional<Path> findStroke(const StrokeSource& source) {
    const auto known = find(source, fingerprint(source));
    // Asking a too complex result for its path would throw, so it is turned into nothing first.
    return known && !known->isTooComplex() ? std::optional(known->path()) : std::nullopt;
}

}  // namespace zerafin
