/*
 * Checks that Base64 survives the way there and back and refuses malformed text, and compares
 * SHA-256 with a known digest.
 */
#include "platform/base/Data.h"

#include <gtest/gtest.h>

#include "platform/base/Digest.h"

namespace zerafin {

TEST(Base64, refusesWhatItWouldNotWrite) {
    // Lengths 0 to 4 cover every remainder of three, thus every padding.
    for (const std::string text : {"", "a", "ab", "abc", "abcd"}) {
        const Data data{std::string_view(text)};
        EXPECT_EQ(decodeBase64(base64(data.span())), data);
    }
    // "YR==" differs from the valid "YQ==" only in bits that no byte uses.
    for (const char* bad : {"YQ", "YQ=", "YR==", "Y Q=", "=YQ=", "YWJj\n"})
        EXPECT_FALSE(decodeBase64(bad)) << bad;
}

TEST(Digest, isTheStandardOne) {
    EXPECT_EQ(sha256(Data(std::string_view("abc")).span()),
              "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

}  // namespace zerafin
