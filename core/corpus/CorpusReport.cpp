/*
 * Turns a set of inspected files into coverage counts and a ranked list of what kept them from
 * importing fully. assemble() first moves the files into the report, then collects the outcomes of
 * each file, counts them by status and groups those that aren't supported by feature over all
 * files. Each group becomes one gap, and the gaps are sorted at the end. While this runs, the
 * groups point into the report's files, so that vector must not change. Feature names are the link
 * between the steps: grouping, guidance and severity compare them letter by letter.
 */
#include "core/corpus/CorpusReport.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

#include "inspection/ReportText.h"

namespace zerafin {

namespace {

// Limits only the examples listed for a gap, not the occurrences counted.
constexpr std::size_t maximumExamples = 8;

// Views of literals, which live as long as the program; makeGap() copies them into the gap's
// strings.
struct Guidance {
    std::string_view uncertainty, candidateEffort, suggestedAction;
};
constexpr Guidance textGuidance = {
    "Character recovery depends on mappings, font availability and source positioning; some intent "
    "is absent from PDF.",
    "Medium–large per encoding/font family",
    "Select representative required text cases; keep outlines or preserved pages explicit."};
// The keys must equal the feature names of the outcomes exactly. Renaming a feature on one side
// only sends it to otherGuidance without any error.
constexpr std::pair<std::string_view, Guidance> guidanceByFeature[] = {
    {"incomplete assessment",
     {"Coverage is unknown; unavailable files are not counted as successful imports.",
      "Triage first; implementation size unknown",
      "Resolve access/limits/failure and rerun before selecting feature work."}},
    {"editable text",
     {"A partial live-text outcome can depend on this Mac's installed font version. Review each "
      "detail; a screen match does not prove exact outlines.",
      "Medium–large investigation; font portability/licensing and shaping may change scope",
      "Decide whether the disclosed live-text approximation is acceptable; preserved pages retain "
      "screened appearance without character editing."}},
    {"text outlines", textGuidance},
    {"unsupported text", textGuidance},
    {"preview difference",
     {"512-side sRGB previews on white/black cannot prove every scale/profile; small affected "
      "regions may be diluted.",
      "Small diagnosis, implementation unknown",
      "Compare original and editable artwork at the affected location before attributing a "
      "cause."}},
    {"whole-page fallback",
     {"A refused regeneration may depend on annotations, compositing or native limits.",
      "Medium–large per construct",
      "Review the editable subset and decide whether a page-preserving alternative is required."}},
};
// Also what "page limitations" gets, as that feature has no entry above.
constexpr Guidance otherGuidance = {
    "Evidence is limited to encountered operations; PDF may not retain original Illustrator "
    "editing intent.",
    "Unknown until a representative failing construct is isolated",
    "Choose a representative file and required appearance/editability before creating an "
    "implementation commitment."};

const Guidance& guidance(std::string_view feature) {
    for (const auto& [name, texts] : guidanceByFeature)
        if (name == feature) return texts;
    return otherGuidance;
}

// Both are needed: a file can be assessed although its inspection stopped early. The gaps and
// isIncomplete() share this test, so they agree on which files are complete.
bool isComplete(const CorpusFile& file) {
    return file.state == CorpusFile::State::assessed && file.report.inspectionComplete;
}

// All that speaks for or against one file: its import's outcomes, and what they leave unsaid.
std::vector<ImportOutcome> assessmentOutcomes(const CorpusFile& file) {
    std::vector<ImportOutcome> outcomes;
    // Indexes into outcomes, by page, of those that aren't supported. Pointers would dangle when
    // the vector grows.
    std::unordered_map<std::int64_t, std::vector<std::size_t>> problemsOfPage;
    const auto add = [&](ImportOutcome outcome) {
        // The size before the push is the index the new outcome will get, so this has to come
        // first.
        if (outcome.status != CoverageStatus::supported)
            problemsOfPage[outcome.page].push_back(outcomes.size());
        outcomes.push_back(std::move(outcome));
    };
    for (const auto& outcome : file.report.importOutcomes.value_or(std::vector<ImportOutcome>()))
        // A fallback that is there is an option, not a gap.
        if (outcome.feature != "whole-page fallback" ||
            outcome.status == CoverageStatus::unsupported)
            add(outcome);
    // Page 0 stands for the file as a whole. This gives even a file without any import outcomes a
    // place among the gaps.
    if (!isComplete(file))
        add({0, "file", "incomplete assessment", CoverageStatus::unassessed, "Unknown", "Unknown",
             file.failure.value_or("Inspection or assessment did not complete.")});
    for (const auto& preview : file.previews) {
        if (preview.passesScreen) continue;
        add({preview.page, "page " + std::to_string(preview.page) + "/" + preview.mode + " preview",
             "preview difference", CoverageStatus::partial, "Bounded sRGB screen failed",
             "See import outcomes",
             "Visible difference requires review; a preview does not identify its cause."});
    }
    // Issues come last because they are added only if no problem collected above already tells of
    // them.
    for (const auto& page : file.pages)
        for (const auto& issue : page.issues) {
            // The place is the text before the first colon: "Text: no font" on page 2 gives "page
            // 2/Text". Without a colon the whole issue is used.
            const std::string location =
                "page " + std::to_string(page.number) + "/" + issue.substr(0, issue.find(':'));
            // By its place or by its words.
            const auto tellsOfIt = [&](std::size_t i) {
                return outcomes[i].location == location ||
                       outcomes[i].detail.find(issue) != std::string::npos;
            };
            // Supported outcomes aren't in this list, so they never hide an issue. An issue added
            // here joins it, and a later one on the same page with the same text before the colon
            // is passed over. A page without problems gets an empty list, and its first issue is
            // added.
            if (std::ranges::any_of(problemsOfPage[page.number], tellsOfIt)) continue;
            add({page.number, location, "page limitations", CoverageStatus::unsupported,
                 "Review page issue", "Incomplete editable subset", issue});
        }
    return outcomes;
}

void countStatuses(const std::vector<ImportOutcome>& outcomes, CorpusCoverage& coverage) {
    const auto count = [&](CoverageStatus status, std::int64_t& files) {
        // Adds 0 or 1, as files are counted and not outcomes: three partial outcomes and one
        // supported raise partialFiles by one and supportedFiles by one.
        files += std::ranges::any_of(outcomes,
                                     [&](const auto& outcome) { return outcome.status == status; });
    };
    count(CoverageStatus::supported, coverage.supportedFiles);
    count(CoverageStatus::unsupported, coverage.unsupportedFiles);
    count(CoverageStatus::partial, coverage.partialFiles);
    count(CoverageStatus::unassessed, coverage.unassessedFiles);
}

struct Occurrence {
    // Borrowed from the report's files, and also what tells one file from another when they are
    // counted.
    const CorpusFile* file;
    ImportOutcome outcome;
};

CorpusGap makeGap(const std::string& feature, const std::vector<Occurrence>& occurrences) {
    CorpusGap gap{.feature = feature, .occurrences = static_cast<std::int64_t>(occurrences.size())};
    std::set<const CorpusFile*> all;
    // A file can be in several of these sets, so the counts by status may add up to more than
    // affectedFiles. One file with one unsupported and two partial outcomes gives 3 occurrences, 1
    // affected, 1 unsupported and 1 partial.
    std::map<CoverageStatus, std::set<const CorpusFile*>> byStatus;
    for (const auto& [file, outcome] : occurrences) {
        all.insert(file);
        byStatus[outcome.status].insert(file);
        std::string example = file->id + " · " + outcome.location + " · " + outcome.detail;
        // Equal lines are listed once. The search is short, as the list never exceeds the maximum.
        if (gap.examples.size() < maximumExamples && std::ranges::count(gap.examples, example) == 0)
            gap.examples.push_back(std::move(example));
    }
    const auto count = [&](CoverageStatus status) {
        // A status that didn't occur gets an empty set here and so counts 0.
        return static_cast<std::int64_t>(byStatus[status].size());
    };
    gap.affectedFiles = static_cast<std::int64_t>(all.size());
    gap.unsupportedFiles = count(CoverageStatus::unsupported);
    gap.partialFiles = count(CoverageStatus::partial);
    gap.unassessedFiles = count(CoverageStatus::unassessed);
    // Needs the counts above. One unsupported file is enough for "high", while partial and
    // unassessed outcomes alone stay "medium".
    gap.severity = feature == "incomplete assessment" ? "verification"
                   : gap.unsupportedFiles > 0         ? "high"
                                                      : "medium";

    const Guidance& texts = guidance(feature);
    gap.uncertainty = texts.uncertainty;
    gap.candidateEffort = texts.candidateEffort;
    gap.suggestedAction = texts.suggestedAction;
    return gap;
}

// Severity outweighs numbers: a "high" gap in one file comes before a "medium" gap in nine.
// Feature names are unique among the gaps, so the last comparison leaves no ties and the order is
// the same on every run.
bool comesFirst(const CorpusGap& a, const CorpusGap& b) {
    const auto rank = [](const CorpusGap& gap) {
        return gap.severity == "verification" ? 0 : gap.severity == "high" ? 1 : 2;
    };
    if (rank(a) != rank(b)) return rank(a) < rank(b);
    if (a.affectedFiles != b.affectedFiles) return a.affectedFiles > b.affectedFiles;
    return a.feature < b.feature;
}

std::vector<AggregateFinding> inventory(const std::vector<CorpusFile>& files) {
    std::vector<FileReport> reports;
    for (const auto& file : files) reports.push_back(file.report);
    auto findings = BatchReport::assemble(reports, {}).aggregate;
    // Keeps what is neither supported nor named with the "import-" prefix. These findings never
    // enter the gaps.
    std::erase_if(findings, [](const AggregateFinding& finding) {
        return finding.status == CoverageStatus::supported ||
               finding.feature.starts_with("import-");
    });
    return findings;
}

}  // namespace

CorpusReport CorpusReport::assemble(std::vector<CorpusFile> files,
                                    std::vector<std::string> warnings, bool discoveryIncomplete) {
    // The files are moved in before anything points to them, so the pointers taken below refer to
    // the vector that stays.
    CorpusReport report{.generatedAt = reportTime(),
                        .environment = reportEnvironment(),
                        .files = std::move(files),
                        .warnings = std::move(warnings),
                        .discoveryIncomplete = discoveryIncomplete};
    CorpusCoverage& coverage = report.coverage;
    std::map<std::string, std::vector<Occurrence>> byFeature;
    for (const CorpusFile& file : report.files) {
        switch (file.state) {
            case CorpusFile::State::assessed:
                ++coverage.assessedFiles;
                break;
            case CorpusFile::State::failed:
                ++coverage.failedFiles;
                break;
            case CorpusFile::State::uninspected:
                ++coverage.uninspectedFiles;
                break;
        }
        auto outcomes = assessmentOutcomes(file);
        // Has to come before the loop below, which moves outcomes away and leaves out the
        // supported ones.
        countStatuses(outcomes, coverage);
        for (auto& outcome : outcomes)
            if (outcome.status != CoverageStatus::supported)
                byFeature[outcome.feature].push_back({&file, std::move(outcome)});
    }
    // Only features with at least one outcome that isn't supported have an entry, so no gap is
    // empty.
    for (const auto& [feature, occurrences] : byFeature)
        report.gaps.push_back(makeGap(feature, occurrences));
    std::ranges::sort(report.gaps, comesFirst);
    report.inventoryReview = inventory(report.files);
    return report;
}

// An empty set counts as incomplete; otherwise all_of would accept it, being true for no files.
bool CorpusReport::isIncomplete() const {
    return files.empty() || discoveryIncomplete ||
           !std::ranges::all_of(files, [](const CorpusFile& file) {
               // An absent sourceUnchanged doesn't equal true, so a file that couldn't be checked
               // again makes the report incomplete, just like a changed one.
               return isComplete(file) && file.sourceUnchanged == true;
           });
}

// The keys come from fields() in the header, so renaming one there changes the output for programs
// that read it.
std::string CorpusReport::json() const {
    return json::write(*this, json::Layout::pretty);
}

}  // namespace zerafin
