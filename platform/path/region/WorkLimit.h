#pragma once

#include "platform/path/Path.h"

namespace zerafin::region {

// Ends an operation on tangled shapes before it takes unreasonably long. A step is about 20
// nanoseconds: what it takes to compare two boxes and look inside.
class WorkLimit {
  public:
    // Half a second or so for any shape, and more for large ones in proportion.
    explicit WorkLimit(std::size_t segmentCount) : left(25'000'000 + 1000 * long(segmentCount)) {}

    void spend(long steps) {
        if ((left -= steps) < 0) throw PathTooComplex();
    }

  private:
    long left;
};

}  // namespace zerafin::region
