#pragma once

#include <span>
#include <string_view>
#include <utility>

#include "platform/json/Coding.h"

// A choice with payloads is an object with a single member named after the case. Its value is an
// object in turn, which holds the payloads as "_0", "_1" and so on: {"line": {"_0": …}}.
namespace zerafin::json {

template <class Payload>
void encodeCase(Writer& out, std::string_view name, const Payload& payload) {
    out.beginObject();
    out.key(name);
    out.beginObject();
    encodeMember(out, "_0", payload);
    out.endObject();
    out.endObject();
}

// The position of the case that is named, and its payloads. Members of other names don't count.
inline std::pair<std::size_t, Value> decodeCase(const Value& in,
                                                std::span<const std::string_view> names) {
    std::optional<std::pair<std::size_t, Value>> found;
    for (std::size_t i = 0; i < names.size(); ++i)
        if (const auto payloads = in.find(names[i])) {
            if (found) throw DecodingError("Invalid number of keys found, expected one.");
            found.emplace(i, *payloads);
        }
    if (!found) throw DecodingError("Invalid number of keys found, expected one.");
    return *found;
}

}  // namespace zerafin::json
