/*
 * Threads draw indices from one shared counter until it reaches the count, so uneven work balances
 * itself; the caller works too, and alone if no thread can be had.
 */
#include "platform/base/Parallel.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <system_error>
#include <thread>
#include <vector>

namespace zerafin {

void inParallel(std::size_t count, std::size_t countPerThread,
                const std::function<void(std::size_t index)>& work) {
    std::atomic<std::size_t> next = 0;
    const auto workOn = [&] {
        for (std::size_t i; (i = next++) < count;) work(i);
    };
    static const std::size_t processors = std::thread::hardware_concurrency();  // asks the system
    const std::size_t threads = std::min(processors, count / countPerThread);
    std::vector<std::future<void>> others;
    try {
        while (others.size() + 1 < threads)
            others.push_back(std::async(std::launch::async, workOn));
    } catch (const std::system_error&) {
        // The threads that could be had will do.
    }
    // Should this throw, the destructors of the futures still wait, so no thread outlives the
    // counter it refers to.
    workOn();
    for (auto& other : others) other.get();
}

}  // namespace zerafin
