#pragma once

#include <sys/types.h>
#include <unistd.h>

#include <filesystem>
#include <optional>

#include "platform/files/Descriptor.h"

namespace zerafin {

// Tells others that something is in use: the lock of a file, for as long as this lives, and never
// longer than its process.
class Lease {
  public:
    // Nothing while somebody else holds it, in this process or another. The file is created where
    // it is missing; std::system_error when that fails or when it is a link.
    static std::optional<Lease> take(const std::filesystem::path& file);

    Lease(Lease&&) = default;
    // In a forked child, the lease stays with the parent.
    ~Lease();

    // Not once somebody removed the file: others may lock a new one of that name.
    bool isStillAt(const std::filesystem::path& file) const;

    // For programs that remove what hasn't been used for long.
    void renew() const;

  private:
    explicit Lease(Descriptor file) : file(std::move(file)) {}

    Descriptor file;
    pid_t holder = ::getpid();
};

}  // namespace zerafin
