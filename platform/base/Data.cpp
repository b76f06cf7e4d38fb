/*
 * Creates the storage that copies of Data share, keeps a hash and a companion in it, and converts
 * bytes to and from Base64. The constructors all end in the one that takes a vector. Empty input
 * gets no storage there, so the other methods must expect a null pointer. Both Base64 directions
 * rest on the same alphabet, which is inverted into a lookup table for decoding.
 */
#include "platform/base/Data.h"

#include <array>

namespace zerafin {

Data::Data(std::vector<std::uint8_t> bytes)
    : storage(bytes.empty() ? nullptr : std::make_shared<const Storage>(std::move(bytes))) {}

Data::Data(std::span<const std::uint8_t> bytes) : Data(std::vector(bytes.begin(), bytes.end())) {}

Data::Data(std::string_view bytes)
    : Data(std::span(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size())) {}

std::size_t Data::hash() const {
    if (!storage) return 0;
    std::size_t value = storage->hash.load(std::memory_order_relaxed);
    // Threads may compute this at the same time, but the bytes never change, so they store the
    // same value and relaxed order is enough. A hash that really is 0 is computed again on every
    // call.
    if (value == 0) {
        value = std::hash<std::string_view>{}(view());
        storage->hash.store(value, std::memory_order_relaxed);
    }
    return value;
}

std::shared_ptr<Data::Companion> Data::companion() const {
    return storage ? storage->companion.load() : nullptr;
}
void Data::setCompanion(std::shared_ptr<Companion> companion) const {
    // Without storage there is no place for a companion, so it is dropped and companion() stays
    // null.
    if (storage) storage->companion = std::move(companion);
}

namespace {

constexpr std::string_view alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::uint8_t invalid = 0xFF;

constexpr auto sextets = [] {
    std::array<std::uint8_t, 256> table;
    table.fill(invalid);
    for (std::size_t i = 0; i < alphabet.size(); ++i)
        table[static_cast<std::uint8_t>(alphabet[i])] = static_cast<std::uint8_t>(i);
    return table;
}();

}  // namespace

std::string base64(std::span<const std::uint8_t> bytes) {
    // Rounds up to whole groups: 5 bytes give (5 + 2) / 3 * 4 = 8 characters. As the text starts
    // out as "=", the padding is already in place.
    std::string text((bytes.size() + 2) / 3 * 4, '=');
    char* out = text.data();
    std::size_t i = 0;
    for (; i + 3 <= bytes.size(); i += 3) {
        const std::uint32_t bits = bytes[i] << 16 | bytes[i + 1] << 8 | bytes[i + 2];
        *out++ = alphabet[bits >> 18];
        *out++ = alphabet[bits >> 12 & 63];
        *out++ = alphabet[bits >> 6 & 63];
        *out++ = alphabet[bits & 63];
    }
    if (const std::size_t rest = bytes.size() - i) {
        const std::uint32_t bits = bytes[i] << 16 | (rest == 2 ? bytes[i + 1] << 8 : 0);
        *out++ = alphabet[bits >> 18];
        *out++ = alphabet[bits >> 12 & 63];
        if (rest == 2) *out = alphabet[bits >> 6 & 63];
    }
    return text;
}

std::optional<Data> decodeBase64(std::string_view text) {
    if (text.size() % 4 != 0) return std::nullopt;
    if (text.empty()) return Data();
    // At most two are taken off. A third "=" stays in the text and is refused by the table.
    const std::size_t padding = text.ends_with("==") ? 2 : text.ends_with("=") ? 1 : 0;
    text.remove_suffix(padding);

    std::vector<std::uint8_t> bytes;
    bytes.reserve(text.size() * 3 / 4);
    std::uint32_t bits = 0;
    int held = 0;
    for (const char c : text) {
        const std::uint8_t value = sextets[static_cast<std::uint8_t>(c)];
        if (value == invalid) return std::nullopt;
        // Old bits may run out at the top; only the lowest `held` bits still count.
        bits = bits << 6 | value;
        held += 6;
        if (held >= 8) {
            held -= 8;
            bytes.push_back(static_cast<std::uint8_t>(bits >> held));
        }
    }
    // Two characters carry 12 bits for one byte, three carry 18 for two, so 4 or 2 bits are left.
    // They must be zero, or several texts would stand for the same bytes.
    if (bits & ((1u << held) - 1)) return std::nullopt;
    return Data(std::move(bytes));
}

}  // namespace zerafin
