#pragma once

#include <optional>
#include <string>

#include "core/color/PaletteMutation.h"

namespace zerafin {

// The edits of a palette, for the document's own and for one in an editing session. They are
// refused where the palette is full, has no such swatch, or is read-only, as the built-in one is:
// makeEditablePaletteCopy() comes first there.
class PaletteCommands {
  public:
    virtual ~PaletteCommands() = default;

    virtual bool applyPaletteMutation(const PaletteMutation&) = 0;

    bool replacePalette(DocumentPalette);
    bool newEmptyPalette(std::string name);
    bool makeEditablePaletteCopy(std::optional<std::string> name = {});
    bool renamePalette(std::string);
    std::optional<UUID> addSwatch(std::string name, SourceColor);
    bool editSwatch(UUID, std::optional<std::string> name, std::optional<SourceColor> = {});
    bool deleteSwatch(UUID);
    bool moveSwatch(UUID, std::size_t index);
    std::optional<UUID> addGradientSwatch(std::string name, GradientPaint);
    bool editGradientSwatch(UUID, std::optional<std::string> name,
                            std::optional<GradientPaint> = {});
    bool deleteGradientSwatch(UUID);
    std::optional<UUID> duplicateGradientSwatch(UUID);
    bool moveGradientSwatch(UUID, std::size_t index);
    bool applyGeneratedPalette(PaletteGeneration, bool replace);

  protected:
    virtual const DocumentPalette& editedPalette() const = 0;
};

}  // namespace zerafin
