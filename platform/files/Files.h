#pragma once

#include <cstddef>
#include <exception>
#include <filesystem>
#include <string_view>

#include "platform/base/Data.h"

// Failures of the file system are std::system_error with the value of errno.
namespace zerafin {

enum class Links { follow, refuse };

// A whole regular file. Folders, pipes and devices fail at once, a file with more bytes than that
// fails with EFBIG; at most one byte more is read, even while the file grows.
Data readFile(const std::filesystem::path&, std::size_t maximumBytes, Links = Links::follow);

// The file has its old content or all of the new one, and keeps its permissions. Only a regular
// file is replaced; a link to one stays a link.
void writeFileAtomically(const std::filesystem::path&, std::string_view bytes);

// A new folder of the user alone, removed with its content at the end.
class TemporaryFolder {
  public:
    explicit TemporaryFolder(std::string_view namePrefix);
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;

    const std::filesystem::path& path() const { return folder; }

  private:
    std::filesystem::path folder;
};

// The number that messages show: errno's value, or EBADMSG for content that could not be coded.
int errorCode(const std::exception&);

[[noreturn]] void throwLastError(const char* operation);

}  // namespace zerafin
