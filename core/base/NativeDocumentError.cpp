/*
 * Turns a reason for refusing a document into the sentences shown to the user. The message is
 * composed once, at construction, and kept by runtime_error, while the advice is chosen at each
 * call.
 */
#include "core/base/NativeDocumentError.h"

namespace zerafin {

namespace {

// Only unsupportedVersion uses the number. The switch has no default, so compilers can warn when a
// reason is added without a sentence.
std::string describe(NativeDocumentError::Reason reason, long long version) {
    switch (reason) {
        case NativeDocumentError::unsupportedVersion:
            return "Zerafin document version " + std::to_string(version) +
                   " is not supported by this app.";
        case NativeDocumentError::tooLarge:
            return "This Zerafin document exceeds the 32 MiB file limit.";
        case NativeDocumentError::tooComplex:
            return "This Zerafin document exceeds the supported complexity limits.";
        case NativeDocumentError::notZerafin:
            return "This file is not a valid Zerafin document.";
        case NativeDocumentError::invalidContent:
            return "This Zerafin document contains invalid geometry, appearance, layout, palette, "
                   "snapping settings, identities, concentric relationships, object ownership or "
                   "saved presentation state.";
    }
    return {};
}

}  // namespace

// The base is built before the members, so describe works on the parameters.
NativeDocumentError::NativeDocumentError(Reason reason, long long version)
    : std::runtime_error(describe(reason, version)), cause(reason), version(version) {}

std::string NativeDocumentError::recoverySuggestion() const {
    // Only here can another version of the app help.
    if (cause == unsupportedVersion)
        return "Open the file with a Zerafin version that supports this format.";
    return "Keep the original file and choose another document. Existing Zerafin Documents are "
           "unchanged.";
}

}  // namespace zerafin
