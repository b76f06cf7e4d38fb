#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "inspection/BatchReport.h"
#include "inspection/FileReport.h"

// How well a set of files comes through the editable import. The member names are the keys of the
// reports.
namespace zerafin {

// A page beside one native document made of it, both drawn small. Errors are in steps of 8-bit
// channels, each from the background on which it is larger.
struct CorpusPreview {
    int page = 0;
    std::string mode;  // "editable" or "preserved"
    int width = 0, height = 0;
    double meanChannelError = 0;
    double severeChannelFraction = 0;
    double inkMeanChannelError = 0;  // where there is more than background
    bool passesScreen = false;

    static constexpr auto fields() {
        using P = CorpusPreview;
        return std::tuple{json::field("page", &P::page),
                          json::field("mode", &P::mode),
                          json::field("width", &P::width),
                          json::field("height", &P::height),
                          json::field("meanChannelError", &P::meanChannelError),
                          json::field("severeChannelFraction", &P::severeChannelFraction),
                          json::field("inkMeanChannelError", &P::inkMeanChannelError),
                          json::field("passesScreen", &P::passesScreen)};
    }
    bool operator==(const CorpusPreview&) const = default;
};

struct CorpusPage {
    int number = 0;
    int paths = 0;  // all editable objects but text
    int textObjects = 0;
    int preservedPages = 0;  // 1 when the page can also be kept as it looks
    std::vector<std::string> issues, notes;

    static constexpr auto fields() {
        using P = CorpusPage;
        return std::tuple{json::field("number", &P::number),
                          json::field("paths", &P::paths),
                          json::field("textObjects", &P::textObjects),
                          json::field("preservedPages", &P::preservedPages),
                          json::field("issues", &P::issues),
                          json::field("notes", &P::notes)};
    }
    bool operator==(const CorpusPage&) const = default;
};

struct CorpusFile {
    enum class State { assessed, failed, uninspected };

    std::string id;  // "F001" and so on, in the order of discovery
    FileReport report;
    State state = State::assessed;
    std::optional<bool> sourceUnchanged;  // absent when it couldn't be looked at again
    std::optional<bool> nativeRoundTrip;  // absent when the check wasn't reached
    std::vector<CorpusPage> pages;
    std::vector<CorpusPreview> previews;
    std::optional<std::string> failure;

    static constexpr auto fields() {
        using F = CorpusFile;
        return std::tuple{json::field("id", &F::id),
                          json::field("report", &F::report),
                          json::field("state", &F::state),
                          json::field("sourceUnchanged", &F::sourceUnchanged),
                          json::field("nativeRoundTrip", &F::nativeRoundTrip),
                          json::field("pages", &F::pages),
                          json::field("previews", &F::previews),
                          json::field("failure", &F::failure)};
    }
    bool operator==(const CorpusFile&) const = default;
};

inline constexpr std::pair<CorpusFile::State, std::string_view> corpusStateTexts[] = {
    {CorpusFile::State::assessed, "assessed"},
    {CorpusFile::State::failed, "failed"},
    {CorpusFile::State::uninspected, "uninspected"},
};
constexpr const auto& enumTexts(CorpusFile::State) {
    return corpusStateTexts;
}

// A feature that kept files from importing fully.
struct CorpusGap {
    std::string feature;
    std::string severity;
    std::int64_t affectedFiles = 0;
    std::int64_t unsupportedFiles = 0, partialFiles = 0, unassessedFiles = 0;
    std::int64_t occurrences = 0;
    std::vector<std::string> examples;
    std::string uncertainty, candidateEffort, suggestedAction;
    std::string decision = "Awaiting user priority; not approved for implementation";

    static constexpr auto fields() {
        using G = CorpusGap;
        return std::tuple{json::field("feature", &G::feature),
                          json::field("severity", &G::severity),
                          json::field("affectedFiles", &G::affectedFiles),
                          json::field("unsupportedFiles", &G::unsupportedFiles),
                          json::field("partialFiles", &G::partialFiles),
                          json::field("unassessedFiles", &G::unassessedFiles),
                          json::field("occurrences", &G::occurrences),
                          json::field("examples", &G::examples),
                          json::field("uncertainty", &G::uncertainty),
                          json::field("candidateEffort", &G::candidateEffort),
                          json::field("suggestedAction", &G::suggestedAction),
                          json::field("decision", &G::decision)};
    }
    bool operator==(const CorpusGap&) const = default;
};

// Numbers of files. The first three add up to all; the others count files with such an outcome.
struct CorpusCoverage {
    std::int64_t assessedFiles = 0, failedFiles = 0, uninspectedFiles = 0;
    std::int64_t supportedFiles = 0, unsupportedFiles = 0, partialFiles = 0, unassessedFiles = 0;

    static constexpr auto fields() {
        using C = CorpusCoverage;
        return std::tuple{json::field("assessedFiles", &C::assessedFiles),
                          json::field("failedFiles", &C::failedFiles),
                          json::field("uninspectedFiles", &C::uninspectedFiles),
                          json::field("supportedFiles", &C::supportedFiles),
                          json::field("unsupportedFiles", &C::unsupportedFiles),
                          json::field("partialFiles", &C::partialFiles),
                          json::field("unassessedFiles", &C::unassessedFiles)};
    }
    bool operator==(const CorpusCoverage&) const = default;
};

struct CorpusReport {
    std::int64_t schemaVersion = 1;
    std::string inspectorVersion = "0.5.0";
    std::string generatedAt, environment;
    std::vector<CorpusFile> files;
    std::vector<std::string> warnings;
    bool discoveryIncomplete = false;
    CorpusCoverage coverage;
    std::vector<CorpusGap> gaps;                    // what to look at first comes first
    std::vector<AggregateFinding> inventoryReview;  // declared features, used or not
    std::string decisions =
        "No compatibility expansion has been approved by this generated report.";

    // Counts the coverage and derives the gaps.
    static CorpusReport assemble(std::vector<CorpusFile>, std::vector<std::string> warnings,
                                 bool discoveryIncomplete);

    bool isIncomplete() const;
    std::string json() const;      // for programs
    std::string markdown() const;  // for people

    static constexpr auto fields() {
        using R = CorpusReport;
        return std::tuple{json::field("schemaVersion", &R::schemaVersion),
                          json::field("inspectorVersion", &R::inspectorVersion),
                          json::field("generatedAt", &R::generatedAt),
                          json::field("environment", &R::environment),
                          json::field("files", &R::files),
                          json::field("warnings", &R::warnings),
                          json::field("discoveryIncomplete", &R::discoveryIncomplete),
                          json::field("coverage", &R::coverage),
                          json::field("gaps", &R::gaps),
                          json::field("inventoryReview", &R::inventoryReview),
                          json::field("decisions", &R::decisions)};
    }
    bool operator==(const CorpusReport&) const = default;
};

}  // namespace zerafin
