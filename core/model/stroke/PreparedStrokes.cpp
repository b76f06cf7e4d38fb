/*
 * Calls strokeParts() on objects that have a stroke and drops the result, relying on the objects
 * to keep it.
 */
#include "core/model/stroke/PreparedStrokes.h"

#include "platform/base/Parallel.h"

namespace zerafin {

void prepareStrokes(const DrawingObjects& objects) {
    constexpr std::size_t objectsPerThread = 256;
    inParallel(objects.size(), objectsPerThread, [&](std::size_t i) {
        if (!objects[i].appearance.stroke.isNone()) objects[i].strokeParts();
    });
}

}  // namespace zerafin
