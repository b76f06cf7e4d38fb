#pragma once

#include <cstddef>
#include <functional>

namespace zerafin {

// Calls `work` for every index below the count, in any order, and returns when all is done. Each
// further thread has at least so many of them, since starting it takes time, too. What the work
// throws reaches the caller.
void inParallel(std::size_t count, std::size_t countPerThread,
                const std::function<void(std::size_t index)>& work);

}  // namespace zerafin
