#pragma once

#include <cstdint>

// Processor time, file size and memory of worker processes.
namespace zerafin {

// For the rest of the calling process's life: 8 s of processor time and files of 1 MiB.
void zi_limit_worker();
// 15 s and 48 MiB.
void zi_limit_import_worker();

// The resident memory of a process in bytes; 0 when it can't be known.
std::uint64_t zi_resident_bytes(std::int32_t process);

}  // namespace zerafin
