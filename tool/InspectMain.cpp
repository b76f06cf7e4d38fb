// zerafin-inspect: the batch tool, and the worker that inspects one file for it.

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "inspection/InspectionService.h"
#include "inspection/PDFInspector.h"
#include "native/ProcessLimits.h"
#include "tool/BatchCommand.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumLimitsFileBytes = 8191;

// --worker FILE --result PATH --limits PATH
ExitStatus runWorker(Arguments arguments) {
    // Limits go on before the arguments are checked or any file is read, so everything the worker
    // does runs under them.
    zi_limit_worker();
    using Word = std::string_view;
    // The mode word counts too: six arguments are --worker, FILE, --result, PATH, --limits, PATH,
    // at indexes 0 to 5.
    if (arguments.size() != 6 || arguments[2] != Word("--result") ||
        arguments[4] != Word("--limits"))
        return wronglyUsed;
    try {
        Data limits;
        try {
            limits = readFile(arguments[5], maximumLimitsFileBytes);
        } catch (const std::system_error& error) {
            // EFBIG is told apart from other read errors, so an oversized limits file counts as
            // wrong usage and an unreadable one as a failure.
            return error.code().value() == EFBIG ? wronglyUsed : failed;
        }
        const FileReport report =
            PDFInspector::inspect(arguments[1], json::read<InspectionLimits>(limits.span()));
        // The exit status says only that a report was written. A report with a failure or an
        // incomplete inspection still ends in finished, so the caller must read the report itself.
        writeFileAtomically(arguments[3], json::write(report));
        return finished;
    } catch (const std::exception&) {
        return failed;
    }
}

// Importing needs the libraries for drawing and fonts. Loading them takes longer than inspecting a
// small file, so the modes that import are a program of their own beside this one.
ExitStatus continueInImportProgram(char** words) {
    std::error_code ignored;
    const auto program = std::filesystem::read_symlink(thisProgram, ignored);
    ::execv((program.parent_path() / "zerafin-import").c_str(), words);
    // execv returns only when it could not start the program, so reaching this line is itself the
    // error.
    printError("The program zerafin-import is missing beside this one.");
    return failed;
}

ExitStatus runBatch(const BatchOptions& options) {
    // The folder is made before the inspection, so trouble with it shows up before the long work
    // starts.
    writeReports("reports", [&] { makeReportFolder(options.output); });
    const Task& task = interruptibleTask();
    const BatchReport report =
        InspectionService::inspect(options.inputs, thisProgram, {}, options.deduplicate, task);
    writeReports("reports", [&] {
        deliver(report, options.output, "report",
                "Inspected " + std::to_string(report.files.size()) + " file(s); " +
                    std::to_string(report.aggregate.size()) + " feature categories.");
    });
    const auto isDone = [](const FileReport& file) {
        return file.inspectionComplete && !file.failure;
    };
    // all_of is true for an empty list, hence the separate check for no files. With three files of
    // which one has a failure, the report is still delivered but the status is incomplete.
    const bool isComplete = !report.files.empty() && !report.discoveryIncomplete &&
                            !task.isCancelled() && std::ranges::all_of(report.files, isDone);
    return isComplete ? finished : incomplete;
}

// The internal modes are matched on the first argument alone, before BatchOptions parses anything.
ExitStatus run(char** words, Arguments arguments) {
    const std::string_view mode = arguments.empty() ? "" : arguments[0];
    if (mode == "--worker") return runWorker(arguments);
    if (mode == "--corpus-worker" || mode == "--import-worker")
        return continueInImportProgram(words);
    try {
        const auto options = BatchOptions::parse(arguments);
        if (!options) {
            print(usageText);
            return finished;
        }
        return options->assessImports ? continueInImportProgram(words) : runBatch(*options);
    } catch (const std::exception& error) {
        printError(error.what());
        return wronglyUsed;
    }
}

}  // namespace

}  // namespace zerafin

// Arguments leaves out the program name, while words stays whole because execv needs the full,
// null-terminated list.
int main(int count, char** words) {
    return zerafin::run(words, zerafin::Arguments(words + 1, words + count));
}
