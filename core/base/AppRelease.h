#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <tuple>

#include "platform/json/Coding.h"

namespace zerafin {

// One release of the application, as a host hears of it in JSON. What the texts say is only tested
// when it is asked for; a text that can't be read makes every answer "no".
struct AppRelease {
    std::string version;    // "2.1": one to three numbers, missing ones are 0
    std::string build;      // "417"
    std::string minimumOS;  // like a version

    bool isValid() const;
    // Than another version or, where that is the same, than another build of it.
    bool isNewer(std::string_view thanVersion, std::string_view thanBuild) const;

    using Numbers = std::array<std::int64_t, 3>;  // major, minor, patch
    bool supports(const Numbers& system) const;

    static constexpr auto fields() {
        return std::tuple{json::field("version", &AppRelease::version),
                          json::field("build", &AppRelease::build),
                          json::field("minimumOS", &AppRelease::minimumOS)};
    }
};

}  // namespace zerafin
