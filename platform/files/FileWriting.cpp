#include <fcntl.h>
#include <linux/limits.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <cerrno>
#include <functional>
#include <optional>
#include <vector>

#include "platform/base/UUID.h"
#include "platform/files/Descriptor.h"
#include "platform/files/Files.h"

namespace zerafin {

namespace fs = std::filesystem;

namespace {

void writeAll(const Descriptor& file, std::string_view bytes, const fs::path& name) {
    while (!bytes.empty()) {
        const ssize_t count = ::write(file.get(), bytes.data(), bytes.size());
        if (count >= 0)
            bytes.remove_prefix(count);
        else if (errno != EINTR)
            throwError(errno, name);
    }
}

void flush(const Descriptor& file, const fs::path& name) {
    while (::fsync(file.get()) != 0) {
        if (errno == EINVAL) return;  // the file system has no such service
        if (errno != EINTR) throwError(errno, name);
    }
}

// A new file that `fill` writes, or none.
void create(const fs::path& path, mode_t mode, const std::function<void(const Descriptor&)>& fill) {
    const Descriptor file(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
    if (!file.isOpen()) throwError(errno, path);
    try {
        fill(file);
    } catch (...) {
        ::unlink(path.c_str());
        throw;
    }
}

// A regular file that may be replaced.
class ReplacedFile {
  public:
    // Nothing when there is no such file.
    static std::optional<ReplacedFile> open(const fs::path& path) {
        // Opened for writing, for a folder's permissions would allow to replace any file in it.
        ReplacedFile replaced;
        replaced.file = Descriptor(::open(path.c_str(), O_WRONLY | O_CLOEXEC | O_NONBLOCK));
        if (!replaced.file.isOpen() && errno == ENOENT) return std::nullopt;
        if (!replaced.file.isOpen() || ::fstat(replaced.file.get(), &replaced.status) != 0)
            throwError(errno, path);
        if (!S_ISREG(replaced.status.st_mode)) throwError(EINVAL, path);
        return replaced;
    }

    // Owner, group, access list and mode, as far as the user may give them. Nobody gains access.
    void passPermissionsTo(const Descriptor& successor) const {
        const int to = successor.get();
        const bool keepsGroup =
            ::fchown(to, status.st_uid, status.st_gid) == 0 || ::fchown(to, -1, status.st_gid) == 0;
        const bool keepsAccess = keepsGroup && passAccessListTo(successor);
        ::fchmod(to, status.st_mode & (keepsAccess ? 07777 : 07707));
    }

  private:
    bool passAccessListTo(const Descriptor& successor) const {
        constexpr const char* name = "system.posix_acl_access";
        std::vector<char> list(XATTR_SIZE_MAX);
        const ssize_t size = ::fgetxattr(file.get(), name, list.data(), list.size());
        if (size >= 0) return ::fsetxattr(successor.get(), name, list.data(), size, 0) == 0;
        // The folder may have given its new file a list.
        return ::fremovexattr(successor.get(), name) == 0 || errno == ENODATA || errno == ENOTSUP;
    }

    Descriptor file;
    struct stat status;
};

void replace(const fs::path& path, std::string_view bytes, bool lasting) {
    namingInFailures(path, [&] {
        const fs::path target = resolvedPath(path);
        const auto replaced = ReplacedFile::open(target);
        const fs::path stage = target.parent_path() / (".zerafin-" + UUID::random().string());
        create(stage, replaced ? 0600 : 0666, [&](const Descriptor& file) {
            if (replaced) replaced->passPermissionsTo(file);
            writeAll(file, bytes, stage);
            if (lasting) flush(file, stage);
            fs::rename(stage, target);
        });
        if (lasting) synchronize(target.parent_path());
    });
}

}  // namespace

void writeFileAtomically(const fs::path& path, std::string_view bytes) {
    replace(path, bytes, false);
}

void saveFile(const fs::path& path, std::string_view bytes) {
    replace(path, bytes, true);
}

void createFile(const fs::path& path, std::string_view bytes, mode_t mode) {
    create(path, mode, [&](const Descriptor& file) {
        writeAll(file, bytes, path);
        flush(file, path);
    });
}

void moveToFreeName(const fs::path& from, const fs::path& to) {
    if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return;
    if (errno != EINVAL) throwError(errno, to);

    // Some file systems, remote ones above all, only know the renaming that replaces. What it
    // replaces here is an empty file that took the name; a folder replaces only an empty one.
    if (fs::is_directory(fs::symlink_status(from))) {
        if (fs::exists(fs::symlink_status(to))) throwError(EEXIST, to);
        fs::rename(from, to);
    } else {
        create(to, 0600, [&](const Descriptor&) { fs::rename(from, to); });
    }
}

void synchronize(const fs::path& path) {
    const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (file.isOpen()) return flush(file, path);
    // A folder may be open for writing but not for listing.
    if (errno != EACCES) throwError(errno, path);
    ::sync();
}

void synchronizeFileSystem(const fs::path& path) {
    const Descriptor folder(::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!folder.isOpen() || ::syncfs(folder.get()) != 0) throwError(errno, path);
}

void createPrivateFolder(const fs::path& path) {
    const fs::path parent = path.parent_path();
    if (!parent.empty() && !fs::exists(parent)) createPrivateFolder(parent);
    if (::mkdir(path.c_str(), 0700) == 0)
        synchronize(parent.empty() ? "." : parent);
    else if (errno != EEXIST)
        throwError(errno, path);
}

}  // namespace zerafin
