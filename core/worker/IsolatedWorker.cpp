/*
 * Runs a worker program on one source file and hands back the bytes of the result file it wrote.
 * The worker gets both paths as arguments, while a callback watches cancellation, time and memory.
 * Once the worker has ended, its status is judged and the file is read, with a limit on its size.
 */
#include "core/worker/IsolatedWorker.h"

#include <cerrno>
#include <chrono>
#include <cstdint>
#include <system_error>

#include "native/ProcessLimits.h"
#include "platform/files/Files.h"
#include "platform/files/Process.h"

namespace zerafin {

namespace {

constexpr std::uint64_t maximumResidentBytes = 768 << 20;

}  // namespace

Data isolatedWorkerResult(const std::filesystem::path& source, const IsolatedWorkerOptions& options,
                          const Task& task) {
    // Declared before the worker, so it is destroyed after it and lasts until the result is read.
    const TemporaryFolder folder("zerafin-import-");
    const std::filesystem::path resultFile = folder.path() / "import.json";
    std::vector<std::string> arguments{options.flag, source.native(), "--result",
                                       resultFile.native()};
    arguments.insert(arguments.end(), options.extraArguments.begin(), options.extraArguments.end());

    // A task cancelled by now starts no worker.
    task.check();
    Process worker(options.workerExecutable, arguments);
    const auto start = std::chrono::steady_clock::now();
    const char* breach = worker.supervise(task, [&]() -> const char* {
        if (task.isCancelled()) return "Illustrator import cancelled.";
        const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
        if (elapsed.count() > options.wallSeconds)
            return "Illustrator import exceeded its wall-time limit.";
        if (zi_resident_bytes(worker.identifier()) > maximumResidentBytes)
            return "Illustrator import exceeded its memory limit.";
        return nullptr;
    });
    // Comes before the breach is looked at, so that cancelling ends in Cancelled and not in an
    // ImportServiceError.
    task.check();
    if (breach) throw ImportServiceError(breach);
    // Without the status, the result tells: a worker that fails leaves none.
    const auto end = worker.finish();
    // With a status, only 0 passes, and a missing file then fails in the reading below.
    if (end ? end->status != 0 : !std::filesystem::exists(resultFile)) {
        throw ImportServiceError(
            "The isolated Illustrator importer stopped. The file may be malformed or exceed a "
            "resource limit.");
    }
    try {
        return readFile(resultFile, options.maximumResultBytes);
    } catch (const std::system_error& error) {
        if (error.code().value() != EFBIG) throw;
        throw ImportServiceError("Import preparation exceeded its result-size limit.");
    }
}

}  // namespace zerafin
