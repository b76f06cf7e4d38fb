/*
 * Tests the coders from end to end by writing records, reading them back and comparing exact texts
 * and error messages. The small records at the top state their members through fields(), and
 * between them they cover nested lists, enumerations, optionals and defaults.
 */
#include <gtest/gtest.h>

#include <array>
#include <limits>

#include "platform/json/Coding.h"

namespace zerafin {

namespace {

enum class Side { left, right };
constexpr std::pair<Side, std::string_view> sideTexts[] = {{Side::left, "Left"},
                                                           {Side::right, "Right"}};
// The parameter only selects the overload; its value is not used.
constexpr const auto& enumTexts(Side) {
    return sideTexts;
}

struct Leaf {
    double size = 1;
    std::optional<int> count;

    static constexpr auto fields() {
        return std::tuple{json::field("size", &Leaf::size), json::field("count", &Leaf::count)};
    }
    bool operator==(const Leaf&) const = default;
};

struct Twig {
    std::optional<double> bend;

    static constexpr auto fields() {
        // Combines an optional with a default, so an absent member is fine but null is an error.
        return std::tuple{json::fieldWithDefault("bend", &Twig::bend)};
    }
    bool operator==(const Twig&) const = default;
};

struct Poster {
    double width = 0;
    // Makes one element larger than a MiB, yet is not among the fields, so it is never read or
    // written.
    std::array<char, 1 << 20> picture{};

    static constexpr auto fields() { return std::tuple{json::field("width", &Poster::width)}; }
};

struct Branch {
    std::string name;
    Side side = Side::left;
    Rect box;
    std::vector<Leaf> leaves;
    bool isLocked = false;

    static constexpr auto fields() {
        return std::tuple{json::field("name", &Branch::name), json::field("side", &Branch::side),
                          json::field("box", &Branch::box), json::field("leaves", &Branch::leaves),
                          json::fieldWithDefault("isLocked", &Branch::isLocked)};
    }
    bool operator==(const Branch&) const = default;
};

}  // namespace

TEST(JSON, recordsComeBackAsTheyWere) {
    // Holds what is easily lost on the way: quotes, a control character, a letter outside ASCII, a
    // fraction with no exact binary form and the smallest positive double.
    const Branch branch{
        "a/\"b\"\n\x01é", Side::right, {0.1, -2, 1e300, 5e-324}, {{2, 7}, {-0.0, {}}}, true};
    EXPECT_EQ(json::read<Branch>(json::write(branch)), branch);
    EXPECT_EQ(json::read<Branch>(json::write(branch, json::Layout::pretty)), branch);
    // Negative zero equals zero, so the comparisons above would not notice a lost sign.
    EXPECT_TRUE(std::signbit(json::read<double>(json::write(-0.0))));
    EXPECT_EQ(json::write(Leaf{}), R"({"size":1})");
}

TEST(JSON, prettyTextIsSortedAtEveryLevel) {
    const Branch branch{"b", Side::left, {}, {{1, 2}}};
    // The names are sorted, not in the order of fields(), and isLocked is missing because it has
    // its default.
    EXPECT_EQ(json::write(branch, json::Layout::compactSorted),
              R"({"box":[[0,0],[0,0]],"leaves":[{"count":2,"size":1}],"name":"b","side":"Left"})");
    EXPECT_EQ(json::write(Leaf{1.5, 2}, json::Layout::pretty),
              "{\n  \"count\" : 2,\n  \"size\" : 1.5\n}");
}

TEST(JSON, failuresNameTheirPlace) {
    // Fields are read in their stated order and the first failure ends the reading. That is why
    // the unknown side is reported in the third text, although box and leaves are missing too.
    const struct {
        const char* text;
        const char* message;
    } cases[] = {
        {R"({"name":"","side":"Left","box":[[0,0],[0,0]],"leaves":[{"size":1},{"size":true}]})",
         "At leaves[1].size: The value is not a number."},
        {R"({"side":"Left"})", "The member \"name\" is missing."},
        {R"({"name":"","side":"Up"})", "At side: The value \"Up\" is not known."},
        {R"({"name":"","side":"Left","box":[[0,0],[0,0]],"leaves":[{"size":1,"count":2.5}]})",
         "At leaves[0].count: The value is not a whole number in range."},
        {"{\"name\":", "The text is not valid JSON."},
        {"", "The text is not valid JSON."},
    };
    for (const auto& c : cases) {
        try {
            json::read<Branch>(std::string_view(c.text));
            ADD_FAILURE() << c.text;
        } catch (const json::DecodingError& error) {
            EXPECT_STREQ(error.what(), c.message);
        }
    }
    EXPECT_THROW(json::write(std::numeric_limits<double>::infinity()), json::EncodingError);
    EXPECT_THROW(json::read<double>(std::string(600, '[') + std::string(600, ']')),
                 json::DecodingError);
}

TEST(JSON, listsTakeMemoryForWhatTheyHoldNotForWhatTheyClaim) {
    // No element is an object, so the first one fails. Reserving room for all million posters
    // beforehand would ask for about a terabyte.
    std::string text = "[0";
    for (int i = 1; i < 1'000'000; ++i) text += ",0";
    EXPECT_THROW(json::read<std::vector<Poster>>(text + "]"), json::DecodingError);
}

TEST(JSON, theFirstOfEqualMembersCounts) {
    const std::string_view text = R"({"size":1,"size":2})";
    // The record finds its member by name while the map visits every member, so the two lines test
    // separate paths to the same rule.
    EXPECT_EQ(json::read<Leaf>(text).size, 1);
    EXPECT_EQ((json::read<std::map<std::string, double>>(text)["size"]), 1);
}

TEST(JSON, nullIsAbsentForAnOptionalAndWrongForTheRest) {
    // Also shows that 1.0 reads as 1 and that an unknown member does no harm.
    EXPECT_EQ(json::read<Leaf>(std::string_view(R"({"size":1.0,"count":null,"other":[]})")),
              Leaf{});
    EXPECT_THROW(json::read<Leaf>(std::string_view(R"({"size":null})")), json::DecodingError);
    EXPECT_EQ(json::read<Twig>(std::string_view("{}")), Twig{});
    EXPECT_THROW(json::read<Twig>(std::string_view(R"({"bend":null})")), json::DecodingError);
}

}  // namespace zerafin
