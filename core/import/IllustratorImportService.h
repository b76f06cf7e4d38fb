#pragma once

#include <filesystem>

#include "core/import/IllustratorImportResult.h"
#include "platform/files/Task.h"

namespace zerafin::IllustratorImportService {

struct Options {
    // The program zerafin-import, which is built along with the library. Where none is given, it is
    // the one beside the running program.
    std::filesystem::path workerExecutable;
    double wallSeconds = 0;     // has to be set: the worker is ended after this time
    bool padArtboards = false;  // to whole points
};

// Has a worker process import the file. Every document in the result can be opened. Throws
// ImportServiceError, NativeDocumentError, Cancelled, and the errors of files and decoding; a file
// that can't be imported is no error but a result that says why.
IllustratorImportResult prepare(const std::filesystem::path& source, const Options&, const Task&);

}  // namespace zerafin::IllustratorImportService
