/*
 * Runs files one at a time through a separate worker process and turns whatever comes of it into a
 * report. inspect takes the discovered files in order, calls runWorker for them and gathers
 * reports and warnings into one batch. runWorker hands over the limits and takes back the result
 * through JSON files in a temporary folder, and watches cancellation, time and memory while the
 * worker runs.
 */
#include "inspection/InspectionService.h"

#include <cerrno>
#include <chrono>
#include <set>
#include <system_error>

#include "native/ProcessLimits.h"
#include "platform/files/Files.h"
#include "platform/files/Process.h"

namespace zerafin::InspectionService {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

namespace {

// 1,048,576 bytes; a result one byte longer is refused.
constexpr std::size_t maximumReportBytes = 1 << 20;

}  // namespace

FileReport runWorker(const fs::path& file, const fs::path& workerExecutable,
                     const InspectionLimits& limits, const Task& task) {
    // The clock starts before the folder and the process are set up, so their cost counts towards
    // the wall time.
    const auto elapsed = [start = Clock::now()] {
        return std::chrono::duration<double>(Clock::now() - start);
    };
    const auto failed = [&](std::string reason) {
        return FileReport::failed(reportedFileName(file), std::move(reason));
    };
    try {
        const TemporaryFolder folder("zerafin-inspection-");
        const fs::path limitsFile = folder.path() / "limits.json";
        const fs::path resultFile = folder.path() / "result.json";
        writeFileAtomically(limitsFile, json::write(limits));

        Process worker(workerExecutable, {"--worker", file.native(), "--result",
                                          resultFile.native(), "--limits", limitsFile.native()});
        bool isMonitored = false;
        const char* breach = worker.supervise(task, [&]() -> const char* {
            const std::uint64_t residentBytes = zi_resident_bytes(worker.identifier());
            // Zero means no measurement; one reading above zero is enough to count as monitored.
            isMonitored = isMonitored || residentBytes > 0;
            // Cancellation comes first, so it is the reason given even when a limit is exceeded as
            // well.
            if (task.isCancelled()) return "Inspection cancelled.";
            if (elapsed().count() > limits.wallSeconds)
                return "Inspection exceeded its wall-time limit.";
            if (residentBytes > limits.maximumResidentBytes)
                return "Inspection exceeded its resident-memory limit.";
            return nullptr;
        });
        if (breach) return failed(breach);

        // Without the status, the result tells: a worker that fails leaves none.
        const auto end = worker.finish();
        if (end && end->status != 0) {
            return failed("The isolated parser stopped (status " + std::to_string(end->status) +
                          "); a resource limit or malformed input may have triggered it.");
        }
        // A worker may end before the first look at it; the system's own record speaks for it then.
        isMonitored = isMonitored || (end && end->peakResidentBytes <= limits.maximumResidentBytes);

        Data result;
        try {
            result = readFile(resultFile, maximumReportBytes);
        } catch (const std::system_error& error) {
            // Only the size has its own message here; a missing result file, for one, goes on to
            // the outer handler as error 2.
            if (error.code().value() != EFBIG) throw;
            return failed("Worker report exceeded its output-size limit.");
        }
        auto report = json::read<FileReport>(result.span());
        // Replaces the worker's own figure with the time seen from here, process start included.
        report.elapsedMilliseconds =
            std::chrono::duration_cast<std::chrono::milliseconds>(elapsed()).count();
        // The findings are kept, but a run whose memory was never seen must not pass as complete.
        if (!isMonitored) {
            report.inspectionComplete = false;
            report.warnings.push_back(
                "Resident-memory monitoring could not be confirmed for this worker.");
        }
        return report;
    } catch (const std::exception& error) {
        return failed("The isolated inspection helper could not run or return a valid report (" +
                      std::to_string(errorCode(error)) + ").");
    }
}

BatchReport inspect(const std::vector<fs::path>& inputs, const fs::path& workerExecutable,
                    const InspectionLimits& limits, bool deduplicate, const Task& task) {
    auto [files, warnings] = discover(inputs, limits);
    // Taken before the loop adds its own warnings, so that cancellation, duplicates or an empty
    // selection don't count as incomplete discovery.
    const bool discoveryIncomplete = !warnings.empty();
    std::vector<FileReport> reports;
    std::set<std::string> seenHashes;
    for (const fs::path& file : files) {
        if (task.isCancelled()) {
            warnings.push_back("Inspection cancelled; remaining files were not inspected.");
            break;
        }
        FileReport report = runWorker(file, workerExecutable, limits, task);
        // A report without a hash, such as that of a stopped worker, is never a duplicate. With
        // hashes a, b, a the third report is dropped and a warning stands in for it.
        if (deduplicate && report.sha256 && !seenHashes.insert(*report.sha256).second)
            warnings.push_back("A duplicate file was omitted by content hash.");
        else
            reports.push_back(std::move(report));
    }
    if (files.empty())
        warnings.push_back("No .ai or .pdf files were found in the selected inputs.");
    auto report = BatchReport::assemble(reports, std::move(warnings));
    report.discoveryIncomplete = discoveryIncomplete;
    return report;
}

}  // namespace zerafin::InspectionService
