#pragma once

#include <optional>
#include <string>
#include <variant>

#include "core/color/DocumentPalette.h"
#include "core/color/PaletteGenerator.h"

namespace zerafin {

// One edit of a palette: PaletteMutation{PaletteMutation::Rename{"Sea"}}.
struct PaletteMutation {
    struct Replace {
        DocumentPalette palette;
    };
    struct NewEmpty {
        std::string name;
    };
    struct DuplicatePalette {
        std::optional<std::string> name;
    };
    struct Rename {
        std::string name;
    };
    struct AddColor {
        PaletteSwatch swatch;
    };
    // Those that the palette doesn't have yet.
    struct ImportColors {
        DocumentPalette palette;
    };
    struct EditColor {
        UUID id;
        std::optional<std::string> name;
        std::optional<SourceColor> color;
    };
    struct DeleteColor {
        UUID id;
    };
    struct MoveColor {
        UUID id;
        std::size_t index;  // where it ends
    };
    struct AddGradient {
        GradientSwatch swatch;
    };
    struct EditGradient {
        UUID id;
        std::optional<std::string> name;
        std::optional<GradientPaint> gradient;
    };
    struct DeleteGradient {
        UUID id;
    };
    struct MoveGradient {
        UUID id;
        std::size_t index;
    };
    struct Generated {
        PaletteGeneration generation;
        bool replace;  // the colours, not the gradients
    };

    std::variant<Replace, NewEmpty, DuplicatePalette, Rename, AddColor, ImportColors, EditColor,
                 DeleteColor, MoveColor, AddGradient, EditGradient, DeleteGradient, MoveGradient,
                 Generated>
        change;

    struct Result {
        DocumentPalette palette;  // valid
        std::string actionName;
    };
    // Nothing when the palette can't be changed like that.
    std::optional<Result> applying(const DocumentPalette&) const;
};

// The same gradient with stops of its own.
GradientPaint withFreshStopIDs(GradientPaint);

}  // namespace zerafin
