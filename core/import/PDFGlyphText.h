#pragma once

#include <optional>
#include <string>
#include <string_view>

// What the codes and glyph names of simple PDF fonts mean.
namespace zerafin {

// "StandardEncoding", "WinAnsiEncoding" or "MacRomanEncoding".
bool isBaseEncoding(std::string_view);
std::optional<std::string> baseEncodingText(int code, std::string_view encoding);
std::optional<std::string> glyphNameText(std::string_view name);

}  // namespace zerafin
