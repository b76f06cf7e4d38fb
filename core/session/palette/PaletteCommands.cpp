/*
 * Wraps each change to the palette, its swatches and its gradient swatches in a PaletteMutation
 * and passes it to applyPaletteMutation, which decides whether it is carried out. Nothing is
 * altered here directly, so a refusal shows only in the result: false, or no id where a new swatch
 * was asked for.
 */
#include "core/session/palette/PaletteCommands.h"

#include <utility>

#include "platform/base/FindByID.h"

namespace zerafin {

bool PaletteCommands::replacePalette(DocumentPalette palette) {
    return applyPaletteMutation({PaletteMutation::Replace{std::move(palette)}});
}

bool PaletteCommands::newEmptyPalette(std::string name) {
    return applyPaletteMutation({PaletteMutation::NewEmpty{std::move(name)}});
}

bool PaletteCommands::makeEditablePaletteCopy(std::optional<std::string> name) {
    return applyPaletteMutation({PaletteMutation::DuplicatePalette{std::move(name)}});
}

bool PaletteCommands::renamePalette(std::string name) {
    return applyPaletteMutation({PaletteMutation::Rename{std::move(name)}});
}

// The id is made here and not by the mutation, so that it can be returned once the swatch has been
// accepted.
std::optional<UUID> PaletteCommands::addSwatch(std::string name, SourceColor color) {
    const PaletteSwatch swatch{UUID::random(), std::move(name), std::move(color)};
    if (!applyPaletteMutation({PaletteMutation::AddColor{swatch}})) return std::nullopt;
    return swatch.id;
}

// Either part may be absent, so a name or a colour can be passed on its own.
bool PaletteCommands::editSwatch(UUID id, std::optional<std::string> name,
                                 std::optional<SourceColor> color) {
    return applyPaletteMutation(
        {PaletteMutation::EditColor{id, std::move(name), std::move(color)}});
}

bool PaletteCommands::deleteSwatch(UUID id) {
    return applyPaletteMutation({PaletteMutation::DeleteColor{id}});
}

bool PaletteCommands::moveSwatch(UUID id, std::size_t index) {
    return applyPaletteMutation({PaletteMutation::MoveColor{id, index}});
}

std::optional<UUID> PaletteCommands::addGradientSwatch(std::string name, GradientPaint gradient) {
    const GradientSwatch swatch{UUID::random(), std::move(name), std::move(gradient)};
    if (!applyPaletteMutation({PaletteMutation::AddGradient{swatch}})) return std::nullopt;
    return swatch.id;
}

bool PaletteCommands::editGradientSwatch(UUID id, std::optional<std::string> name,
                                         std::optional<GradientPaint> gradient) {
    return applyPaletteMutation(
        {PaletteMutation::EditGradient{id, std::move(name), std::move(gradient)}});
}

bool PaletteCommands::deleteGradientSwatch(UUID id) {
    return applyPaletteMutation({PaletteMutation::DeleteGradient{id}});
}

// Copies by way of addGradientSwatch, which gives the swatch a new id. The stops need fresh ids as
// well, or the two gradients would share them. The name is kept as it is, and an unknown id adds
// nothing.
std::optional<UUID> PaletteCommands::duplicateGradientSwatch(UUID id) {
    const auto* original = findByID(editedPalette().gradientSwatches, id);
    if (!original) return std::nullopt;
    return addGradientSwatch(original->name, withFreshStopIDs(original->gradient));
}

bool PaletteCommands::moveGradientSwatch(UUID id, std::size_t index) {
    return applyPaletteMutation({PaletteMutation::MoveGradient{id, index}});
}

// Whether the generated colours replace the present ones is passed on with them, for the mutation
// to act on.
bool PaletteCommands::applyGeneratedPalette(PaletteGeneration generation, bool replace) {
    return applyPaletteMutation({PaletteMutation::Generated{std::move(generation), replace}});
}

}  // namespace zerafin
