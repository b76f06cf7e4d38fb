#include "core/model/ObjectAppearance.h"

#include "platform/draw/DrawingContext.h"

namespace zerafin {

BlendMode platformBlendMode(ArtworkBlendMode mode) {
    static_assert(static_cast<int>(ArtworkBlendMode::luminosity) ==
                  static_cast<int>(BlendMode::luminosity));
    return static_cast<BlendMode>(mode);  // the same modes in the same order
}

const ObjectAppearance& ObjectAppearance::initial() {
    static const ObjectAppearance appearance{.fill = SourceColor::legacyInk};
    return appearance;
}

const ObjectAppearance& ObjectAppearance::line() {
    static const ObjectAppearance appearance{.stroke = SourceColor::legacyInk};
    return appearance;
}

ObjectAppearance ObjectAppearance::from(const StoredAppearance& stored) {
    ObjectAppearance appearance{.fill = stored.fill,
                                .stroke = stored.stroke,
                                .opacity = stored.opacity,
                                .strokeStyle = stored.strokeStyle.value_or(StrokeStyle{})};
    appearance.setBlendMode(stored.blendMode.value_or(ArtworkBlendMode::normal));
    return appearance;
}

void ObjectAppearance::setBlendMode(ArtworkBlendMode mode) {
    storedBlendMode.reset();
    if (mode != ArtworkBlendMode::normal) storedBlendMode = mode;
}

std::vector<SourceColor> ObjectAppearance::colors() const {
    auto colors = fill.colors();
    for (auto& color : stroke.colors()) colors.push_back(std::move(color));
    return colors;
}

bool ObjectAppearance::isValid() const {
    return fill.isUsable() && stroke.isUsable() && strokeStyle.isValid() && opacity >= 0 &&
           opacity <= 1;
}

bool ObjectAppearance::hasValidSwatchLinks(const DocumentPalette& palette) const {
    return fill.hasValidSwatchLink(palette.swatches) && stroke.hasValidSwatchLink(palette.swatches);
}

std::optional<ObjectAppearance> ObjectAppearance::mappingGradients(
    const Rect& from, const Rect& to, const AffineTransform& placement) const {
    ObjectAppearance result = *this;
    if (from == to && placement.isIdentity()) return result;
    for (Paint* paint : {&result.fill, &result.stroke}) {
        const auto* gradient = paint->gradient();
        if (!gradient) continue;
        const auto mapped = remappedPaint(*gradient, from, to, placement);
        if (!mapped) return std::nullopt;
        *paint = *mapped;
    }
    return result;
}

StoredAppearance StoredAppearance::from(const ObjectAppearance& appearance) {
    return {.fill = appearance.fill,
            .stroke = appearance.stroke,
            .opacity = appearance.opacity,
            .strokeStyle = appearance.strokeStyle,
            .blendMode = appearance.storedBlendMode,
            .hasLinePlacement = true};
}

void encode(json::Writer& out, const ObjectAppearance& appearance) {
    encode(out, StoredAppearance::from(appearance));
}

void decode(const json::Value& in, ObjectAppearance& appearance) {
    StoredAppearance stored;
    decode(in, stored);
    appearance = ObjectAppearance::from(stored);
}

void decode(const json::Value& in, StoredAppearance& appearance) {
    json::decodeFields(in, appearance);
    appearance.hasLinePlacement =
        appearance.strokeStyle && in.member("strokeStyle").find("usesLegacyLinePlacement");
}

}  // namespace zerafin
