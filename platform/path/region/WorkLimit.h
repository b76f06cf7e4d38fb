#pragma once

#include "platform/path/Path.h"

namespace zerafin::region {

// Ends an operation on tangled shapes before it takes unreasonably long.
class WorkLimit {
  public:
    explicit WorkLimit(long steps) : left(steps) {}

    void spend(long steps) {
        if ((left -= steps) < 0) throw PathTooComplex();
    }

  private:
    long left;
};

}  // namespace zerafin::region
