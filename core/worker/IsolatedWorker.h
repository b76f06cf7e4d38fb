#pragma once

#include <cstddef>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/base/Data.h"
#include "platform/files/Task.h"
#include "platform/json/Coding.h"

namespace zerafin {

// The message is for the user.
struct ImportServiceError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct IsolatedWorkerOptions {
    std::filesystem::path workerExecutable;
    std::string flag;  // the worker mode
    std::size_t maximumResultBytes = 0;
    double wallSeconds = 0;  // the worker is ended after this time
    std::vector<std::string> extraArguments;
};

// The JSON text that the worker made of the source file.
Data isolatedWorkerResult(const std::filesystem::path& source, const IsolatedWorkerOptions&,
                          const Task&);

// Has one source file handled by a worker process and returns its result. Throws ImportServiceError
// when the worker fails or breaks a limit, Cancelled, and the errors of files, launch and decoding.
// In every case the worker has ended and nothing is left on the disk.
template <class Result>
Result runIsolatedWorker(const std::filesystem::path& source, const IsolatedWorkerOptions& options,
                         const Task& task) {
    return json::read<Result>(isolatedWorkerResult(source, options, task).span());
}

}  // namespace zerafin
