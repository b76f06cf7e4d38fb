/*
 * Gives a test a scratch directory and points TMPDIR at a directory inside it until destruction,
 * so that files which the tested code forgets there can be detected. The variable belongs to the
 * whole process, so two such folders alive at once would overwrite each other's setting.
 */
#pragma once

#include <cstdlib>
#include <fstream>

#include "platform/files/Files.h"

namespace zerafin {

// A folder for one test, with another in it that serves as the system's temporary folder meanwhile.
class TestFolder : public TemporaryFolder {
  public:
    TestFolder() : TemporaryFolder("zerafin-test-") {
        std::filesystem::create_directory(temporary);
        ::setenv("TMPDIR", temporary.c_str(), 1);
    }
    ~TestFolder() { ::unsetenv("TMPDIR"); }

    std::filesystem::path write(const std::filesystem::path& name, std::string_view text) const {
        std::filesystem::create_directories((path() / name).parent_path());
        // The unnamed stream closes at the end of this statement, so the text is in the file
        // before the path is returned.
        std::ofstream(path() / name) << text;
        return path() / name;
    }
    std::filesystem::path writeScript(std::string_view commands) const {
        const auto script = write("script", "#!/bin/sh\n" + std::string(commands));
        std::filesystem::permissions(script, std::filesystem::perms::owner_all);
        return script;
    }

    bool hasLeftovers() const { return !std::filesystem::is_empty(temporary); }

  private:
    const std::filesystem::path temporary = path() / "tmp";
};

}  // namespace zerafin
