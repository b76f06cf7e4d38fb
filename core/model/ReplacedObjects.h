#pragma once

#include <utility>

#include "core/model/DrawingObject.h"

namespace zerafin {

// The list with the objects of the same ids replaced.
DrawingObjects replacing(const DrawingObjects&, const DrawingObjects& replacements);
inline DrawingObjects replacing(const DrawingObjects& objects, DrawingObject replacement) {
    return replacing(objects, DrawingObjects{std::move(replacement)});
}

}  // namespace zerafin
