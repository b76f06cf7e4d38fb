#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

namespace zerafin {

// The hash of several values together, in their order.
class HashMixer {
  public:
    template <class Value>
    void add(const Value& value) {
        hash = (hash ^ std::hash<Value>()(value)) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 29;
    }
    std::size_t result() const { return hash; }

  private:
    std::uint64_t hash = 0;
};

}  // namespace zerafin
