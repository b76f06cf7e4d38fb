#include "core/session/palette/PaletteCommands.h"

#include "platform/base/FindByID.h"

namespace zerafin {

bool PaletteCommands::replacePalette(const DocumentPalette& palette) {
    return applyPaletteMutation({PaletteMutation::Replace{palette}});
}

bool PaletteCommands::newEmptyPalette(const std::string& name) {
    return applyPaletteMutation({PaletteMutation::NewEmpty{name}});
}

bool PaletteCommands::makeEditablePaletteCopy(const std::optional<std::string>& name) {
    return applyPaletteMutation({PaletteMutation::DuplicatePalette{name}});
}

bool PaletteCommands::renamePalette(const std::string& name) {
    return applyPaletteMutation({PaletteMutation::Rename{name}});
}

std::optional<UUID> PaletteCommands::addSwatch(const std::string& name, const SourceColor& color) {
    const PaletteSwatch swatch{UUID::random(), name, color};
    if (!applyPaletteMutation({PaletteMutation::AddColor{swatch}})) return std::nullopt;
    return swatch.id;
}

bool PaletteCommands::editSwatch(const UUID& id, const std::optional<std::string>& name,
                                 const std::optional<SourceColor>& color) {
    return applyPaletteMutation({PaletteMutation::EditColor{id, name, color}});
}

bool PaletteCommands::deleteSwatch(const UUID& id) {
    return applyPaletteMutation({PaletteMutation::DeleteColor{id}});
}

bool PaletteCommands::moveSwatch(const UUID& id, std::size_t index) {
    return applyPaletteMutation({PaletteMutation::MoveColor{id, index}});
}

std::optional<UUID> PaletteCommands::addGradientSwatch(const std::string& name,
                                                       const GradientPaint& gradient) {
    const GradientSwatch swatch{UUID::random(), name, gradient};
    if (!applyPaletteMutation({PaletteMutation::AddGradient{swatch}})) return std::nullopt;
    return swatch.id;
}

bool PaletteCommands::editGradientSwatch(const UUID& id, const std::optional<std::string>& name,
                                         const std::optional<GradientPaint>& gradient) {
    return applyPaletteMutation({PaletteMutation::EditGradient{id, name, gradient}});
}

bool PaletteCommands::deleteGradientSwatch(const UUID& id) {
    return applyPaletteMutation({PaletteMutation::DeleteGradient{id}});
}

std::optional<UUID> PaletteCommands::duplicateGradientSwatch(const UUID& id) {
    const auto* original = findByID(editedPalette().gradientSwatches, id);
    if (!original) return std::nullopt;
    return addGradientSwatch(original->name, withFreshStopIDs(original->gradient));
}

bool PaletteCommands::moveGradientSwatch(const UUID& id, std::size_t index) {
    return applyPaletteMutation({PaletteMutation::MoveGradient{id, index}});
}

bool PaletteCommands::applyGeneratedPalette(const PaletteGeneration& generation, bool replace) {
    return applyPaletteMutation({PaletteMutation::Generated{generation, replace}});
}

}  // namespace zerafin
