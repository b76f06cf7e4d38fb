/*
 * Maps each key to a file of that name in one folder and turns errors into absence. Reading gives
 * nothing on any standard exception, and writing swallows it. Booleans go through the same two
 * methods as the words "true" and "false". The folder comes from the environment or, failing that,
 * from the user database, and is made on the first write.
 */
#include "platform/session/StoredPreferences.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <exception>

#include "platform/files/Files.h"

namespace zerafin {

namespace {

// An unset variable and an empty one both give an empty path, which isn't absolute, so callers
// need just one test.
std::filesystem::path folderNamedBy(const char* variable) {
    const char* value = std::getenv(variable);
    return value ? value : "";
}

// Services run without the variable.
std::filesystem::path homeFolder() {
    const auto home = folderNamedBy("HOME");
    if (home.is_absolute()) return home;
    const passwd* user = ::getpwuid(::getuid());
    return user ? user->pw_dir : "/";
}

}  // namespace

StoredPreferences StoredPreferences::ofUser() {
    auto base = folderNamedBy("XDG_CONFIG_HOME");
    // A relative value is passed over like a missing one; otherwise the place would depend on the
    // working directory.
    if (!base.is_absolute()) base = homeFolder() / ".config";
    return StoredPreferences(base / "zerafin");
}

std::optional<Data> StoredPreferences::data(std::string_view key, std::size_t maximumBytes) const {
    try {
        return readFile(folder / key, maximumBytes);
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

std::optional<bool> StoredPreferences::boolean(std::string_view key) const {
    // Eight bytes hold either word. The comparison is exact, so "true" with a line break after it
    // reads as nothing.
    const auto stored = data(key, 8);
    if (!stored) return std::nullopt;
    if (stored->view() == "true") return true;
    if (stored->view() == "false") return false;
    return std::nullopt;
}

void StoredPreferences::setData(std::string_view key, std::string_view bytes) {
    try {
        // True only when the folder was made just now. One that existed keeps the permissions its
        // user gave it.
        if (std::filesystem::create_directories(folder))
            std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
        writeFileAtomically(folder / key, bytes);
    } catch (const std::exception&) {
    }
}

void StoredPreferences::setBoolean(std::string_view key, bool value) {
    setData(key, value ? "true" : "false");
}

}  // namespace zerafin
