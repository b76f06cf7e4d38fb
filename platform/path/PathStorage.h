#pragma once

#include <vector>

#include "platform/path/Path.h"

namespace zerafin {

struct Path::Storage {
    std::vector<PathElement> elements;
    bool isNormalized = false;  // the result of a region operation
};

}  // namespace zerafin
