/*
 * Applies one edit to a copy of a palette and hands back the copy with a name for the action, or
 * nothing. PaletteMutation::applying first turns away edits of a read-only palette, then lets
 * Editor carry out the alternative held by the variant, and last checks the whole palette for
 * validity. Editor may therefore stop halfway and return false, since the half-changed copy is
 * dropped. Swatches of colours and gradients share the same list helpers, which find their entries
 * by id.
 */
#include "core/color/PaletteMutation.h"

#include <algorithm>

namespace zerafin {

namespace {

// Holds for each list on its own: append compares it with the size of the list it is given.
constexpr std::size_t maximumSwatches = DocumentPalette::maximumSwatches;

// Equal to the eye: the ids of the stops don't count.
bool lookAlike(GradientPaint a, GradientPaint b) {
    // With the same id set on all stops of both, the comparison below is left with what can be
    // seen.
    for (auto* gradient : {&a, &b})
        for (auto& stop : gradient->stops.edit()) stop.id = {};
    return a == b;
}

template <class Swatch>
bool append(SharedList<Swatch>& list, Swatch swatch) {
    if (list.size() >= maximumSwatches) return false;
    list.push_back(std::move(swatch));
    return true;
}

template <class Swatch, class Edit>
bool edit(SharedList<Swatch>& list, const UUID& id, Edit change) {
    const auto found = std::ranges::find(list, id, &Swatch::id);
    if (found == list.end()) return false;
    // The place is kept as a number because the change goes through the list that edit() returns,
    // and found need not point into that one.
    const auto position = found - list.begin();
    change(list.edit()[position]);
    return true;
}

template <class Swatch>
bool remove(SharedList<Swatch>& list, const UUID& id) {
    // False when no swatch had the id, which makes the deletion fail instead of passing as an edit
    // without effect.
    return std::erase_if(list.edit(), [&](const auto& swatch) { return swatch.id == id; }) > 0;
}

template <class Swatch>
bool move(SharedList<Swatch>& list, const UUID& id, std::size_t index) {
    const auto found = std::ranges::find(list, id, &Swatch::id);
    // The index counts in the finished list, so the last one allowed is size - 1. Moving R in RGB
    // to 2 leaves GB after the removal, and inserting at 2 gives GBR.
    if (found == list.end() || index >= list.size()) return false;
    // A copy, because remove erases the swatch that found points to.
    const Swatch moved = *found;
    remove(list, id);
    auto& rest = list.edit();
    rest.insert(rest.begin() + index, moved);
    return true;
}

// Makes the changes. Each answers whether it was possible.
struct Editor {
    DocumentPalette& palette;
    std::string& actionName;

    bool operator()(const PaletteMutation::Replace& change) {
        actionName = "Choose Palette";
        palette = change.palette;
        return true;
    }
    bool operator()(const PaletteMutation::NewEmpty& change) {
        actionName = "New Palette";
        // Everything but the name falls back to its default, so nothing of the former palette
        // stays.
        palette = {.name = change.name};
        return true;
    }
    bool operator()(const PaletteMutation::DuplicatePalette& change) {
        actionName = "Duplicate Palette";
        palette = palette.editableCopy(change.name);
        return true;
    }
    bool operator()(const PaletteMutation::Rename& change) {
        actionName = "Rename Palette";
        palette.name = change.name;
        return true;
    }
    bool operator()(const PaletteMutation::AddColor& change) {
        actionName = "Add Palette Color";
        return append(palette.swatches, change.swatch);
    }
    bool operator()(const PaletteMutation::ImportColors& change) {
        actionName = "Import Colors";
        // Only the colour decides whether a swatch is known, not its name or id. Swatches added
        // here are compared too, so a colour that occurs twice in the import arrives once. A full
        // palette fails only when a new colour turns up.
        for (const auto& swatch : change.palette.swatches) {
            const auto hasColor = [&](const auto& own) { return own.color == swatch.color; };
            if (std::ranges::none_of(palette.swatches, hasColor) &&
                !append(palette.swatches, {UUID::random(), swatch.name, swatch.color}))
                return false;
        }
        for (const auto& swatch : change.palette.gradientSwatches) {
            const auto looksAlike = [&](const auto& own) {
                return lookAlike(own.gradient, swatch.gradient);
            };
            // The copy gets new ids for itself and its stops, so that it shares none with the
            // palette it came from.
            if (std::ranges::none_of(palette.gradientSwatches, looksAlike) &&
                !append(palette.gradientSwatches,
                        {UUID::random(), swatch.name, withFreshStopIDs(swatch.gradient)}))
                return false;
        }
        return true;
    }
    bool operator()(const PaletteMutation::EditColor& change) {
        // A change of colour gives the action its name even when the swatch is renamed as well.
        actionName = change.color ? "Edit Swatch Color" : "Rename Swatch";
        return edit(palette.swatches, change.id, [&](auto& swatch) {
            if (change.name) swatch.name = *change.name;
            if (change.color) swatch.color = *change.color;
        });
    }
    bool operator()(const PaletteMutation::DeleteColor& change) {
        actionName = "Delete Palette Color";
        return remove(palette.swatches, change.id);
    }
    bool operator()(const PaletteMutation::MoveColor& change) {
        actionName = "Reorder Swatches";
        return move(palette.swatches, change.id, change.index);
    }
    bool operator()(const PaletteMutation::AddGradient& change) {
        actionName = "Add Gradient Swatch";
        return append(palette.gradientSwatches, change.swatch);
    }
    bool operator()(const PaletteMutation::EditGradient& change) {
        actionName = "Edit Gradient Swatch";
        return edit(palette.gradientSwatches, change.id, [&](auto& swatch) {
            if (change.name) swatch.name = *change.name;
            if (change.gradient) swatch.gradient = *change.gradient;
        });
    }
    bool operator()(const PaletteMutation::DeleteGradient& change) {
        actionName = "Delete Gradient Swatch";
        return remove(palette.gradientSwatches, change.id);
    }
    bool operator()(const PaletteMutation::MoveGradient& change) {
        actionName = "Reorder Gradient Swatches";
        return move(palette.gradientSwatches, change.id, change.index);
    }
    bool operator()(const PaletteMutation::Generated& change) {
        actionName = change.replace ? "Replace Palette Colors" : "Append Generated Colors";
        const auto& colors = change.generation.colors;
        // Has to come before the numbering below: replacing starts again at "Generated 1", while
        // appending to three swatches goes on with "Generated 4".
        if (change.replace) palette.swatches = {};
        // Stricter than isValid, which lets an OKLCH hue go far beyond one turn. Here 359.9 passes
        // and 360 doesn't.
        const bool areUsable = std::ranges::all_of(colors, [](const SourceColor& color) {
            return color.space == SourceColor::Space::oklch && color.isValid() &&
                   color.components[2] >= 0 && color.components[2] < 360;
        });
        // all_of is true for an empty list, so that case needs its own test.
        if (colors.empty() || colors.size() > PaletteGenerator::maximumCount || !areUsable)
            return false;
        for (const auto& color : colors) {
            const auto number = std::to_string(palette.swatches.size() + 1);
            // Appending may reach the limit partway; the colours added until then go away with the
            // copy.
            if (!append(palette.swatches, {UUID::random(), "Generated " + number, color}))
                return false;
        }
        return true;
    }
};

}  // namespace

std::optional<PaletteMutation::Result> PaletteMutation::applying(
    const DocumentPalette& palette) const {
    // These three put another palette in the place of the old one instead of editing it, so they
    // work on a read-only palette too.
    const bool needsEditable = !std::holds_alternative<Replace>(change) &&
                               !std::holds_alternative<NewEmpty>(change) &&
                               !std::holds_alternative<DuplicatePalette>(change);
    if (needsEditable && palette.isReadOnly()) return std::nullopt;
    // Editor holds references into this result, so it fills in the palette and the action name
    // directly.
    Result result{palette, {}};
    // The helpers check little more than ids, indices and sizes. Whatever else makes a palette
    // invalid is caught here, after the edit.
    if (!std::visit(Editor{result.palette, result.actionName}, change) || !result.palette.isValid())
        return std::nullopt;
    return result;
}

GradientPaint withFreshStopIDs(GradientPaint gradient) {
    for (auto& stop : gradient.stops.edit()) stop.id = UUID::random();
    return gradient;
}

}  // namespace zerafin
