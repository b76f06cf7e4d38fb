/*
 * Ranks statuses, folds the import outcomes of a file into its findings and makes file names fit
 * for a report. The ranking decides which status remains when several outcomes or files share a
 * feature.
 */
#include "inspection/FileReport.h"

#include <map>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

// Unassessed ranks above partial, so an unknown is not hidden by a known partial result. A value
// outside the enumeration counts as gravest.
int severity(CoverageStatus status) {
    switch (status) {
        case CoverageStatus::supported:
            return 0;
        case CoverageStatus::partial:
            return 1;
        case CoverageStatus::unassessed:
            return 2;
        case CoverageStatus::unsupported:
            return 3;
    }
    return 3;
}

constexpr std::string_view importPrefix = "import-";
constexpr std::size_t maximumImportLocations = 12;

}  // namespace

CoverageStatus gravest(CoverageStatus a, CoverageStatus b) {
    return severity(a) >= severity(b) ? a : b;
}

FileReport FileReport::failed(std::string file, std::string reason) {
    return {.file = std::move(file),
            .classification = "inspection-failed",
            .failure = std::move(reason)};
}

FileReport FileReport::mergingImportOutcomes() const {
    FileReport merged = *this;
    // Findings from an earlier merge go first, so merging twice gives the same result as merging
    // once.
    std::erase_if(merged.findings,
                  [](const Finding& finding) { return finding.feature.starts_with(importPrefix); });
    if (!importOutcomes) return merged;

    // The keys are views into this report's outcomes, which stay unchanged here. The map also puts
    // the new findings in alphabetical order.
    std::map<std::string_view, Finding> imported;
    for (const ImportOutcome& outcome : *importOutcomes) {
        const auto [entry, isNew] = imported.try_emplace(outcome.feature);
        Finding& finding = entry->second;
        if (isNew) {
            finding = {.feature = std::string(importPrefix) + outcome.feature,
                       .title = "Import: " + outcome.feature,
                       .status = outcome.status,
                       .consequence =
                           "Appearance and editability are reported separately in validated import "
                           "outcomes. Whole-page fallback availability does not imply editable "
                           "internal artwork."};
        }
        finding.status = gravest(finding.status, outcome.status);
        finding.count += 1;
        // Both lists grow together, so entries at the same index belong to the same outcome. The
        // count goes on: 18 outcomes give a count of 18 with 12 locations.
        if (finding.locations.size() < maximumImportLocations) {
            finding.locations.push_back(outcome.location);
            finding.details.push_back(outcome.detail);
        }
    }
    for (auto& [feature, finding] : imported) merged.findings.push_back(std::move(finding));
    return merged;
}

std::string reportedFileName(const std::filesystem::path& file) {
    // Only the last part of the path is reported, without its folders. It is repaired before the
    // cut, so that the 180 characters are counted in valid text.
    const std::string name = repairedUTF8(file.filename().native());
    return std::string(firstCharacters(name, 180));
}

}  // namespace zerafin
