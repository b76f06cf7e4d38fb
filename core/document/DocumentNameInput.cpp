/*
 * Fits typed names into a byte limit without splitting characters, and gives blank ones a default
 * when they are stored.
 */
#include "core/document/DocumentNameInput.h"

#include <algorithm>

#include "platform/base/Text.h"

namespace zerafin {

std::ptrdiff_t maximumBytes(DocumentNameInput input) {
    return input == DocumentNameInput::paletteOrSwatch ? 256 : 4096;
}

std::string limited(DocumentNameInput input, std::string_view text, std::ptrdiff_t reservingBytes) {
    std::string name(text);
    // Done before measuring, so removed characters use up none of the limit.
    if (input == DocumentNameInput::paletteOrSwatch) name = removingControlCharacters(name);
    const auto budget = maximumBytes(input) - std::max<std::ptrdiff_t>(reservingBytes, 0);
    name.resize(charactersWithin(name, std::max<std::ptrdiff_t>(budget, 0)).size());
    return name;
}

std::string committed(DocumentNameInput input, std::string_view text) {
    std::string name = limited(input, text);
    // Trimming only tests for blankness; outer spaces are stored.
    return trimmed(name).empty() ? "Untitled" : name;
}

}  // namespace zerafin
