#include "platform/files/Lease.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include "platform/files/Files.h"

namespace zerafin {

std::optional<Lease> Lease::take(const std::filesystem::path& path) {
    Descriptor file(::open(path.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
    if (!file.isOpen()) throwLastError("open");
    if (::flock(file.get(), LOCK_EX | LOCK_NB) != 0) return std::nullopt;
    Lease lease(std::move(file));
    // Its last owner may have removed the file after we opened it.
    if (!lease.isStillAt(path)) return std::nullopt;
    return lease;
}

Lease::~Lease() {
    // A child that was just forked may have the same open file, and closing ours would leave it
    // locked.
    if (file.isOpen() && holder == ::getpid()) ::flock(file.get(), LOCK_UN);
}

void Lease::renew() const {
    ::futimens(file.get(), nullptr);
}

bool Lease::isStillAt(const std::filesystem::path& path) const {
    struct stat opened, named;
    return ::fstat(file.get(), &opened) == 0 && ::lstat(path.c_str(), &named) == 0 &&
           opened.st_dev == named.st_dev && opened.st_ino == named.st_ino;
}

}  // namespace zerafin
