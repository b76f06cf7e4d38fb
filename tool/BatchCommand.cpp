/*
 * Turns command-line words into options and provides what the batch modes need around their work:
 * cancellation by signal, output that notices failure, and a report folder checked early. Parsing
 * either returns options with at least one input, returns nothing for help, or throws. Failures
 * while writing reports are reworded by writeReports into one short line with an error number.
 */
#include "tool/BatchCommand.h"

#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

namespace zerafin {

const std::string_view usageText =
    "Usage: zerafin-inspect [--output DIRECTORY] [--deduplicate] [--assess-imports] "
    "FILE_OR_FOLDER...\n"
    "Inspects .ai/.pdf files locally and reports unsupported editable-import features.\n"
    "Folder discovery is recursive, bounded, and excludes symlinks.\n"
    "--output writes report.json and report.md; otherwise Markdown goes to stdout.\n"
    "--assess-imports validates imports, native round-trips and bounded previews,\n"
    "producing corpus.json/corpus.md with suggested gaps awaiting user priority.\n"
    "It never creates live documents or changes the source files.\n"
    "Originals are never modified. Exit 2 means failed/incomplete inspection.\n";

std::optional<BatchOptions> BatchOptions::parse(Arguments arguments) {
    const auto isHelp = [](std::string_view word) { return word == "--help"; };
    // Help wins wherever it stands, even after an unknown option, and no words at all count as
    // asking for it.
    if (arguments.empty() || std::ranges::any_of(arguments, isHelp)) return std::nullopt;

    BatchOptions options;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        const std::string_view word = arguments[i];
        if (word == "--output") {
            // The next word is taken as it is, even when it starts with a dash.
            if (++i == arguments.size()) throw UsageError("Missing output directory.");
            options.output = arguments[i];
        } else if (word == "--deduplicate") {
            options.deduplicate = true;
        } else if (word == "--assess-imports") {
            options.assessImports = true;
        } else if (word.starts_with('-')) {
            // A lone "-" ends here too. A file whose name starts with a dash has to be given with
            // a folder, as in ./-a.pdf.
            throw UsageError("Unknown option. Use --help.");
        } else {
            options.inputs.emplace_back(word);
        }
    }
    if (options.inputs.empty()) throw UsageError("Provide a file or folder.");
    return options;
}

Task& interruptibleTask() {
    static Task task;
    struct sigaction action {};
    // The handler can be a plain function pointer because the task is static and needs no capture.
    action.sa_handler = [](int) { task.cancel(); };
    // System calls that can be restarted go on after the signal instead of failing with EINTR; the
    // task carries the news.
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        // Given no new action, sigaction just reports the one in force.
        struct sigaction inherited;
        ::sigaction(signal, nullptr, &inherited);
        if (inherited.sa_handler != SIG_IGN) ::sigaction(signal, &action, nullptr);  // as in nohup
    }
    // Otherwise, a parent that ignores it would have ours end without a status.
    ::signal(SIGCHLD, SIG_DFL);
    return task;
}

void print(std::string_view text) {
    // Flushed at once, since a full disk would otherwise show only when the buffer is written at
    // exit.
    if (std::fwrite(text.data(), 1, text.size(), stdout) != text.size() || std::fflush(stdout) != 0)
        throwLastError("standard output");
}

void printError(std::string_view text) {
    // The view need not end in a null character, so its length is passed along.
    std::fprintf(stderr, "%.*s\n", static_cast<int>(text.size()), text.data());
}

void writeReports(const std::string& reports, const std::function<void()>& write) {
    try {
        write();
    } catch (const std::exception& error) {
        // The user sees, for example, "Could not write corpus reports (20)." when the folder's
        // path leads through a file.
        throw std::runtime_error("Could not write " + reports + " (" +
                                 std::to_string(errorCode(error)) + ").");
    }
}

void makeReportFolder(const std::optional<std::filesystem::path>& folder) {
    if (!folder) return;
    std::filesystem::create_directories(*folder);
    // An existing folder passes the line above even if it is read-only. Making a file in a folder
    // takes both the right to write and the right to enter it.
    if (::access(folder->c_str(), W_OK | X_OK) != 0) throwError(errno, *folder);
}

}  // namespace zerafin
