/*
 * Reads the texts of a release as numbers each time a question is asked and compares those. Both
 * parsers return nothing for text they can't read, and isValid, isNewer and supports turn that
 * into false. Arrays and optionals compare in order, which puts major before minor before patch.
 */
#include "core/base/AppRelease.h"

#include <charconv>
#include <optional>

namespace zerafin {

namespace {

// Digits with or without a sign.
std::optional<std::int64_t> wholeNumber(std::string_view text) {
    // from_chars takes a minus but no plus, so one plus is dropped here. "+-1" keeps its plus and
    // fails, or it would pass as -1.
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    std::int64_t value = 0;
    const char* const end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value);
    return error == std::errc() && stop == end ? std::optional(value) : std::nullopt;
}

std::optional<AppRelease::Numbers> versionNumbers(std::string_view text) {
    AppRelease::Numbers numbers{};
    // wholeNumber would accept signs, and "2.-1" is no version.
    if (text.find_first_of("+-") != text.npos) return std::nullopt;
    for (auto& number : numbers) {
        const auto point = text.find('.');
        const auto value = wholeNumber(text.substr(0, point));
        if (!value) return std::nullopt;
        number = *value;
        // "2.1" ends here as {2, 1, 0}.
        if (point == text.npos) return numbers;
        text.remove_prefix(point + 1);
    }
    return std::nullopt;  // a fourth number
}

}  // namespace

bool AppRelease::isValid() const {
    // An empty optional compares less than 0, so an unreadable build fails too.
    return versionNumbers(version) && versionNumbers(minimumOS) && wholeNumber(build) > 0;
}

bool AppRelease::isNewer(std::string_view thanVersion, std::string_view thanBuild) const {
    const auto ours = versionNumbers(version), theirs = versionNumbers(thanVersion);
    const auto ourBuild = wholeNumber(build), theirBuild = wholeNumber(thanBuild);
    if (!ours || !theirs || !(ourBuild > 0) || !theirBuild) return false;
    return ours == theirs ? ourBuild > theirBuild : ours > theirs;
}

bool AppRelease::supports(const Numbers& system) const {
    const auto oldest = versionNumbers(minimumOS);
    return oldest && system >= *oldest;
}

}  // namespace zerafin
