/*
 * Answers questions about a paint, keeps solid colours in step with their swatches, stores paints
 * as JSON and carries gradients from one box to another. The work branches on which case the
 * variant holds, with an empty paint as the one that has no colours and is still usable. Stored
 * paints are objects with a single key that names the case, and the position of a name must match
 * the variant's index for writing and reading to agree. Gradient points are in the unit box of the
 * area, which is why a new box needs new points.
 */
#include "core/model/Paint.h"

#include <algorithm>
#include <cmath>

#include "platform/json/CaseCoding.h"

namespace zerafin {

namespace {

constexpr std::string_view caseNames[] = {"none", "solid",
                                          "gradient"};  // in the order of the variant

}  // namespace

bool Paint::isUsable() const {
    if (const auto* paint = solid()) return paint->color.isValid();
    return !gradient() || gradient()->isValid();
}

std::vector<SourceColor> Paint::colors() const {
    if (const auto* paint = solid()) return {paint->color};
    std::vector<SourceColor> colors;
    if (gradient())
        for (const auto& stop : gradient()->stops) colors.push_back(stop.color);
    return colors;
}

double Paint::maximumAlpha() const {
    double alpha = 0;
    for (const auto& color : colors()) alpha = std::max(alpha, color.alpha);
    return alpha;
}

// A link to a swatch that isn't in the list is invalid, as is one whose colour has drifted from
// it. Paints without a link pass.
bool Paint::hasValidSwatchLink(std::span<const PaletteSwatch> swatches) const {
    const auto* paint = solid();
    if (!paint || !paint->swatchID) return true;
    return std::any_of(swatches.begin(), swatches.end(), [&](const PaletteSwatch& swatch) {
        return swatch.id == *paint->swatchID && swatch.color == paint->color;
    });
}

Paint Paint::resolvingSwatch(const DocumentPalette& palette) const {
    const auto* paint = solid();
    if (!paint || !paint->swatchID) return *this;
    for (const auto& swatch : palette.swatches)
        if (swatch.id == *paint->swatchID) return SolidPaint{swatch.color, swatch.id};
    // The conversion from a bare colour makes a SolidPaint without a swatch ID, which is what
    // drops the link.
    return paint->color;
}

void encode(json::Writer& out, const Paint& paint) {
    if (const auto* gradient = paint.gradient())
        return json::encodeCase(out, "gradient", *gradient);
    out.beginObject();
    out.key(caseNames[paint.index()]);
    out.beginObject();
    // The fields of a solid paint are themselves called "_0" and "_1", so they go straight into
    // the case's object. An empty paint leaves that object empty.
    if (const auto* solid = paint.solid()) json::encodeFields(out, *solid);
    out.endObject();
    out.endObject();
}

void decode(const json::Value& in, Paint& paint) {
    const auto [index, payloads] = json::decodeCase(in, caseNames);
    json::decodeWithin([&, i = index] { return caseNames[i]; },
                       [&, i = index, &from = payloads] {
                           // The numbers are positions in caseNames. The new case is put into the
                           // paint first and its members are then read in place.
                           if (i == 1)
                               json::decodeFields(from, paint.emplace<SolidPaint>());
                           else if (i == 2)
                               json::decodeMember(from, "_0", paint.emplace<GradientPaint>());
                           else
                               paint = NoPaint{};
                       });
}

std::optional<GradientPaint> remappedPaint(const GradientPaint& paint, const Rect& from,
                                           const Rect& to, const AffineTransform& placement) {
    for (const double side : {from.extentX(), from.extentY(), to.extentX(), to.extentY()})
        if (!(side > 0)) return std::nullopt;

    // From one unit box to the other, and back without the offset.
    const auto unitBox = [](const Rect& box) {
        return AffineTransform{box.extentX(), 0, 0, box.extentY(), box.minX(), box.minY()};
    };
    // Leads from the old unit box to the old box, through the placement, and from there into the
    // new unit box.
    const AffineTransform map =
        unitBox(from).concatenating(placement).concatenating(unitBox(to).inverted());
    const AffineTransform back = map.inverted();
    const Point way = paint.end - paint.start;

    GradientPaint result = paint;
    result.start = map.apply(paint.start);
    if (paint.kind == GradientPaint::Kind::radial) {
        // Where the new axes lie in the circle that the old ellipses are stretched from.
        const Point x{back.a, back.b / paint.radialAspect}, y{back.c, back.d / paint.radialAspect};
        // With slanted axes the distance would have a mixed term in x and y, which a single aspect
        // can't express. The limit is relative to the lengths, so the size of the boxes doesn't
        // matter.
        if (std::abs(dot(x, y)) > 1e-9 * length(x) * length(y)) return std::nullopt;
        result.end = result.start + map.applyLinear(way);
        // If the map doubles x and the aspect was 1, x is (0.5, 0) and y is (0, 1), so the new
        // aspect is 0.5: the ellipse is half as high as it is wide.
        result.radialAspect = length(x) / length(y);
    } else {
        // Lines of one colour stay where they are. They are square to the gradient in the unit box
        // only, so its new direction is not the old one mapped.
        const Point across{dot(way, {back.a, back.b}), dot(way, {back.c, back.d})};
        // The factor keeps the end colour on the line through the mapped end. If the map doubles
        // x, a way of (1, 1) gives across (0.5, 1) and the factor 2 / 1.25 = 1.6, so the new way
        // is (0.8, 1.6). The mapped old end (2, 1) still has the parameter (1.6 + 1.6) / 3.2 = 1.
        result.end = result.start + across * (dot(way, way) / dot(across, across));
    }
    // Both ends and the aspect are new here, so they can lie beyond the limits even if the old
    // paint was within them.
    if (!result.isValid()) return std::nullopt;
    return result;
}

}  // namespace zerafin
