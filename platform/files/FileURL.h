#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace zerafin {

// A file of this machine, as stored texts name it: "file:///home/me/My%20Drawing.zerafin".
class FileURL {
  public:
    FileURL() = default;
    FileURL(const std::filesystem::path&);

    // Nothing for addresses of other kinds.
    static std::optional<FileURL> parse(std::string_view);
    std::string string() const;

    const std::filesystem::path& path() const { return file; }  // absolute, or empty

    bool operator==(const FileURL&) const = default;

  private:
    std::filesystem::path file;
};

}  // namespace zerafin
