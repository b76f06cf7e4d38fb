/*
 * Compares the kernel's thread id with the process id, which on Linux are the same in the main
 * thread alone, and aborts where they differ.
 */
#include "platform/session/MainThread.h"

#include <unistd.h>

#include <cstdio>
#include <cstdlib>

namespace zerafin {

void requireMainThread() {
    if (gettid() == getpid()) return;
    std::fputs("An editing session was used outside the main thread.\n", stderr);
    std::abort();
}

}  // namespace zerafin
