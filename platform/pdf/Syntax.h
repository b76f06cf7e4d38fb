#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// How PDF writes its values, in files and in content alike.
namespace zerafin::pdf {

// Lenient towards stray control characters: all of them separate, like a space.
constexpr bool isSpace(char c) {
    return static_cast<unsigned char>(c) <= ' ';
}

constexpr bool isDelimiter(char c) {
    switch (c) {
        case '%':
        case '(':
        case ')':
        case '/':
        case '<':
        case '>':
        case '[':
        case ']':
        case '{':
        case '}':
            return true;
        default:
            return false;
    }
}

// Where the name, number or word that begins at the position ends.
std::size_t wordEnd(std::string_view text, std::size_t position);

// Behind the closing parenthesis of the string that opens at the position; nothing if it never
// closes.
std::optional<std::size_t> stringEnd(std::string_view text, std::size_t position);

// No exponents, no "inf", nothing too large for a double.
std::optional<double> number(std::string_view);

// A name as qpdf keeps it, with its slash and decoded, becomes text without the slash. The bytes
// are mostly, but not always, UTF-8; others are read as Latin-1, so that the text leads back to the
// name.
std::string nameText(std::string_view name);
// The names that may have this text, the likeliest first.
std::vector<std::string> nameSpellings(std::string_view text);

}  // namespace zerafin::pdf
