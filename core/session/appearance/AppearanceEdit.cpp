/*
 * Builds changes of appearance as pairs of closures: one alters a drawing object, the other the
 * settings that a tool remembers, so a single value can go to both. The factories capture their
 * arguments by value, so an edit can be kept and run on many targets. They write what they are
 * given without checking ranges; the colour picker does that before and after it runs them. The
 * functions at the end work out the dash that a field shows and the tool that belongs to a
 * geometry.
 */
#include "core/session/appearance/AppearanceEdit.h"

namespace zerafin {

// Serves both targets with one closure. Whether it is a line comes from the geometry for an
// object, and from the tool for remembered settings.
AppearanceEdit::AppearanceEdit(std::function<void(ObjectAppearance&, bool)> change)
    : changeObject([change](DrawingObject& object) {
          change(object.appearance, object.geometry.is<LineGeometry>());
      }),
      changeRemembered([change](DrawingToolSettings& settings, EditorTool tool) {
          change(settings[tool], tool == EditorTool::line);
      }) {}

AppearanceEdit::AppearanceEdit(
    std::function<void(DrawingObject&)> changeObject,
    std::function<void(DrawingToolSettings&, EditorTool)> changeRemembered)
    : changeObject(std::move(changeObject)), changeRemembered(std::move(changeRemembered)) {}

AppearanceEdit AppearanceEdit::paint(PaintChannel channel, const Paint& paint) {
    return {[=](ObjectAppearance& appearance, bool isLine) {
        // A fill meant for a line is dropped without an error, so a mixed selection can be painted
        // in one go.
        if (channel == PaintChannel::stroke || !isLine) paintOn(appearance, channel) = paint;
    }};
}

AppearanceEdit AppearanceEdit::opacity(double percent) {
    // Stored as a fraction: 25 becomes 0.25.
    return {[=](ObjectAppearance& appearance, bool) { appearance.opacity = percent / 100; }};
}

AppearanceEdit AppearanceEdit::strokeWeight(double weight) {
    return {[=](DrawingObject& object) {
                if (const auto* line = object.geometry.as<LineGeometry>()) {
                    // The geometry is only readable through this pointer, so a copy is changed and
                    // put back whole. The weight in the line's stroke style stays as it was.
                    LineGeometry thicker = *line;
                    thicker.thickness = weight;
                    object.geometry = thicker;
                    return;
                }
                object.appearance.strokeStyle.weight = weight;
                // The lines inside a compound path carry their own thickness, so they have to
                // follow the weight of the style.
                const auto* compound = object.geometry.as<CompoundPath>();
                if (!compound || compound->lines.empty()) return;
                CompoundPath thicker = *compound;
                for (auto& line : thicker.lines.edit()) line.thickness = weight;
                object.geometry = std::move(thicker);
            },
            [=](DrawingToolSettings& settings, EditorTool tool) {
                if (tool == EditorTool::line)
                    settings.lineThickness = weight;
                else
                    settings[tool].strokeStyle.weight = weight;
            }};
}

AppearanceEdit AppearanceEdit::strokeAlignment(StrokeAlignment alignment) {
    return {[=](ObjectAppearance& appearance, bool) {
        appearance.strokeStyle.alignment = alignment;
        appearance.strokeStyle.usesLegacyLinePlacement = false;
    }};
}

AppearanceEdit AppearanceEdit::strokeDashed(bool dashed) {
    return {[=](ObjectAppearance& appearance, bool) { appearance.strokeStyle.isDashed = dashed; }};
}

AppearanceEdit AppearanceEdit::strokeValue(StrokeField field, double value) {
    return {[=](ObjectAppearance& appearance, bool) {
        (field == StrokeField::dash ? appearance.strokeStyle.dash : appearance.strokeStyle.gap) =
            value;
    }};
}

AppearanceEdit AppearanceEdit::strokePatternValue(StrokeField field, double value) {
    return {[=](ObjectAppearance& appearance, bool) {
        StrokeStyle& style = appearance.strokeStyle;
        // Must come before the other two assignments, because patternValue reads the old gap and
        // the old dashed flag. A solid 8/8 stroke given a gap of 4 shows a dash of 0, so it
        // becomes 0/4 and stays solid.
        style.dash = field == StrokeField::dash ? value : patternValue(style, StrokeField::dash);
        if (field == StrokeField::gap) style.gap = value;
        style.isDashed = style.dash > 0 && style.gap > 0;
    }};
}

double patternValue(const StrokeStyle& style, StrokeField field) {
    if (field == StrokeField::gap) return style.gap;
    // Zero stands in only where a solid stroke has both parts stored. If the gap is already zero,
    // the stored dash is shown.
    return !style.isDashed && style.dash > 0 && style.gap > 0 ? 0 : style.dash;
}

std::optional<EditorTool> toolFor(const DrawingGeometry& geometry) {
    if (geometry.is<ReferenceImage>() || geometry.is<PreservedPDF>()) return std::nullopt;
    if (geometry.is<NativeText>()) return EditorTool::text;
    if (geometry.cornerRadius()) return EditorTool::rectangle;
    if (geometry.is<EllipseGeometry>()) return EditorTool::ellipse;
    if (geometry.is<LineGeometry>()) return EditorTool::line;
    // Whatever matched nothing above counts as pen artwork.
    return EditorTool::pen;
}

}  // namespace zerafin
