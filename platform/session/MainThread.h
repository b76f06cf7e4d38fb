#pragma once

namespace zerafin {

// Ends the program on any other thread: what sessions hold is not locked.
void requireMainThread();

}  // namespace zerafin
