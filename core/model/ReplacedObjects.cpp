/*
 * Swaps objects of a list for those with the same ids, keeping order and length; replacements with
 * ids not in the list are ignored.
 */
#include "core/model/ReplacedObjects.h"

namespace zerafin {

DrawingObjects replacing(const DrawingObjects& objects, const DrawingObjects& replacements) {
    const auto positions = positionsByID(replacements);
    DrawingObjects result = objects;
    for (std::size_t i = 0; i < result.size(); ++i)
        if (const auto found = positions.find(result[i].id)) result.edit(i) = replacements[*found];
    return result;
}

}  // namespace zerafin
