#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "inspection/BatchReport.h"
#include "inspection/InspectionLimits.h"
#include "platform/files/Task.h"

// Inspects files one after another, each in a worker process, so that a file that crashes, hangs or
// floods the parser costs one failed report and never the batch. Nothing here fails: problems
// become warnings and failed reports.
namespace zerafin::InspectionService {

struct Discovery {
    std::vector<std::filesystem::path> files;
    std::vector<std::string> warnings;
};

// The files to inspect, sorted by path: those named directly, whatever they are, and the .ai and
// .pdf files in the folders. Links are skipped, and folder walks bounded in entries and time.
Discovery discover(const std::vector<std::filesystem::path>& inputs, const InspectionLimits&);

// `workerExecutable` is this program itself, or another one with its "--worker" mode.
BatchReport inspect(const std::vector<std::filesystem::path>& inputs,
                    const std::filesystem::path& workerExecutable, const InspectionLimits&,
                    bool deduplicate, const Task&);

FileReport runWorker(const std::filesystem::path& file,
                     const std::filesystem::path& workerExecutable, const InspectionLimits&,
                     const Task&);

}  // namespace zerafin::InspectionService
