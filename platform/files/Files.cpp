/*
 * Reads whole files within a limit, resolves paths through links, owns temporary folders and turns
 * failures into exceptions. A failed system call leaves its number in errno; throwError() and
 * throwLastError() carry it on in a std::system_error, from which errorCode() takes it out again.
 * Work on a substitute path goes through namingInFailures(), so that the error names another file
 * but keeps its number.
 */
#include "platform/files/Files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <system_error>
#include <vector>

#include "platform/base/UUID.h"
#include "platform/files/Descriptor.h"

namespace zerafin {

namespace fs = std::filesystem;

Data readFile(const fs::path& path, std::size_t maximumBytes, Links links) {
    // Without O_NONBLOCK, opening a pipe waits for a writer.
    const int noFollow = links == Links::refuse ? O_NOFOLLOW : 0;
    const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | noFollow));
    struct stat status;
    // Asks the open descriptor, not the path, so the file judged here is the very one that is read
    // below.
    if (!file.isOpen() || ::fstat(file.get(), &status) != 0) throwError(errno, path);
    if (S_ISDIR(status.st_mode)) throwError(EISDIR, path);
    if (!S_ISREG(status.st_mode)) throwError(EINVAL, path);
    const auto announced = static_cast<std::size_t>(status.st_size);
    if (announced > maximumBytes) throwError(EFBIG, path);

    // One byte more than announced finds the end, or a file that grows or (in /proc) announces
    // nothing.
    std::vector<std::uint8_t> bytes(announced + 1);
    std::size_t length = 0;
    for (;;) {
        const ssize_t count = ::read(file.get(), bytes.data() + length, bytes.size() - length);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) throwError(errno, path);
        if (count == 0) break;
        length += count;
        if (length > maximumBytes) throwError(EFBIG, path);
        // From 1 byte with a limit of 100, the sizes are 2, 4 and so on up to 64, then 101. A full
        // buffer has to grow, since a read of zero bytes would look like the end.
        if (length == bytes.size()) bytes.resize(std::min(length * 2, maximumBytes + 1));
    }
    bytes.resize(length);
    return Data(std::move(bytes));
}

fs::path resolvedPath(const fs::path& path) {
    constexpr int maximumLinks = 40;  // as many as the system follows
    std::error_code failed;
    fs::path place = fs::absolute(path, failed);
    if (!place.has_filename()) place = place.parent_path();
    for (int links = 0; links < maximumLinks; ++links) {
        const fs::path resolved = fs::weakly_canonical(place, failed);
        if (failed) break;
        // A link to a missing file is still there.
        const fs::path target = fs::read_symlink(resolved, failed);
        // Fails where `resolved` is no link or doesn't exist, which makes it the answer.
        if (failed) return resolved;
        // A relative target counts from the link's folder; an absolute one replaces the whole
        // path.
        place = resolved.parent_path() / target;
    }
    return place.lexically_normal();
}

TemporaryFolder::TemporaryFolder(std::string_view namePrefix, const fs::path& parent)
    : folder(parent / (std::string(namePrefix) + UUID::random().string())) {
    // A taken name makes mkdir() fail, and after a throw here the destructor doesn't run, so a
    // folder that was there before isn't removed.
    if (::mkdir(folder.c_str(), 0700) != 0) throwError(errno, folder);
}

TemporaryFolder::~TemporaryFolder() {
    std::error_code ignored;
    fs::remove_all(folder, ignored);
}

void namingInFailures(const fs::path& file, const std::function<void()>& action) {
    try {
        action();
    } catch (const std::system_error& error) {
        throw std::system_error(error.code(), file.native());
    }
}

int errorCode(const std::exception& error) {
    const auto* system = dynamic_cast<const std::system_error*>(&error);
    return system ? system->code().value() : EBADMSG;
}

void throwError(int code, const fs::path& file) {
    throw std::system_error(code, std::generic_category(), file.native());
}

void throwLastError(const char* operation) {
    throw std::system_error(errno, std::generic_category(), operation);
}

}  // namespace zerafin
