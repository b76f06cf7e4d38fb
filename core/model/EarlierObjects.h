#pragma once

#include <cstddef>
#include <vector>

#include "core/model/DrawingObject.h"

namespace zerafin {

// An earlier version of a list, kept as what makes it differ from the version that followed. Small
// after a small edit, however long the list is.
class EarlierObjects {
  public:
    EarlierObjects(const DrawingObjects& earlier, const DrawingObjects& later);

    DrawingObjects restored(const DrawingObjects& later) const;
    std::size_t byteCount() const;  // at most, apart from images and pages

  private:
    std::vector<std::size_t> removedAt, addedAt;  // positions in the earlier and the later list
    DrawingObjects removed;                       // all of the earlier list after a change of order
};

}  // namespace zerafin
