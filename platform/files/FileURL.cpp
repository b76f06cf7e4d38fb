/*
 * Converts between absolute paths and file URLs. Writing works byte by byte, so names that are not
 * valid UTF-8 survive as well; parsing undoes the percent codes and refuses what does not lead to
 * an absolute path on this machine.
 */
#include "platform/files/FileURL.h"

#include <charconv>
#include <system_error>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

constexpr std::string_view prefix = "file://";

bool standsForItself(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
           std::string_view("/-._~!$&'()*+,=:@").find(c) != std::string_view::npos;
}

std::optional<std::string> removingPercentCodes(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        std::size_t length = 1;
        std::uint8_t byte = text[0];
        if (text[0] == '%') {
            length = 3;
            if (text.size() < length) return std::nullopt;
            const auto [end, error] = std::from_chars(&text[1], &text[1] + 2, byte, 16);
            // Both digits must be read: "%2g" stops after one, and "%-1" fails as the byte is
            // unsigned. A zero byte is refused because it would end the path early in system
            // calls.
            if (error != std::errc() || end != &text[1] + 2 || byte == 0) return std::nullopt;
        }
        result += static_cast<char>(byte);
        text.remove_prefix(length);
    }
    return result;
}

}  // namespace

FileURL::FileURL(const std::filesystem::path& path) {
    std::error_code ignored;
    // With an error code, a failure leaves the path empty instead of throwing.
    file = std::filesystem::absolute(path, ignored);
}

std::optional<FileURL> FileURL::parse(std::string_view text) {
    if (asciiLowercased(text.substr(0, prefix.size())) != prefix) return std::nullopt;
    text.remove_prefix(prefix.size());
    // The slash after the host stays, for the path begins with it.
    if (text.starts_with("localhost/")) text.remove_prefix(text.find('/'));
    const auto path = removingPercentCodes(text);
    if (!path || !path->starts_with('/')) return std::nullopt;
    return FileURL(*path);
}

std::string FileURL::string() const {
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string text(prefix);
    for (const char c : file.native()) {
        // Unsigned, because a negative char would give a wrong index into the digits. The byte
        // 0xC3 becomes "%C3".
        const auto byte = static_cast<std::uint8_t>(c);
        if (standsForItself(c))
            text += c;
        else
            text.append({'%', digits[byte >> 4], digits[byte & 15]});
    }
    return text;
}

}  // namespace zerafin
