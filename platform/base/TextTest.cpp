/*
 * Covers the cases where bytes, code points and characters part ways, along with trimming, repair
 * and the round trip through UTF-16.
 */
#include "platform/base/Text.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(Text, countsAndCutsByWhatPeopleCallCharacters) {
    const std::string family =
        "a\U0001F468‍\U0001F469‍\U0001F467b";  // a family is one character
    EXPECT_EQ(characterCount(family), 3u);
    // The last character is the single byte "b", so two characters are everything before it, with
    // the joined family left whole.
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

}  // namespace zerafin
