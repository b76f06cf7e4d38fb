#include "platform/base/Text.h"

#include <gtest/gtest.h>

#include <limits>

#include "platform/base/Data.h"
#include "platform/base/Digest.h"
#include "platform/base/NumberText.h"
#include "platform/base/UUID.h"

namespace zerafin {

TEST(NumberText, isShortestWithItsOwnLayout) {
    const struct {
        double value;
        const char* text;
        const char* shortText;
    } cases[] = {
        {612, "612.0", "612"},
        {0.1, "0.1", "0.1"},
        {100000, "100000.0", "100000"},
        {0.0001, "0.0001", "0.0001"},
        {0.00001, "1e-05", "1e-05"},
        {1e16, "1e+16", "1e+16"},
        {-123.456, "-123.456", "-123.456"},
        {1e15, "1000000000000000.0", "1000000000000000"},
        {0, "0.0", "0"},
        {1.0 / 3, "0.3333333333333333", "0.3333333333333333"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(numberText(c.value), c.text);
        EXPECT_EQ(shortNumberText(c.value), c.shortText);
    }
    EXPECT_EQ(fixedText(2.0005, 3), "2.001");
}

TEST(Text, countsAndCutsByWhatPeopleCallCharacters) {
    const std::string family =
        "a\U0001F468‍\U0001F469‍\U0001F467b";  // a family is one character
    EXPECT_EQ(characterCount(family), 3u);
    EXPECT_EQ(firstCharacters(family, 2), family.substr(0, family.size() - 1));
    EXPECT_EQ(firstCharacters(family, 0), "");
    EXPECT_EQ(characterCount("a\r\nb"), 3u);
}

TEST(Text, trimsEveryWhiteSpaceAndRepairsBadBytes) {
    EXPECT_EQ(trimmed("\t   name \r\n"), "name");
    EXPECT_EQ(trimmed(" \t "), "");
    EXPECT_FALSE(isUTF8("a\xFF") || isUTF8("\xFFz"));
    EXPECT_TRUE(isUTF8("") && isUTF8("é"));
    EXPECT_EQ(repairedUTF8("a\xFFz"), "a\xEF\xBF\xBDz");
    EXPECT_TRUE(containsControlCharacters("a\x07"));
    EXPECT_FALSE(containsControlCharacters("é"));
    EXPECT_EQ(utf8(utf16("x\U0001F600")), "x\U0001F600");
}

TEST(Base64, refusesWhatItWouldNotWrite) {
    for (const std::string text : {"", "a", "ab", "abc", "abcd"}) {
        const Data data{std::string_view(text)};
        EXPECT_EQ(decodeBase64(base64(data.span())), data);
    }
    for (const char* bad : {"YQ", "YQ=", "YR==", "Y Q=", "=YQ=", "YWJj\n"})
        EXPECT_FALSE(decodeBase64(bad)) << bad;
}

TEST(UUID, readsBothCasesAndWritesUpper) {
    const auto id = UUID::parse("0123abcd-4567-89ef-ABCD-0123456789ab");
    ASSERT_TRUE(id);
    EXPECT_EQ(id->string(), "0123ABCD-4567-89EF-ABCD-0123456789AB");
    EXPECT_FALSE(UUID::parse("0123abcd-4567-89ef-ABCD-0123456789a"));
    EXPECT_FALSE(UUID::parse("0123abcd+4567-89ef-ABCD-0123456789ab"));
    EXPECT_NE(UUID::random(), UUID::random());
}

TEST(Digest, isTheStandardOne) {
    EXPECT_EQ(sha256(Data(std::string_view("abc")).span()),
              "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

}  // namespace zerafin
