#pragma once

#include "platform/path/Path.h"

namespace zerafin::region {

// Ends an operation on tangled shapes before it takes unreasonably long. A step is about 50
// nanoseconds: what it takes to compare two boxes and what they hold.
class WorkLimit {
  public:
    // About two seconds for any shape. Large ones may take longer in proportion.
    explicit WorkLimit(std::size_t segmentCount) : left(40'000'000 + 2000 * long(segmentCount)) {}

    void spend(long steps) {
        if ((left -= steps) < 0) throw PathTooComplex();
    }

  private:
    long left;
};

}  // namespace zerafin::region
