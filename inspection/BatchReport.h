#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "inspection/FileReport.h"

namespace zerafin {

// One feature across all files of a batch.
struct AggregateFinding {
    std::string feature;
    std::string title;  // of the first file that has it
    CoverageStatus status = CoverageStatus::unassessed;
    std::int64_t affectedFiles = 0;
    std::int64_t occurrences = 0;

    static constexpr auto fields() {
        using F = AggregateFinding;
        return std::tuple{json::field("feature", &F::feature), json::field("title", &F::title),
                          json::field("status", &F::status),
                          json::field("affectedFiles", &F::affectedFiles),
                          json::field("occurrences", &F::occurrences)};
    }
    bool operator==(const AggregateFinding&) const = default;
};

// Nothing when no file has the feature.
std::optional<AggregateFinding> aggregateFinding(std::string_view feature,
                                                 const std::vector<FileReport>&);

struct BatchReport {
    std::int64_t schemaVersion = 1;
    std::string inspectorVersion = "0.5.0";
    std::string generatedAt;  // ISO 8601, UTC, whole seconds
    std::string environment;
    std::vector<FileReport> files;
    std::vector<std::string> warnings;
    std::vector<AggregateFinding> aggregate;  // the most widespread feature first
    std::string importCapability =
        "PDF-compatible Illustrator paths, managed appearance and validated text can be imported "
        "after per-file review. Unsupported text/appearance is explicit; preserved PDF pages are "
        "appearance-only and require a successful fallback check.";
    // Not in the files: whether anything was skipped or remained unseen, as the warnings tell.
    bool discoveryIncomplete = false;

    static BatchReport assemble(const std::vector<FileReport>&, std::vector<std::string> warnings);

    // For programs. Fails only for a page size that is not finite.
    std::string json() const;
    // For people.
    std::string markdown() const;

    static constexpr auto fields() {
        using R = BatchReport;
        return std::tuple{json::field("schemaVersion", &R::schemaVersion),
                          json::field("inspectorVersion", &R::inspectorVersion),
                          json::field("generatedAt", &R::generatedAt),
                          json::field("environment", &R::environment),
                          json::field("files", &R::files),
                          json::field("warnings", &R::warnings),
                          json::field("aggregate", &R::aggregate),
                          json::field("importCapability", &R::importCapability)};
    }
};

}  // namespace zerafin
