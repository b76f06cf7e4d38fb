/*
 * Turns the outcome of an import into texts for people and into JSON for the host. summary()
 * repeats the issues of the pages as they stand, while importWarnings() sends each through
 * warning(), which takes off operation numbers and rewords it. textForHost() keeps the JSON within
 * maximumBytes by giving up first the preserved document and then everything but a failure report.
 * Dropping the preserved document also changes notes and outcomes, so that the result doesn't go
 * on offering it.
 */
#include "core/import/IllustratorImportResult.h"

#include <algorithm>

namespace zerafin {

namespace {

constexpr std::string_view opening =
    "Pages become artboards. Supported PDF layers retain their names, visibility and paint order. "
    "Original Illustrator shape types and boolean history are not recovered. Stroke paint is "
    "converted to editable filled contours, preserving fractional widths, joins, caps and dashes. "
    "Imported curve coordinates retain source precision; subsequent positioning and sizing use "
    "whole pixels.\n\n";
constexpr std::string_view closing =
    "\nImport creates an unsaved Zerafin document. The Illustrator original is never modified. "
    "Preserved PDF pages are offered only after a bounded appearance check; their internal objects "
    "cannot be edited. SVG export of preserved pages is refused; PNG export is supported.";

// The reports speak of the preserved page that may be offered; a warning has to say what is lost.
constexpr std::pair<std::string_view, std::string_view> rewordings[] = {
    {"; the whole-page fallback is unavailable because the page renderer does not include "
     "annotation appearances",
     ""},
    {"requires preserved PDF appearance", "could not be imported"},
    {"requires preserved appearance", "could not be imported"},
    {"require preserved PDF appearance", "could not be imported"},
    {"require preserved appearance", "could not be imported"},
    {"; use preserved PDF appearance", " and was not imported"},
};

// "op 22: Inline image" becomes "Inline image", while "op x: Masks" comes back whole. The result
// is a view into the argument's text and must not outlive it.
std::string_view withoutOperation(std::string_view issue) {
    constexpr std::string_view prefix = "op ";
    if (!issue.starts_with(prefix)) return issue;
    const auto end = issue.find_first_not_of("0123456789", prefix.size());
    // npos, for digits up to the very end, is ruled out before substr(), which would throw on it.
    // The second test asks for at least one digit, so "op : x" stays whole.
    return end != issue.npos && end > prefix.size() && issue.substr(end).starts_with(": ")
               ? issue.substr(end + 2)
               : issue;
}

std::string warning(std::string_view issue) {
    std::string text(withoutOperation(issue));
    // One sentence replaces the whole text, so issues that differ only in their percentage become
    // equal and importWarnings() lists them once per page.
    if (text.find("font-version appearance approximation") != text.npos)
        return "Some text may look slightly different because the installed font differs from the "
               "original.";
    // The search goes on behind the inserted text, so a replacement is not searched again. After
    // an empty one i stays put, but the text has become shorter, so the loop still ends.
    for (const auto& [from, to] : rewordings)
        for (std::size_t i = 0; (i = text.find(from, i)) != text.npos; i += to.size())
            text.replace(i, from.size(), to);
    return text;
}

// preservedPageOutcome() writes this and dropPreservedDocument() looks for it, so both have to use
// the same text.
constexpr std::string_view preservedPageFeature = "whole-page fallback";

}  // namespace

// Everything follows from the page number and the flag, which lets dropPreservedDocument() rebuild
// an outcome from its page alone.
ImportOutcome IllustratorImportResult::preservedPageOutcome(std::int64_t page, bool isAvailable) {
    ImportOutcome outcome{.page = page,
                          .location = "page " + std::to_string(page),
                          .feature = std::string(preservedPageFeature)};
    if (isAvailable) {
        outcome.status = CoverageStatus::partial;
        outcome.appearance = "Preserved PDF page available";
        outcome.editability = "Whole-page transforms/opacity only; choose Preserve PDF Pages";
        outcome.detail =
            "No isolated appearance objects are claimed. Clips, compositing and unsupported "
            "internal artwork remain together in the regenerated page. Bounded sRGB previews on "
            "white and black backgrounds passed the regeneration check; this is not a proof at "
            "every scale or profile.";
    } else {
        outcome.status = CoverageStatus::unsupported;
        outcome.appearance = "Fallback unavailable";
        outcome.editability = "Choose acknowledged editable subset or cancel";
        outcome.detail =
            "Annotations, payload/native limits or a visible regeneration difference prevent a "
            "reliable page fallback.";
    }
    return outcome;
}

void IllustratorImportResult::dropPreservedDocument() {
    preservedDocument.reset();
    // Notes are optional, so a page without any needs a list before one can be added.
    for (auto& page : pages) {
        if (!page.notes) page.notes.emplace();
        page.notes->push_back(withoutPreservedPages);
    }
    if (!report.importOutcomes) return;
    // Replaces the outcomes in place: their order stays, and those of other features are left
    // alone.
    for (ImportOutcome& outcome : *report.importOutcomes)
        if (outcome.feature == preservedPageFeature)
            outcome = preservedPageOutcome(outcome.page, false);
}

IllustratorImportResult IllustratorImportResult::failed(const std::filesystem::path& file,
                                                        const char* reason) {
    return {.report = FileReport::failed(reportedFileName(file), reason), .failure = reason};
}

std::string IllustratorImportResult::summary() const {
    std::string text(opening);
    // The opening ends with an empty line and the closing starts with a line break, so each line
    // added between them only has to end itself.
    for (const auto& page : pages) {
        text += "Page " + std::to_string(page.number) + ": " +
                std::to_string(page.editableObjects) + " editable objects (paths or text).\n";
        if (page.notes)
            for (const auto& note : *page.notes) text += "Note: " + note + "\n";
        for (const auto& issue : page.issues) text += "• " + issue + "\n";
    }
    if (failure) text += "\n" + *failure + "\n";
    return text.append(closing);
}

std::vector<std::string> IllustratorImportResult::importWarnings() const {
    std::vector<std::string> warnings;
    for (const auto& page : pages) {
        std::vector<std::string> texts;
        // Compares the reworded texts, so "op 1: …" and "op 22: …" with the same wording count as
        // one. The list starts anew with each page, so the same text can appear again for another
        // page.
        for (const auto& issue : page.issues)
            if (auto text = warning(issue); std::ranges::count(texts, text) == 0)
                texts.push_back(std::move(text));
        const std::string prefix =
            pages.size() > 1 ? "Page " + std::to_string(page.number) + ": " : "";
        for (const auto& text : texts) warnings.push_back(prefix + text);
    }
    return warnings;
}

bool IllustratorImportResult::hasOmissions() const {
    return std::ranges::any_of(pages, [](const auto& page) { return !page.issues.empty(); });
}

std::string IllustratorImportResult::textForHost() const {
    std::string text = json::write(*this);
    if (text.size() <= maximumBytes) return text;

    // A copy, because this method must leave the result itself unchanged.
    IllustratorImportResult smaller = *this;
    if (preservedDocument) {
        smaller.dropPreservedDocument();
        // Measured again after the drop, since the notes it adds take up room as well.
        text = json::write(smaller);
        if (text.size() <= maximumBytes) return text;
    }
    return json::write(failed(report.file, "Import preparation exceeded its result-size limit."));
}

}  // namespace zerafin
