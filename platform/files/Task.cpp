/*
 * Lets work wait for a descriptor while its owner can cancel it at any time. cancel() sets a flag
 * for the checks between steps and writes to an eventfd that wakes poll() in wait().
 */
#include "platform/files/Task.h"

#include <poll.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <cerrno>

#include "platform/files/Files.h"

namespace zerafin {

Task::Task(std::function<void()> runMainLoop)
    : runMainLoop(std::move(runMainLoop)), cancellation(::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    if (!cancellation.isOpen()) throwLastError("eventfd");
}

void Task::cancel() noexcept {
    const int savedError = errno;  // of the code that a signal interrupted
    // Set before the wake-up, so that whoever is woken already finds the task cancelled.
    cancelled = true;
    ::eventfd_write(cancellation.get(), 1);
    errno = savedError;
}

bool Task::wait(const Descriptor& event, std::chrono::milliseconds time) const {
    const auto end = std::chrono::steady_clock::now() + time;
    pollfd watched[] = {{event.get(), POLLIN, 0}, {cancellation.get(), POLLIN, 0}};
    for (;;) {
        // Computed anew after each interruption, so signals don't prolong the wait. Rounded up:
        // 0.4 ms become 1, not 0.
        const auto left =
            std::chrono::ceil<std::chrono::milliseconds>(end - std::chrono::steady_clock::now());
        const int ready = ::poll(watched, 2, static_cast<int>(std::max(left.count(), 0L)));
        // Time over and cancellation both give false. Nothing here reads the eventfd, so later
        // waits return at once too.
        if (ready >= 0) return watched[0].revents != 0;
        if (errno != EINTR) throwLastError("poll");
    }
}

}  // namespace zerafin
