/*
 * Builds the report on a batch of inspected files and writes it as JSON or Markdown. assemble()
 * first folds each file's import outcomes into its findings, then gathers the features found and
 * sums up each one over those merged files, so the totals agree with the file sections. json() and
 * markdown() only read the finished report. The append functions of the Markdown share one text:
 * each section starts with a line break and ends with one, which leaves a blank line between
 * sections in any combination.
 */
#include "inspection/BatchReport.h"

#include <algorithm>
#include <set>

#include "inspection/ReportText.h"
#include "platform/base/NumberText.h"

namespace zerafin {

// A file counts once, with its first finding of the feature; a second finding of the same feature
// in that file adds neither occurrences nor status. With counts 1 in one file and 4 and 100 in the
// next, the sum is 2 files and 5 occurrences.
std::optional<AggregateFinding> aggregateFinding(std::string_view feature,
                                                 const std::vector<FileReport>& files) {
    std::optional<AggregateFinding> sum;
    for (const FileReport& file : files) {
        const auto finding = std::ranges::find(file.findings, feature, &Finding::feature);
        if (finding == file.findings.end()) continue;
        // Later files may title the feature differently; the first title stays.
        if (!sum) {
            sum = {.feature = finding->feature, .title = finding->title, .status = finding->status};
        }
        sum->status = gravest(sum->status, finding->status);
        sum->affectedFiles += 1;
        sum->occurrences += finding->count;
    }
    return sum;
}

BatchReport BatchReport::assemble(const std::vector<FileReport>& files,
                                  std::vector<std::string> warnings) {
    BatchReport report{.generatedAt = reportTime(),
                       .environment = reportEnvironment(),
                       .warnings = std::move(warnings)};
    // The views point into the findings of report.files, so that vector must stay unchanged while
    // they are in use.
    std::set<std::string_view> features;
    // A loop of its own, because a growing vector relocates its reports; views are taken only once
    // it is complete.
    for (const FileReport& file : files) report.files.push_back(file.mergingImportOutcomes());
    for (const FileReport& file : report.files)
        for (const Finding& finding : file.findings) features.insert(finding.feature);

    // Each feature comes from one of these files, so the sum always has a value.
    for (const std::string_view feature : features)
        report.aggregate.push_back(*aggregateFinding(feature, report.files));
    // The set yields features in alphabetical order, and the stable sort keeps that order among
    // features with equally many files.
    std::ranges::stable_sort(report.aggregate, std::ranges::greater{},
                             &AggregateFinding::affectedFiles);
    return report;
}

// Only the members listed in fields() are written, so a new member needs an entry there to appear.
std::string BatchReport::json() const {
    return json::write(*this, json::Layout::pretty);
}

namespace {

// {"page 1", "page 2"} becomes "page 1; page 2".
std::string joinedCells(const std::vector<std::string>& texts) {
    std::string joined;
    for (const std::string& text : texts) {
        if (!joined.empty()) joined += "; ";
        joined += markdownCell(text);
    }
    return joined;
}

// Writes the table head even without outcomes, so the caller checks for that. Each row must fill
// the six columns of the head.
void appendOutcomes(std::string& out, const std::vector<ImportOutcome>& outcomes) {
    out +=
        "\n### Validated appearance and editability outcomes\n\n"
        "| Location | Feature | Status | Appearance | Editability / action | Detail |\n"
        "|---|---|---|---|---|---|\n";
    for (const ImportOutcome& outcome : outcomes) {
        out += "| " + markdownCell(outcome.location) + " | " + markdownCell(outcome.feature) +
               " | " + std::string(rawValue(outcome.status)) + " | " +
               markdownCell(outcome.appearance) + " | " + markdownCell(outcome.editability) +
               " | " + markdownCell(outcome.detail) + " |\n";
    }
}

// Details are left out when there are none, but the line of locations is always written.
void appendFinding(std::string& out, const Finding& finding) {
    out += "\n### " + markdownCell(finding.title) + " — " + std::string(rawValue(finding.status)) +
           "\n\n" + std::to_string(finding.count) + " occurrence(s). " +
           markdownCell(finding.consequence) + "\n\n";
    if (!finding.details.empty()) out += "Details: " + joinedCells(finding.details) + "\n\n";
    out += "Locations: " + joinedCells(finding.locations) + "\n";
}

void appendFile(std::string& out, const FileReport& file) {
    out += "\n## " + markdownCell(file.file) + "\n\nClassification: **" +
           markdownCell(file.classification) + "**. Inspection: **" +
           (file.inspectionComplete ? "complete within documented coverage" : "incomplete") +
           "**.\n\n";
    if (file.sha256) out += "SHA-256: " + *file.sha256 + "\n\n";
    if (file.failure) out += "Failure: " + markdownCell(*file.failure) + "\n\n";
    for (const PageSummary& page : file.pages) {
        out +=
            "- Page " + std::to_string(page.number) + ": " + numberText(page.width) + " × " +
            numberText(page.height) + " PDF points; rotation " + std::to_string(page.rotation) +
            "°. At Illustrator's 1 px = 1 pt convention, these are the same numeric dimensions.\n";
    }
    // Outcomes can be absent or an empty list; neither gets a table.
    if (file.importOutcomes && !file.importOutcomes->empty())
        appendOutcomes(out, *file.importOutcomes);
    for (const Finding& finding : file.findings) appendFinding(out, finding);
    if (file.warnings.empty()) return;
    out += "\nCoverage notes:\n\n";
    for (const std::string& warning : file.warnings) out += "- " + markdownCell(warning) + "\n";
}

}  // namespace

std::string BatchReport::markdown() const {
    std::string out = "# Illustrator compatibility inventory\n\nInspector " + inspectorVersion +
                      " · " + generatedAt + " · " + environment + "\n\n**" + importCapability +
                      "**\n\n"
                      "Statuses describe editable import into the current Zerafin build. "
                      "Inventory-only path detections are unassessed; supported/partial statuses "
                      "require actual per-file import validation. PDF paths do not reveal whether "
                      "an object originally was a rectangle, ellipse or boolean operation. Counts "
                      "are PDF operations/resources, not Illustrator object counts.\n\n";
    // The text above ends with a blank line, which lets these lines start a list.
    for (const std::string& warning : warnings) out += "- " + markdownCell(warning) + "\n";

    out +=
        "\n## Gap list\n\n| Feature | Status | Affected files | Occurrences |\n"
        "|---|---|---:|---:|\n";
    for (const AggregateFinding& finding : aggregate) {
        out += "| " + markdownCell(finding.title) + " | " + std::string(rawValue(finding.status)) +
               " | " + std::to_string(finding.affectedFiles) + " | " +
               std::to_string(finding.occurrences) + " |\n";
    }
    for (const FileReport& file : files) appendFile(out, file);
    return out;
}

}  // namespace zerafin
