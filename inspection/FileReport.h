#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "platform/json/Coding.h"

// What is known of one inspected file. The member names are the keys of the reports.
namespace zerafin {

enum class CoverageStatus { supported, partial, unsupported, unassessed };

constexpr std::pair<CoverageStatus, std::string_view> coverageStatusTexts[] = {
    {CoverageStatus::supported, "supported"},
    {CoverageStatus::partial, "partial"},
    {CoverageStatus::unsupported, "unsupported"},
    {CoverageStatus::unassessed, "unassessed"},
};
constexpr const auto& enumTexts(CoverageStatus) {
    return coverageStatusTexts;
}

// The one that counts where several are combined: unsupported before unassessed before partial.
CoverageStatus gravest(CoverageStatus, CoverageStatus);

// One feature met in a file. The feature is its key across files; those that begin with "import-"
// are made from import outcomes only.
struct Finding {
    std::string feature;
    std::string title;
    CoverageStatus status = CoverageStatus::unassessed;
    std::int64_t count = 0;
    std::vector<std::string> locations;
    std::vector<std::string> details;
    std::string consequence;

    static constexpr auto fields() {
        return std::tuple{json::field("feature", &Finding::feature),
                          json::field("title", &Finding::title),
                          json::field("status", &Finding::status),
                          json::field("count", &Finding::count),
                          json::field("locations", &Finding::locations),
                          json::field("details", &Finding::details),
                          json::field("consequence", &Finding::consequence)};
    }
    bool operator==(const Finding&) const = default;
};

struct PageSummary {
    std::int64_t number = 0;  // from 1
    double width = 0;         // in points
    double height = 0;
    std::int64_t rotation = 0;  // in degrees

    static constexpr auto fields() {
        return std::tuple{json::field("number", &PageSummary::number),
                          json::field("width", &PageSummary::width),
                          json::field("height", &PageSummary::height),
                          json::field("rotation", &PageSummary::rotation)};
    }
    bool operator==(const PageSummary&) const = default;
};

// How the import of one object or construct went.
struct ImportOutcome {
    std::int64_t page = 0;
    std::string location;
    std::string feature;
    CoverageStatus status = CoverageStatus::unassessed;
    std::string appearance;
    std::string editability;
    std::string detail;

    static constexpr auto fields() {
        return std::tuple{json::field("page", &ImportOutcome::page),
                          json::field("location", &ImportOutcome::location),
                          json::field("feature", &ImportOutcome::feature),
                          json::field("status", &ImportOutcome::status),
                          json::field("appearance", &ImportOutcome::appearance),
                          json::field("editability", &ImportOutcome::editability),
                          json::field("detail", &ImportOutcome::detail)};
    }
    bool operator==(const ImportOutcome&) const = default;
};

struct FileReport {
    std::string file;  // see reportedFileName
    std::optional<std::string> sha256;
    std::string classification;
    bool inspectionComplete = false;
    std::vector<PageSummary> pages;
    std::vector<Finding> findings;
    std::vector<std::string> warnings;
    std::optional<std::string> failure;
    std::optional<std::vector<ImportOutcome>> importOutcomes;
    std::int64_t elapsedMilliseconds = 0;

    static FileReport failed(std::string file, std::string reason);

    // With the import outcomes folded into the findings, in place of any that were there before.
    FileReport mergingImportOutcomes() const;

    static constexpr auto fields() {
        using R = FileReport;
        return std::tuple{json::field("file", &R::file),
                          json::field("sha256", &R::sha256),
                          json::field("classification", &R::classification),
                          json::field("inspectionComplete", &R::inspectionComplete),
                          json::field("pages", &R::pages),
                          json::field("findings", &R::findings),
                          json::field("warnings", &R::warnings),
                          json::field("failure", &R::failure),
                          json::field("importOutcomes", &R::importOutcomes),
                          json::field("elapsedMilliseconds", &R::elapsedMilliseconds)};
    }
    bool operator==(const FileReport&) const = default;
};

// The name by which reports show a file: its last path component as valid UTF-8, at most 180
// characters.
std::string reportedFileName(const std::filesystem::path& file);

}  // namespace zerafin
