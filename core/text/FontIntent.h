#pragma once

#include <optional>
#include <string>
#include <tuple>

#include "platform/json/Coding.h"

namespace zerafin {

// The font that a run of text asks for, whether this machine has it or not.
struct FontIntent {
    std::string family;
    std::string face;                     // PostScript name, may be empty
    double weight = 0;                    // -1…1, 0 is regular; unused with an installed face
    double size = 32;                     // points; layout uses this alone
    std::optional<double> targetXHeight;  // kept when the typeface changes: the size follows

    static constexpr auto fields() {
        return std::tuple{
            json::field("family", &FontIntent::family), json::field("face", &FontIntent::face),
            json::field("weight", &FontIntent::weight), json::field("size", &FontIntent::size),
            json::field("targetXHeight", &FontIntent::targetXHeight)};
    }

    bool isValid() const;
    bool operator==(const FontIntent&) const = default;
};

}  // namespace zerafin
