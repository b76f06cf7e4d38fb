/*
 * Checks that the refused version appears in the message, even when negative, that it counts in
 * comparisons, and that the advice differs from that for other reasons.
 */
#include "core/base/NativeDocumentError.h"

#include <gtest/gtest.h>

namespace zerafin {

TEST(NativeDocumentError, namesTheVersionItCannotRead) {
    const NativeDocumentError error(NativeDocumentError::unsupportedVersion, -1);
    EXPECT_STREQ(error.what(), "Zerafin document version -1 is not supported by this app.");
    EXPECT_FALSE(error == NativeDocumentError(NativeDocumentError::unsupportedVersion, 3));
    EXPECT_NE(error.recoverySuggestion(),
              NativeDocumentError(NativeDocumentError::tooLarge).recoverySuggestion());
}

}  // namespace zerafin
