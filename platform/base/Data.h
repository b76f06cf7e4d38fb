#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace zerafin {

// Immutable bytes, shared by all copies: pictures, profiles and embedded documents stay in memory
// once.
class Data {
  public:
    Data() = default;
    explicit Data(std::vector<std::uint8_t> bytes);
    explicit Data(std::span<const std::uint8_t> bytes);
    explicit Data(std::string_view bytes);

    const std::uint8_t* data() const { return storage ? storage->bytes.data() : nullptr; }
    std::size_t size() const { return storage ? storage->bytes.size() : 0; }
    bool empty() const { return size() == 0; }
    auto begin() const { return data(); }
    auto end() const { return data() + size(); }
    std::uint8_t operator[](std::size_t i) const { return storage->bytes[i]; }

    std::span<const std::uint8_t> span() const { return {data(), size()}; }
    std::string_view view() const { return {reinterpret_cast<const char*>(data()), size()}; }

    bool sharesStorage(const Data& other) const { return storage == other.storage; }
    // To recognise the same storage later without keeping it.
    std::weak_ptr<const void> identity() const { return storage; }
    // What somebody has made of the bytes, or nothing. All copies share it, and it goes with the
    // last of them, so it mustn't hold one itself.
    struct Companion {
        virtual ~Companion() = default;
    };
    std::shared_ptr<Companion> companion() const;
    void setCompanion(std::shared_ptr<Companion>) const;

    bool operator==(const Data& other) const {
        return sharesStorage(other) || view() == other.view();
    }
    auto operator<=>(const Data& other) const { return view() <=> other.view(); }
    std::size_t hash() const;  // computed once for all copies

  private:
    struct Storage {
        std::vector<std::uint8_t> bytes;
        mutable std::atomic<std::size_t> hash = 0;  // 0 until it is known
        mutable std::atomic<std::shared_ptr<Companion>> companion;

        explicit Storage(std::vector<std::uint8_t> bytes) : bytes(std::move(bytes)) {}
    };
    std::shared_ptr<const Storage> storage;
};

// Standard Base64 with "=" and without line breaks.
std::string base64(std::span<const std::uint8_t>);
// Nothing for any other character, a wrong length or stray bits at the end.
std::optional<Data> decodeBase64(std::string_view);

}  // namespace zerafin

template <>
struct std::hash<zerafin::Data> {
    std::size_t operator()(const zerafin::Data& data) const noexcept { return data.hash(); }
};
