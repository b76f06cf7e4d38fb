#pragma once

#include <atomic>
#include <chrono>
#include <exception>
#include <functional>

#include "platform/files/Descriptor.h"

namespace zerafin {

struct Cancelled : std::exception {
    const char* what() const noexcept override { return "The operation was cancelled."; }
};

// One piece of work that its owner may cancel. The work gets a reference and asks between its
// steps.
class Task {
  public:
    // On a host's main thread, `runMainLoop` lets the host handle its events while the work yields.
    explicit Task(std::function<void()> runMainLoop = {});

    // From any thread and from a signal handler.
    void cancel() noexcept;
    bool isCancelled() const noexcept { return cancelled; }

    void check() const {
        if (cancelled) throw Cancelled();
    }
    void yield() const {
        if (runMainLoop) runMainLoop();
    }

    // Until the descriptor is readable (true), the time is over or the task is cancelled.
    bool wait(const Descriptor&, std::chrono::milliseconds) const;

  private:
    std::function<void()> runMainLoop;
    std::atomic<bool> cancelled = false;
    static_assert(std::atomic<bool>::is_always_lock_free);
    Descriptor cancellation;  // readable from the cancellation on
};

}  // namespace zerafin
