/*
 * Tests the order of releases with a table of cases, then reads one from JSON and asks for its
 * validity and system support. Unreadable texts have to answer false, while a wrong JSON type has
 * to throw.
 */
#include "core/base/AppRelease.h"

#include <gtest/gtest.h>

namespace zerafin {
namespace {

// Numbers are compared, not characters: 2.10 is newer than 2.1 because 10 exceeds 1. Builds may
// have a sign, versions may not.
TEST(AppRelease, comparesVersionsBeforeBuilds) {
    const struct {
        const char *version, *build, *thanVersion, *thanBuild;
        bool isNewer;
    } cases[] = {
        {"2", "10", "1.9.9", "999", true}, {"2.1", "10", "2.1.0", "9", true},
        {"2.1", "10", "2.1", "10", false}, {"2.1", "10", "2.10", "1", false},
        {"2.1", "+7", "2.1", "-7", true},  {"3", "0", "2", "1", false},
        {"3", "1a", "2", "1", false},      {"3", "1", "2", "1a", false},
        {"1.2.3.4", "9", "1", "1", false}, {"2..1", "9", "1", "1", false},
        {"2.1.", "9", "1", "1", false},    {".2", "9", "0", "1", false},
        {"2.-1", "9", "1", "1", false},    {"2.+1", "9", "1", "1", false},
        {"3", "+-1", "2", "1", false},     {"3", "9", "99999999999999999999", "1", false},
    };
    for (const auto& c : cases) {
        // Names the failing row.
        SCOPED_TRACE(std::string(c.version) + " (" + c.build + ")");
        EXPECT_EQ((AppRelease{c.version, c.build, "14"}.isNewer(c.thanVersion, c.thanBuild)),
                  c.isNewer);
    }
}

TEST(AppRelease, isReadFromJSON) {
    // "notes" is no field of the release and must not disturb reading.
    const auto release = json::read<AppRelease>(
        R"({"version": "2.1", "build": "417", "minimumOS": "14.2", "notes": 1})");
    EXPECT_TRUE(release.isValid());
    EXPECT_TRUE(release.supports({14, 2, 0}));
    EXPECT_TRUE(release.supports({15, 0, 0}));
    EXPECT_FALSE(release.supports({14, 1, 5}));
    EXPECT_FALSE((AppRelease{"2.1", "0", "14"}.isValid()));
    // An empty minimum can't be read, so no system is high enough.
    EXPECT_FALSE((AppRelease{"2.1", "1", ""}.supports({99, 0, 0})));
    // The build has to be a string; the number 417 isn't converted.
    EXPECT_THROW(json::read<AppRelease>(R"({"version": "2.1", "build": 417, "minimumOS": "14"})"),
                 json::DecodingError);
}

}  // namespace
}  // namespace zerafin
