#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/Files.h"
#include "platform/files/Task.h"

// The command line that inspection and import assessment share.
namespace zerafin {

enum ExitStatus { finished = 0, incomplete = 2, wronglyUsed = 64, failed = 70 };

using Arguments = std::span<char* const>;  // without the program's name

struct UsageError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct BatchOptions {
    std::optional<std::filesystem::path> output;  // a folder
    bool deduplicate = false;
    bool assessImports = false;
    std::vector<std::filesystem::path> inputs;

    // Nothing when the user asks for help. Throws UsageError.
    static std::optional<BatchOptions> parse(Arguments);
};

extern const std::string_view usageText;

// This program's file, also when it was found through PATH or has been replaced since.
inline constexpr const char* thisProgram = "/proc/self/exe";

// The one task of this program: Ctrl-C, SIGTERM and a closed terminal cancel it.
Task& interruptibleTask();

// To standard output, all of it or a std::system_error.
void print(std::string_view);
void printError(std::string_view);

// Does what writes reports. Where that fails, it throws what the user is told.
void writeReports(const std::string& reports, const std::function<void()>& write);

// Before the work begins: afterwards, nobody wants to hear that the folder can't be written.
void makeReportFolder(const std::optional<std::filesystem::path>&);

// Into the folder as NAME.json and NAME.md, or else as Markdown to standard output.
template <class Report>
void deliver(const Report& report, const std::optional<std::filesystem::path>& folder,
             const std::string& name, const std::string& summary) {
    if (!folder) return print(report.markdown() + "\n");
    makeReportFolder(folder);
    writeFileAtomically(*folder / (name + ".json"), report.json());
    writeFileAtomically(*folder / (name + ".md"), report.markdown());
    print(summary + " Reports written to the selected directory.\n");
}

}  // namespace zerafin
