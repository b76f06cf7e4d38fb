#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace zerafin {

// The rules for names that people type for things inside a document.
enum class DocumentNameInput {
    artboardOrLayer,
    paletteOrSwatch,  // shorter, and without control characters
};

std::ptrdiff_t maximumBytes(DocumentNameInput);

// Cut between characters to fit into the limit less the reserved bytes, for typing.
std::string limited(DocumentNameInput, std::string_view, std::ptrdiff_t reservingBytes = 0);

// The name to store: never blank.
std::string committed(DocumentNameInput, std::string_view);

}  // namespace zerafin
