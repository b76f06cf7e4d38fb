/*
 * Reduces an object to thin lines: its path in board coordinates, a colour that shows on the
 * background, and a caption where editing is limited. Drawing uses the same path that callers can
 * ask for, so what is seen and what is hit agree. The zoom is handed on so that lines keep their
 * size on the screen.
 */
#include "core/render/ArtworkOutline.h"

namespace zerafin {

Path ArtworkOutline::path(const DrawingGeometry& geometry, const ObjectTransform& transform) {
    const auto local = [&] {
        if (const auto* compound = geometry.as<CompoundPath>())
            return compound->cachedPaths().outline;
        // A line is shown from end to end, whatever its thickness.
        const auto* line = geometry.as<LineGeometry>();
        if (!line) return geometry.path();
        PathBuilder ends;
        ends.move(line->start.position);
        ends.line(line->end.position);
        return ends.build();
    };
    // A path that can't be transformed becomes empty, so nothing of it is drawn or hit.
    return local().transformed(transform.affine()).value_or(Path());
}

Path ArtworkOutline::path(const DrawingObject& object) {
    return path(object.geometry, object.transform);
}

Color ArtworkOutline::color(const SourceColor& background) {
    constexpr double middle = 0.179;
    // A colour that can't be converted counts as white and gets black lines. Pure linear green, at
    // 0.7152, also gets black, and pure blue, at 0.0722, white.
    const auto linear = background.converted(SourceColor::Space::linearSRGB);
    const double luminance =
        linear ? 0.2126 * linear->red() + 0.7152 * linear->green() + 0.0722 * linear->blue() : 1;
    return {ColorSpace::genericGray(), {luminance > middle ? 0.0 : 1.0}};
}

std::optional<std::string_view> ArtworkOutline::limitation(const DrawingObject& object) {
    if (object.geometry.is<ReferenceImage>())
        return "Reference Image — move, resize and opacity only";
    if (object.geometry.is<PreservedPDF>())
        return "Preserved PDF — bounds only; internal artwork is not editable";
    const auto* text = object.geometry.as<NativeText>();
    if (text && text->hasGlyphsWithoutOutlines()) return missingOutlinesCaption;
    return std::nullopt;
}

void ArtworkOutline::draw(const DrawingObject& object, double zoom, DrawingContext& context,
                          const Color& color) {
    if (object.geometry.is<PreservedPDF>())
        drawFrame(path(object), zoom, context, color);
    else
        drawPath(path(object), zoom, context, color);

    const auto caption = limitation(object);
    if (!caption) return;
    const Rect bounds = object.bounds();
    drawFrame(Path::rectangle(bounds), zoom, context, color);
    // Below a text, the caption leaves the letters in view.
    drawCaption(
        *caption,
        object.geometry.is<NativeText>() ? captionPlaceBelow(bounds, zoom) : bounds.origin(), zoom,
        context);
}

}  // namespace zerafin
