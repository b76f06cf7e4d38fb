#pragma once

#include <filesystem>
#include <vector>

#include "core/corpus/CorpusReport.h"
#include "inspection/InspectionLimits.h"
#include "platform/files/Task.h"

namespace zerafin {

namespace IllustratorCorpusAssessment {

// Imports one file, proves that its documents can be kept and read again, and compares every page
// with them. A failure is told in the record. For a worker process.
CorpusFile prepare(const std::filesystem::path& source);

}  // namespace IllustratorCorpusAssessment

namespace IllustratorCorpusService {

// Assesses all files found, each in a worker of its own. Nothing here fails: problems become
// records and warnings.
CorpusReport assess(const std::vector<std::filesystem::path>& inputs,
                    const std::filesystem::path& workerExecutable, bool deduplicate,
                    const InspectionLimits&, double wallSeconds, const Task&);

}  // namespace IllustratorCorpusService

}  // namespace zerafin
