#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string_view>

#include "platform/base/Data.h"

namespace zerafin {

// Values that outlive the program, each in a file of its own. A value that is missing, damaged or
// of another kind reads as nothing, and one that can't be written is lost without a word: nobody
// should be kept from drawing by that.
class StoredPreferences {
  public:
    explicit StoredPreferences(std::filesystem::path folder) : folder(std::move(folder)) {}
    // In the configuration folder of the user who runs the program.
    static StoredPreferences ofUser();

    std::optional<Data> data(std::string_view key, std::size_t maximumBytes) const;
    std::optional<bool> boolean(std::string_view key) const;
    void setData(std::string_view key, std::string_view bytes);
    void setBoolean(std::string_view key, bool);

  private:
    std::filesystem::path folder;
};

}  // namespace zerafin
