#pragma once

#include <sys/types.h>

#include <cstddef>
#include <exception>
#include <filesystem>
#include <functional>
#include <string_view>

#include "platform/base/Data.h"

// Failures of the file system are std::system_error with the value of errno.
namespace zerafin {

enum class Links { follow, refuse };

// A whole regular file. Folders, pipes and devices fail at once, a file with more bytes than that
// fails with EFBIG; at most one byte more is read, even while the file grows.
Data readFile(const std::filesystem::path&, std::size_t maximumBytes, Links = Links::follow);

// The path without links, "." and "..", also of a file that doesn't exist yet.
std::filesystem::path resolvedPath(const std::filesystem::path&);

// The file has its old content or all of the new one, and keeps its permissions. Only a regular
// file that the user may write is replaced; a link stays a link.
void writeFileAtomically(const std::filesystem::path&, std::string_view bytes);

// The same for what a user keeps: it is on the disk before this returns.
void saveFile(const std::filesystem::path&, std::string_view bytes);

// A new file, complete and on the disk, or none. A name that is taken fails with EEXIST.
void createFile(const std::filesystem::path&, std::string_view bytes, mode_t = 0666);

// Renames a file or folder at once. A name that is taken fails with EEXIST.
void moveToFreeName(const std::filesystem::path& from, const std::filesystem::path& to);

// Puts on the disk what a file contains, or which names a folder holds. A file that was created or
// renamed lasts only once its folder is there too.
void synchronize(const std::filesystem::path&);

// With the folders above it, all of the user alone. It may be there already.
void createPrivateFolder(const std::filesystem::path&);

// Puts on the disk all that was written to the file system that holds a folder. For many files at
// once, much faster than one by one.
void synchronizeFileSystem(const std::filesystem::path& folder);

// A new folder of the user alone, removed with its content at the end.
class TemporaryFolder {
  public:
    explicit TemporaryFolder(
        std::string_view namePrefix,
        const std::filesystem::path& parent = std::filesystem::temp_directory_path());
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;

    const std::filesystem::path& path() const { return folder; }

  private:
    std::filesystem::path folder;
};

// Runs what works on a stand-in for a file or folder. Its failures name the one that users know.
void namingInFailures(const std::filesystem::path&, const std::function<void()>& action);

// The number that messages show: errno's value, or EBADMSG for content that could not be coded.
int errorCode(const std::exception&);

// For code that calls the system itself: with a value of errno, or with what errno is now.
[[noreturn]] void throwError(int code, const std::filesystem::path&);
[[noreturn]] void throwLastError(const char* operation);

}  // namespace zerafin
