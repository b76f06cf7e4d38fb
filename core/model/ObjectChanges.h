#pragma once

#include <cstddef>
#include <vector>

#include "core/model/DrawingObject.h"

namespace zerafin {

// The objects that differ between two versions of a list, found without looking at the others. An
// edited object counts as removed and added; one that only changed its place doesn't count.
class ObjectChanges {
  public:
    ObjectChanges(const DrawingObjects& before, const DrawingObjects& after);

    std::vector<std::size_t> removed;  // positions in `before`
    std::vector<std::size_t> added;    // positions in `after`

    // Whether a changed object is a member of a linked group, or of a circular repeat, that the
    // later list holds.
    bool touchLinkedGroups() const;
    bool touchRepeats() const;

  private:
    IDTable ids() const;

    const DrawingObjects before, after;
};

}  // namespace zerafin
