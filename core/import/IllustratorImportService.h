#pragma once

#include <filesystem>

#include "core/import/IllustratorImportResult.h"
#include "platform/files/Task.h"

namespace zerafin::IllustratorImportService {

struct Options {
    std::filesystem::path workerExecutable;  // a program with the --import-worker mode
    double wallSeconds = 0;                  // has to be set: the worker is ended after this time
    bool padArtboards = false;               // to whole points
};

// Has a worker process import the file. Every document in the result can be opened. Throws
// ImportServiceError, NativeDocumentError, Cancelled, and the errors of files and decoding; a file
// that can't be imported is no error but a result that says why.
IllustratorImportResult prepare(const std::filesystem::path& source, const Options&, const Task&);

}  // namespace zerafin::IllustratorImportService
