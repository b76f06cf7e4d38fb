/*
 * Checks that paths become the expected URLs and come back unchanged, and that malformed or
 * foreign addresses give nothing.
 */
#include "platform/files/FileURL.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(FileURL, namesEveryPathAndReadsItBack) {
    const struct {
        const char *path, *text;
    } cases[] = {
        {"/a/b.zerafin", "file:///a/b.zerafin"},
        {"/50% #1?;é", "file:///50%25%20%231%3F%3B%C3%A9"},
        {"/not UTF-8 \xff", "file:///not%20UTF-8%20%FF"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(FileURL(c.path).string(), c.text);
        EXPECT_EQ(FileURL::parse(c.text), FileURL(c.path));
    }
    // The scheme may be in capitals and the digits of a code in small letters; a coded slash
    // separates folders like a plain one.
    EXPECT_EQ(FileURL::parse("FILE://localhost/a%2fb"), FileURL("/a/b"));
}

TEST(FileURL, isNoOtherAddress) {
    // The last four have a code that is cut short, is not hexadecimal or stands for a zero byte.
    for (const char* text : {"", "/a", "https://example.org/a", "file://server/a", "file://",
                             "file:///a%", "file:///a%2", "file:///a%-1", "file:///a%00b"})
        EXPECT_EQ(FileURL::parse(text), std::nullopt) << text;
}

}  // namespace zerafin
