/*
 * Collects the issues, notes, feature coverage and paint outcomes of a page. Issues, notes and
 * outcomes are limited, so that a large or broken page can't flood the report. Notes beyond the
 * limit are dropped and outcomes end with an entry that says so, but issues make room: a new kind
 * replaces a repeated one. Reporting an issue also has an effect on the import, as it spoils a
 * blended form that is open.
 */
#include <algorithm>

#include "core/import/PDFImportScanner.h"
#include "platform/base/Text.h"

// What the scan tells of the page.
namespace zerafin {

namespace {

constexpr std::size_t maximumIssues = 80;
constexpr std::size_t maximumNotes = 80;
constexpr std::size_t maximumOutcomes = 2000;

// An issue without its numbers and numbered names: they differ from one operator, glyph or resource
// to the next.
std::string kindOf(std::string_view issue) {
    std::string kind;
    for (const std::string_view word : words(issue))
        if (word.find_first_of("0123456789") == word.npos) kind += word;
    return kind;
}

std::string editability(std::string_view feature, CoverageStatus status) {
    if (status == CoverageStatus::unsupported)
        return "Omitted from editable subset; review before importing";
    if (feature == "editable text") return "Editable native text with character/caret mapping";
    if (feature == "text outlines") return "Editable contours only; characters/spacing unavailable";
    return "Editable path/color or gradient";
}

}  // namespace

void PDFImportScanner::addIssue(std::string_view issue) {
    // finishShadingForm reads this, so an issue from anywhere inside the form is enough to omit
    // it.
    if (shadingForm) shadingForm->invalid = true;
    const std::string text = "op " + std::to_string(operation) + ": " + std::string(issue);
    if (std::ranges::count(issues, text) > 0) return;

    const std::string kind = kindOf(text);
    if (issues.size() >= maximumIssues) {
        if (issues.size() == maximumIssues)
            issues.emplace_back("Additional import issues were encountered.");
        // Nothing is replaced when the kind is already named or when the 80 places hold 80 kinds.
        // Otherwise there are fewer kinds than issues, so some kind occurs twice, and the search
        // below is sure to end.
        if (issueKinds.contains(kind) || issueKinds.size() == maximumIssues) return;
        // A new kind gets the place of the last issue whose kind is named elsewhere, too.
        auto last = issues.end() - 2;
        while (issueKinds[kindOf(*last)] == 1) --last;
        // Only kinds with a count above one get here, so no count falls to zero and the size of
        // issueKinds remains the number of kinds.
        --issueKinds[kindOf(*last)];
        issues.erase(last);
    }
    // Until the list is full this is its end. After that it is index 79, just before the closing
    // line.
    issues.insert(issues.begin() + std::min(issues.size(), maximumIssues - 1), text);
    ++issueKinds[kind];
}

void PDFImportScanner::addNote(std::string_view note) {
    if (notes.size() < maximumNotes && std::ranges::count(notes, note) == 0)
        notes.emplace_back(note);
}

void PDFImportScanner::recordCoverage(std::string_view feature, bool supported) {
    const std::string key(feature);
    // One failure settles a feature for the page, whatever came before or follows.
    // supportedCoverage keeps the other half: a page with one fill kept and one omitted has
    // filled-paths as false here, yet also in the supported set.
    const auto [entry, isNew] = coverage.emplace(key, supported);
    if (!isNew) entry->second &= supported;
    if (supported) supportedCoverage.insert(key);
}

void PDFImportScanner::recordOutcome(std::string_view feature, CoverageStatus status,
                                     std::string_view detail) {
    if (outcomes.size() > maximumOutcomes) return;
    ImportOutcome outcome{
        .page = page,
        .location = "page " + std::to_string(page) + "/op " + std::to_string(operation),
        .feature = std::string(feature),
        .status = status,
        .appearance = status == CoverageStatus::unsupported
                          ? "Available only via whole-page fallback, if offered"
                          : "Managed source paint",
        .editability = editability(feature, status),
        .detail = std::string(detail)};
    // The outcome after the 2,000th is rewritten into a notice of the limit. The list then has
    // 2,001 entries, and the check at the top drops what follows.
    if (outcomes.size() == maximumOutcomes) {
        outcome.feature = "outcome detail limit";
        outcome.status = CoverageStatus::unassessed;
        outcome.appearance = "Additional paint outcomes are not individually listed";
        outcome.editability = "Review inventory and page omissions";
        outcome.detail =
            "Detailed paint outcomes are limited to the first 2,000 per page. Further operations "
            "were scanned but are not individually listed; review the feature inventory and page "
            "omission list.";
        addNote(outcome.detail);
    }
    outcomes.push_back(std::move(outcome));
}

}  // namespace zerafin
