/*
 * Reads one value at a time for display, either from the settings of a tool or from a list of
 * objects. Where settings are present they win and the objects are not looked at. Otherwise the
 * objects are compared one after another, and the result is empty as soon as two differ or when
 * there are none. Lines need their own path for fill and for weight, since they have no fill and
 * keep their thickness in the geometry.
 */
#include "core/session/appearance/AppearanceTargets.h"

#include <algorithm>

#include "core/session/appearance/AppearanceEdit.h"

namespace zerafin {

namespace {

// The value that all have in common.
template <class List, class Read>
auto commonValue(const List& list, Read read) {
    // The call to front() is only inspected for its type and doesn't run, so an empty list is
    // fine. Decay makes the optional hold a copy.
    std::optional<std::decay_t<decltype(read(list.front()))>> common;
    for (const auto& element : list) {
        const auto& value = read(element);
        // The first element sets the value and the later ones must equal it: 0.5, 0.5, 1 ends
        // empty at the third.
        if (!common)
            common = value;
        else if (!(*common == value))
            return decltype(common)();
    }
    return common;
}

}  // namespace

template <class Read>
auto AppearanceTargets::common(Read read) const {
    if (remembered) return std::optional(read((*remembered)[tool]));
    return commonValue(objects,
                       [&](const DrawingObject& object) { return read(object.appearance); });
}

bool AppearanceTargets::supportsFill() const {
    if (remembered) return tool != EditorTool::line;
    // One object that can take a fill is enough, so a rectangle selected with a line still gives
    // true.
    return std::ranges::any_of(objects, [](const auto& object) {
        return object.supportsPaintEditing() && !object.geometry.template is<LineGeometry>();
    });
}

std::optional<Paint> AppearanceTargets::paint(PaintChannel channel) const {
    if (channel == PaintChannel::stroke)
        return common([](const auto& appearance) { return appearance.stroke; });
    if (remembered) return (*remembered)[tool].fill;
    // Lines are left out so that they don't blur the answer: a red rectangle and a line show red.
    // With lines alone the list is empty, and so is the result.
    return commonValue(objects.filtered([](const auto& object) {
        return !object.geometry.template is<LineGeometry>();
    }),
                       [](const DrawingObject& object) { return object.appearance.fill; });
}

std::optional<double> AppearanceTargets::opacity() const {
    return common([](const auto& appearance) { return appearance.opacity; });
}

std::optional<ArtworkBlendMode> AppearanceTargets::blendMode() const {
    return common([](const auto& appearance) { return appearance.blendMode(); });
}

std::optional<double> AppearanceTargets::strokeValue(StrokeField field) const {
    // Dash and gap come out as stored, even for a solid stroke. Weight can't use common(), which
    // passes on the appearance but not the geometry.
    if (field != StrokeField::weight)
        return common([&](const auto& appearance) {
            const StrokeStyle& style = appearance.strokeStyle;
            return field == StrokeField::dash ? style.dash : style.gap;
        });
    if (remembered)
        return tool == EditorTool::line ? remembered->lineThickness
                                        : (*remembered)[tool].strokeStyle.weight;
    return commonValue(objects, [](const DrawingObject& object) {
        const auto* line = object.geometry.as<LineGeometry>();
        return line ? line->thickness : object.appearance.strokeStyle.weight;
    });
}

std::optional<double> AppearanceTargets::strokePatternValue(StrokeField field) const {
    if (field == StrokeField::weight) return std::nullopt;
    return common(
        [&](const auto& appearance) { return patternValue(appearance.strokeStyle, field); });
}

std::optional<StrokeAlignment> AppearanceTargets::strokeAlignment() const {
    return common([](const auto& appearance) { return appearance.strokeStyle.alignment; });
}

std::optional<bool> AppearanceTargets::strokeDashed() const {
    return common([](const auto& appearance) { return appearance.strokeStyle.isDashed; });
}

}  // namespace zerafin
