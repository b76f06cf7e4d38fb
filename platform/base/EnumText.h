#pragma once

#include <optional>
#include <string_view>
#include <type_traits>

// The texts of an enumeration stand in one table, read in both directions. A type joins in with a
// function beside it:
//
//     constexpr std::pair<StrokeAlignment, std::string_view> strokeAlignmentTexts[] = {...};
//     constexpr const auto& enumTexts(StrokeAlignment) { return strokeAlignmentTexts; }
namespace zerafin {

template <class E>
concept TextEnum = std::is_enum_v<E> && requires(E value) {
    enumTexts(value);
};

template <TextEnum E>
constexpr std::string_view rawValue(E value) {
    for (const auto& [candidate, text] : enumTexts(value))
        if (candidate == value) return text;
    return {};
}

template <TextEnum E>
constexpr std::optional<E> fromRawValue(std::string_view text) {
    for (const auto& [value, candidate] : enumTexts(E{}))
        if (candidate == text) return value;
    return std::nullopt;
}

}  // namespace zerafin
