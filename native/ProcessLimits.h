#pragma once

#include <cstdint>
#include <functional>

// Processor time, file size and memory of worker processes.
namespace zerafin {

// For the rest of the calling process's life: 8 s of processor time and files of 1 MiB.
void zi_limit_worker();
// 15 s and 48 MiB.
void zi_limit_import_worker();

// The processor time that this process has used so far, in seconds: as of a few milliseconds ago,
// but cheap enough to be asked at every small step.
double zi_processor_seconds();
// Does the work on a thread of its own once the process has used so much processor time. The rest
// goes on meanwhile.
void zi_at_processor_seconds(int seconds, std::function<void()> work);

// The resident memory of a process in bytes; 0 when it can't be known.
std::uint64_t zi_resident_bytes(std::int32_t process);

}  // namespace zerafin
