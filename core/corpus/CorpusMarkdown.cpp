/*
 * Writes an assembled CorpusReport as Markdown for people. markdown() owns one string, and the
 * helpers append their parts to it in a fixed order: counts and explanations, warnings, gaps,
 * inventory, then the evidence for each file with its pages and previews. Nothing is counted or
 * sorted here, so numbers and order are those the report already holds. The helpers rely on each
 * other's line breaks: a heading brings its own blank line, and a list expects the line before it
 * to be finished.
 */
#include "core/corpus/CorpusReport.h"
#include "inspection/ReportText.h"
#include "platform/base/NumberText.h"

namespace zerafin {

namespace {

std::string number(std::int64_t value) {
    return std::to_string(value);
}

// Three outcomes from one optional: the absent text is used only when there is no value, so "not
// known" never reads as "false". A plain bool converts to an optional that has a value.
std::string truth(std::optional<bool> value, const char* absent) {
    return !value ? absent : *value ? "true" : "false";
}

// Each text becomes a line of its own behind the mark. An empty list adds nothing, not even a line
// break.
void appendList(std::string& out, const char* mark, const std::vector<std::string>& texts) {
    for (const auto& text : texts) out += mark + markdownCell(text) + "\n";
}

void appendGaps(std::string& out, const std::vector<CorpusGap>& gaps) {
    out +=
        "\n## Suggested gaps awaiting user priority\n\n"
        "| Feature | Severity | Files | Unsupported | Partial | Unassessed | Occurrences |\n"
        "|---|---|---:|---:|---:|---:|---:|\n";
    // The table's header stands even without rows. The line break that opens this sentence leaves
    // a blank line, which keeps the sentence out of the table.
    if (gaps.empty())
        out +=
            "\nNo confirmed gaps were reported in the assessed subset. Coverage limits still "
            "apply.\n";
    // All rows come before any details, because a blank line or heading between them would end the
    // table. Hence the two passes over the same gaps.
    for (const auto& gap : gaps)
        out += "| " + markdownCell(gap.feature) + " | " + gap.severity + " | " +
               number(gap.affectedFiles) + " | " + number(gap.unsupportedFiles) + " | " +
               number(gap.partialFiles) + " | " + number(gap.unassessedFiles) + " | " +
               number(gap.occurrences) + " |\n";
    for (const auto& gap : gaps) {
        out += "\n### " + markdownCell(gap.feature) + "\n\n" + markdownCell(gap.suggestedAction) +
               "\n\nUncertainty: " + markdownCell(gap.uncertainty) +
               "\n\nCandidate effort: " + markdownCell(gap.candidateEffort) +
               ". Decision: " + markdownCell(gap.decision) + ".\n\n";
        // The blank line written just before lets the examples start a list of their own.
        appendList(out, "- ", gap.examples);
    }
}

void appendInventory(std::string& out, const std::vector<AggregateFinding>& findings) {
    out +=
        "\n## Inventory requiring interpretation\n\n"
        "Resource declarations and private semantics do not establish used artwork gaps. These "
        "counts are separate "
        "from validated import outcomes; do not automatically schedule them.\n\n"
        "| Feature | Inventory status | Files | Occurrences |\n|---|---|---:|---:|\n";
    // Without findings only the header is left; unlike the gaps, no sentence takes the place of
    // the rows.
    for (const auto& finding : findings)
        out += "| " + markdownCell(finding.feature) + " | " +
               std::string(rawValue(finding.status)) + " | " + number(finding.affectedFiles) +
               " | " + number(finding.occurrences) + " |\n";
}

void appendPage(std::string& out, const CorpusPage& page) {
    out += "- Page " + number(page.number) + ": " + number(page.paths) + " editable paths, " +
           number(page.textObjects) + " editable text objects; " + number(page.preservedPages) +
           " preserved-page alternatives. Shapes/strokes/boolean history are not reconstructed as "
           "original Illustrator primitives.\n";
    // The two spaces nest issues and notes below the page's own bullet, so they must follow that
    // line directly.
    appendList(out, "  - ", page.issues);
    appendList(out, "  - Note: ", page.notes);
}

// The verdict is taken from passesScreen and not worked out from the errors shown. The thresholds
// that markdown() explains are fixed text, to be kept in step with whatever sets that flag.
void appendPreview(std::string& out, const CorpusPreview& preview) {
    out += "- Page " + number(preview.page) + " " + preview.mode + ", " + number(preview.width) +
           "×" + number(preview.height) + ": mean " + numberText(preview.meanChannelError) +
           ", severe fraction " + numberText(preview.severeChannelFraction) + ", ink mean " +
           numberText(preview.inkMeanChannelError) + "; screen " +
           (preview.passesScreen ? "passed" : "FAILED — review required") + ".\n";
}

void appendFile(std::string& out, const CorpusFile& file) {
    out += "\n### " + markdownCell(file.id) + " — " + markdownCell(file.report.file) +
           "\n\nState: " + std::string(rawValue(file.state)) +
           "; classification: " + markdownCell(file.report.classification) +
           "; inspection complete: " + truth(file.report.inspectionComplete, "") +
           ".\n\nSHA-256: " + file.report.sha256.value_or("unavailable") +
           ". Source unchanged: " + truth(file.sourceUnchanged, "unverified") +
           ". Native round-trip: " + truth(file.nativeRoundTrip, "not available") + ".\n\n";
    // Depends on the text being there, not on the file's state. It ends with a blank line so that
    // the list below starts cleanly.
    if (file.failure) out += "Failure: " + markdownCell(*file.failure) + "\n\n";
    // Pages, previews and coverage warnings run on as one list, since none of them writes a blank
    // line.
    for (const auto& page : file.pages) appendPage(out, page);
    for (const auto& preview : file.previews) appendPreview(out, preview);
    appendList(out, "- Coverage: ", file.report.warnings);
}

}  // namespace

std::string CorpusReport::markdown() const {
    // The assessed, failed and uninspected counts add up to the selected records. The import
    // statuses needn't: a file with one supported and one partial outcome is counted under both.
    std::string out =
        "# Illustrator corpus priorities\n\nInspector " + inspectorVersion + " · " + generatedAt +
        " · " + environment + "\n\n" + number(static_cast<std::int64_t>(files.size())) +
        " selected records: " + number(coverage.assessedFiles) + " assessed, " +
        number(coverage.failedFiles) + " failed, " + number(coverage.uninspectedFiles) +
        " uninspected.\n\nValidated import statuses (file counts can overlap): supported " +
        number(coverage.supportedFiles) + ", unsupported " + number(coverage.unsupportedFiles) +
        ", partial " + number(coverage.partialFiles) + ", unassessed " +
        number(coverage.unassessedFiles) +
        ". Available whole-page fallback is an option, not a gap.\n\n**" + decisions +
        "** Suggested order: verification blockers, then severity, affected-file count and stable "
        "feature name. Effort is a candidate estimate, not a commitment.\n\n"
        "Previews compare the PDF representation with native artwork in bounded sRGB on white and "
        "black, "
        "at most 512 pixels per side, without upscaling. Screen thresholds: mean channel error "
        "≤0.5/255 and fraction of channels differing by >16/255 ≤0.5%. Metrics take the worse "
        "background; ink-region mean is also reported. This does not prove Adobe rendering, all "
        "scales/profiles or source editing semantics. Synthetic regressions are not corpus "
        "frequency evidence.\n\n";
    appendList(out, "- ", warnings);
    // Each section from here on opens with a line break, which closes the list or table before it.
    appendGaps(out, gaps);
    appendInventory(out, inventoryReview);
    out +=
        "\n## File evidence\n\nNames are local basenames; IDs distinguish identical names. Hashes "
        "identify content; no artwork strings or absolute source paths are included.\n";
    for (const auto& file : files) appendFile(out, file);
    return out;
}

}  // namespace zerafin
