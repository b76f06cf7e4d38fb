#pragma once

#include <stdexcept>
#include <string>

namespace zerafin {

// Why a native document, or a value stored in one, is refused. `what()` is the sentence for the
// user.
class NativeDocumentError : public std::runtime_error {
  public:
    enum Reason { unsupportedVersion, tooLarge, tooComplex, notZerafin, invalidContent };

    // `version` belongs to unsupportedVersion alone.
    NativeDocumentError(Reason reason, long long version = 0);

    Reason reason() const { return cause; }
    std::string recoverySuggestion() const;

    bool operator==(const NativeDocumentError& other) const {
        return cause == other.cause && version == other.version;
    }

  private:
    Reason cause;
    long long version;
};

}  // namespace zerafin
