#pragma once

#include <optional>
#include <string>

#include "core/color/PaletteMutation.h"

namespace zerafin {

// The edits of a palette, for the document's own and for one in an editing session. They are
// refused where the palette is read-only, full, or has no such swatch.
class PaletteCommands {
  public:
    virtual ~PaletteCommands() = default;

    virtual bool applyPaletteMutation(const PaletteMutation&) = 0;

    bool replacePalette(const DocumentPalette&);
    bool newEmptyPalette(const std::string& name);
    bool makeEditablePaletteCopy(const std::optional<std::string>& name = {});
    bool renamePalette(const std::string&);
    std::optional<UUID> addSwatch(const std::string& name, const SourceColor&);
    bool editSwatch(const UUID&, const std::optional<std::string>& name,
                    const std::optional<SourceColor>& = {});
    bool deleteSwatch(const UUID&);
    bool moveSwatch(const UUID&, std::size_t index);
    std::optional<UUID> addGradientSwatch(const std::string& name, const GradientPaint&);
    bool editGradientSwatch(const UUID&, const std::optional<std::string>& name,
                            const std::optional<GradientPaint>& = {});
    bool deleteGradientSwatch(const UUID&);
    std::optional<UUID> duplicateGradientSwatch(const UUID&);
    bool moveGradientSwatch(const UUID&, std::size_t index);
    bool applyGeneratedPalette(const PaletteGeneration&, bool replace);

  protected:
    virtual const DocumentPalette& editedPalette() const = 0;
};

}  // namespace zerafin
