#include "core/model/Paint.h"

#include <algorithm>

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
    return paint->color;
}

void encode(json::Writer& out, const Paint& paint) {
    if (const auto* gradient = paint.gradient())
        return json::encodeCase(out, "gradient", *gradient);
    out.beginObject();
    out.key(caseNames[paint.index()]);
    out.beginObject();
    if (const auto* solid = paint.solid()) json::encodeFields(out, *solid);
    out.endObject();
    out.endObject();
}

void decode(const json::Value& in, Paint& paint) {
    const auto [index, payloads] = json::decodeCase(in, caseNames);
    json::decodeWithin([&, i = index] { return caseNames[i]; },
                       [&, i = index, &from = payloads] {
                           if (i == 1)
                               json::decodeFields(from, paint.emplace<SolidPaint>());
                           else if (i == 2)
                               json::decodeMember(from, "_0", paint.emplace<GradientPaint>());
                           else
                               paint = NoPaint{};
                       });
}

std::optional<GradientPaint> remappedPaint(const GradientPaint& paint, const Rect& from,
                                           const Rect& to) {
    for (const double side : {from.extentX(), from.extentY(), to.extentX(), to.extentY()})
        if (!(side > 0)) return std::nullopt;

    const Point scale{to.extentX() / from.extentX(), to.extentY() / from.extentY()};
    const auto unscaled = [&](Point p) { return Point{p.x / scale.x, p.y / scale.y}; };
    const Point offset{(to.minX() - from.minX()) / from.extentX(),
                       (to.minY() - from.minY()) / from.extentY()};
    const Point way = paint.end - paint.start;

    GradientPaint result = paint;
    result.start = unscaled(paint.start - offset);
    if (paint.kind == GradientPaint::Kind::radial) {
        result.end = result.start + unscaled(way);
        result.radialAspect = paint.radialAspect * scale.x / scale.y;
    } else {
        // Lines of one colour stay where they are. They are square to the gradient in the unit box
        // only, so its new direction is not the old one stretched.
        const Point scaled{way.x * scale.x, way.y * scale.y};
        result.end = result.start + scaled * (dot(way, way) / dot(scaled, scaled));
    }
    if (!result.isValid()) return std::nullopt;
    return result;
}

}  // namespace zerafin
