/*
 * Hashes with OpenSSL and writes each of the 32 digest bytes as two digits, the upper half first.
 */
#include "platform/base/Digest.h"

#include <openssl/sha.h>

namespace zerafin {

std::string sha256(std::span<const std::uint8_t> bytes) {
    static constexpr char digits[] = "0123456789abcdef";
    std::uint8_t digest[SHA256_DIGEST_LENGTH];
    SHA256(bytes.data(), bytes.size(), digest);
    std::string text;
    for (const std::uint8_t byte : digest) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

}  // namespace zerafin
