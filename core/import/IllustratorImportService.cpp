/*
 * Runs an import in a worker process with limits on time and result size, and returns the result
 * only after decoding each document in it once.
 */
#include "core/import/IllustratorImportService.h"

#include "core/document/NativeDocumentFormat.h"
#include "core/worker/IsolatedWorker.h"

namespace zerafin::IllustratorImportService {

namespace {

// On Linux /proc/self/exe links to the running program, so the folder found doesn't depend on the
// working directory.
std::filesystem::path programBesideThisOne() {
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const auto program = folder / "zerafin-import";
    if (!std::filesystem::exists(program))
        throw ImportServiceError("The program zerafin-import is missing in " + folder.native() +
                                 ".");
    return program;
}

}  // namespace

IllustratorImportResult prepare(const std::filesystem::path& source, const Options& options,
                                const Task& task) {
    IsolatedWorkerOptions worker{.workerExecutable = options.workerExecutable.empty()
                                                         ? programBesideThisOne()
                                                         : options.workerExecutable,
                                 .flag = "--import-worker",
                                 .maximumResultBytes = IllustratorImportResult::maximumBytes,
                                 .wallSeconds = options.wallSeconds};
    if (options.padArtboards) worker.extraArguments = {"--pad-artboards"};
    auto result = runIsolatedWorker<IllustratorImportResult>(source, worker, task);
    // The decoded content is thrown away. The call is there for its exception, which keeps a
    // result with an unreadable document from reaching the caller.
    for (const auto* document : {&result.editableDocument, &result.preservedDocument})
        if (*document) NativeDocumentFormat::decodeFile((*document)->span());
    return result;
}

}  // namespace zerafin::IllustratorImportService
