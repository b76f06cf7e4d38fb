/*
 * Finds the input files, has them assessed one after another by worker processes, and hands the
 * records to CorpusReport::assemble. A worker that fails or is cancelled is replaced by a record
 * made here, so one bad file doesn't end the run. Duplicates can be dropped only afterwards,
 * because the hash comes with the worker's result.
 */
#include <cstdio>
#include <set>

#include "core/corpus/IllustratorCorpus.h"
#include "core/worker/IsolatedWorker.h"
#include "inspection/InspectionService.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumResultBytes = 48 << 20;  // as much as the worker may write

using State = CorpusFile::State;

CorpusFile unavailableFile(const std::filesystem::path& file, const char* reportReason, State state,
                           const char* failure) {
    return {.report = FileReport::failed(reportedFileName(file), reportReason),
            .state = state,
            .failure = failure};
}

CorpusFile assessFile(const std::filesystem::path& file, const IsolatedWorkerOptions& options,
                      const Task& task) {
    // After a cancellation the loop still visits the remaining files; each gets a record here
    // without a worker being started.
    if (task.isCancelled())
        return unavailableFile(file, "Not assessed: cancelled.", State::uninspected,
                               "Cancelled before assessment.");
    try {
        return runIsolatedWorker<CorpusFile>(file, options, task);
    } catch (const std::exception&) {
        // A cancelled worker arrives here by the same exception as a broken one, and only the task
        // can tell them apart.
        if (task.isCancelled())
            return unavailableFile(file, "Assessment worker failed.", State::uninspected,
                                   "Assessment cancelled.");
        return unavailableFile(file, "Assessment worker failed.", State::failed,
                               "Isolated assessment failed or exceeded its wall/CPU, 768 MiB "
                               "memory or 48 MiB report limits.");
    }
}

// Counts from one with at least three digits: position 0 gives F001, position 999 gives F1000.
std::string fileID(std::size_t position) {
    char id[32];
    std::snprintf(id, sizeof id, "F%03zu", position + 1);
    return id;
}

}  // namespace

CorpusReport IllustratorCorpusService::assess(const std::vector<std::filesystem::path>& inputs,
                                              const std::filesystem::path& workerExecutable,
                                              bool deduplicate, const InspectionLimits& limits,
                                              double wallSeconds, const Task& task) {
    auto [paths, warnings] = InspectionService::discover(inputs, limits);
    // Must be taken before more warnings are added, since finding no files or omitting duplicates
    // doesn't make the discovery incomplete.
    const bool discoveryIncomplete = !warnings.empty();
    if (paths.empty())
        warnings.push_back("No .ai or .pdf files were found in the selected inputs.");

    const IsolatedWorkerOptions options{.workerExecutable = workerExecutable,
                                        .flag = "--corpus-worker",
                                        .maximumResultBytes = maximumResultBytes,
                                        .wallSeconds = wallSeconds};
    std::vector<CorpusFile> files;
    std::set<std::string> seen;
    for (std::size_t i = 0; i < paths.size(); ++i) {
        CorpusFile file = assessFile(paths[i], options, task);
        // Numbered by position in the discovered list, so an omitted duplicate leaves a gap: if
        // F002 is dropped, the next file is still F003.
        file.id = fileID(i);
        const auto& hash = file.report.sha256;
        // The insertion comes last so that only assessed files register their hash. A failed copy
        // thus can't cause a later, good one to be omitted.
        if (deduplicate && file.state == State::assessed && hash && !seen.insert(*hash).second)
            warnings.push_back("Duplicate content omitted after assessment (" + file.id +
                               "); hashes count unique files only.");
        else
            files.push_back(std::move(file));
    }
    return CorpusReport::assemble(std::move(files), std::move(warnings), discoveryIncomplete);
}

}  // namespace zerafin
