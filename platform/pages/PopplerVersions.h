#pragma once

#include <GfxFont.h>
#include <GlobalParams.h>
#include <Stream.h>
#include <fofi/FoFiTrueType.h>
#include <goo/gmem.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "platform/fonts/Font.h"

// Poppler's private interface changes from version to version. What differs between those that we
// build with stands here: 25.03 gives values where 22.12 has pointers to be freed.
namespace zerafin::poppler {

inline std::optional<std::string> taken(std::optional<std::string> text) {
    return text;
}
inline std::optional<std::string> taken(GooString* text) {
    const std::unique_ptr<GooString> owned(text);
    return text ? std::optional(text->toStr()) : std::nullopt;
}

inline std::vector<GlyphID> taken(const std::vector<int>& table, int) {
    return {table.begin(), table.end()};
}
inline std::vector<GlyphID> taken(int* table, int count) {
    const std::vector<GlyphID> glyphs(table, table + count);
    gfree(table);
    return glyphs;
}

inline std::optional<std::string> systemFontFile(const GfxFont& font) {
    SysFontType type;
    int number;
    return taken(globalParams->findSystemFontFile(&font, &type, &number));
}

inline std::vector<GlyphID> glyphsByCode(Gfx8BitFont& font, FoFiTrueType& file) {
    return taken(font.getCodeToGIDMap(&file), 256);
}

// A template, since only one of its ways can be compiled.
template <class TrueTypeFile>
std::vector<GlyphID> glyphsByCID(const TrueTypeFile& file) {
    int count = 0;
    if constexpr (requires { file.getCIDToGIDMap(&count); }) {
        int* const table = file.getCIDToGIDMap(&count);
        return taken(table, count);
    } else {
        return taken(file.getCIDToGIDMap(), count);
    }
}

// Calls back whenever it has looked for all objects anew. A template for the same reason.
template <class Document>
Document open(BaseStream* source, const std::function<void()>& whenRebuilt) {
    using Password = std::optional<GooString>;
    if constexpr (std::is_constructible_v<Document, BaseStream*, Password, Password, void*,
                                          std::function<void()>>)
        return Document(source, {}, {}, nullptr, whenRebuilt);
    else
        return Document(source, {}, {}, whenRebuilt);
}

}  // namespace zerafin::poppler
