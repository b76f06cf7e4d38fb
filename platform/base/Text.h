#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// Questions about UTF-8 text. What a person counts as one character is a grapheme cluster.
namespace zerafin {

bool isUTF8(std::string_view);
// Bytes that are no UTF-8 become U+FFFD.
std::string repairedUTF8(std::string_view);

std::size_t characterCount(std::string_view);
std::string_view firstCharacters(std::string_view, std::size_t count);
// As many whole characters from the front as fit into a number of bytes.
std::string_view charactersWithin(std::string_view, std::size_t maximumBytes);
std::size_t utf16Length(std::string_view);

// Without white space and line breaks (the tabulator among them) at both ends.
std::string_view trimmed(std::string_view);

// The pieces between ASCII white space.
std::vector<std::string_view> words(std::string_view);

// General categories Cc and Cf.
bool containsControlCharacters(std::string_view);
std::string removingControlCharacters(std::string_view);
std::string replacingControlCharacters(std::string_view, std::string_view replacement);

bool isASCII(std::string_view);
std::string asciiLowercased(std::string_view);
int hexDigit(char);  // its value in either case, -1 for other characters

std::u16string utf16(std::string_view);
std::string utf8(std::u16string_view);  // lone surrogates become U+FFFD

}  // namespace zerafin
