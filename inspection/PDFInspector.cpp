/*
 * Decides step by step whether bytes can be inspected as a PDF, and if so gathers what its pages
 * declare and draw into a report. The file variant only reads the bytes, within the size limit,
 * and passes them on. One ScanState goes through the page walk and collects findings, warnings and
 * used-up budgets; classification reads it afterwards, and the report is filled from it last.
 * Refusals return before the walk and so carry no pages and none of the fixed notes.
 */
#include "inspection/PDFInspector.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "inspection/ContentInspection.h"
#include "inspection/ResourceInventory.h"
#include "inspection/ScanState.h"
#include "platform/base/Digest.h"
#include "platform/files/Files.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin::PDFInspector {
namespace {

constexpr std::size_t headerBytes = 1024;  // the header stands somewhere in them

// Appended after a report's own warnings; the tests rely on there being three.
constexpr std::string_view fixedNotes[] = {
    "Resources may be declared but unused. Counts describe PDF operations/resource references, not "
    "original Illustrator objects.",
    "Metadata/private streams, embedded font programs, image pixels, pattern internals and "
    "annotation appearance streams are not decoded.",
    "Inspection inventories features; use Import Illustrator to validate this file against "
    "editable path coverage and review omitted content or preserved-page fallback.",
};

// Leaves out, and marks incomplete, what the file has lost and what the budgets don't allow.
std::vector<PageSummary> walkPages(const PDFDocument& document, ScanState& state) {
    std::vector<PageSummary> pages;
    const std::int64_t pageCount = document.pageCount();
    for (std::int64_t number = 1; number <= std::min(state.limits.maximumPages, pageCount);
         ++number) {
        // A budget used up on one page also rules out the later ones; pages already listed stay in
        // the report.
        if (state.exhausted) {
            state.complete = false;
            break;
        }
        const PDFPage page = *document.page(number);
        const Size size = page.mediaBox().size();
        pages.push_back({number, size.width, size.height, page.rotation()});
        // Set before the scan, whose findings extend it, as in "page 2/op 1 f".
        state.location = "page " + std::to_string(number);
        // A lost page keeps its number and its summary, so the pages after it aren't renumbered.
        if (page.dictionary().isNull()) {
            state.warn("A page dictionary is unavailable.");
            continue;
        }
        inspectPrivateData(page.dictionary(), state);
        scanPage(page, state);
    }
    if (state.limits.maximumPages < pageCount)
        state.warn("Only the first " + std::to_string(state.limits.maximumPages) + " of " +
                   std::to_string(pageCount) + " pages were inspected.");
    return pages;
}

// Needs the finished walk, and must run before the warnings are copied, since it may add one. A
// blank page without private data counts as compatible; private data without any paint leaves the
// question open.
void classify(FileReport& report, ScanState& state) {
    if (state.placeholder) {
        report.classification = "private-only-or-placeholder";
        report.failure =
            "The PDF page advertises missing PDF artwork. Private Illustrator data is not decoded.";
    } else if (state.paintCount > 0 || !state.hasPrivateData) {
        report.classification = "pdf-compatible-artwork";
    } else {
        report.classification = "pdf-with-private-data-no-confirmed-artwork";
        state.warn(
            "Private data is present but no path/text/image/shading paint was confirmed. Blank "
            "artwork and private-only artwork cannot be distinguished reliably.");
    }
}

}  // namespace

FileReport inspect(const Data& data, const std::string& name, const InspectionLimits& limits) {
    FileReport report{.file = name, .sha256 = sha256(data.span()), .classification = "unknown"};
    const auto failed = [&](const char* classification, const char* failure) {
        report.classification = classification;
        report.failure = failure;
        return report;
    };

    ScanState state(limits);
    const std::string_view header = data.view().substr(0, headerBytes);
    // Tested first and only at the very start, since a PostScript file may contain a PDF header
    // further in.
    if (header.starts_with("%!PS")) {
        report.classification = "legacy-postscript";
        state.location = "file";
        state.record("legacy-ai");
        report.findings = state.reportFindings();
        return report;
    }
    // The whole marker must lie within the 1024 bytes, so it may start at offset 1019 at the
    // latest.
    if (header.find("%PDF-") == header.npos)
        return failed("unknown", "No supported PDF or PostScript header was found.");

    const auto document = PDFDocument::open(data);
    if (!document) return failed("malformed-pdf", "The PDF container could not be parsed.");
    // Asked before the page count, so that an encrypted file in which no pages are found is still
    // called encrypted.
    if (document->isEncrypted())
        return failed(
            "encrypted-pdf",
            "Encrypted documents are not inspected, even if a blank password can unlock them.");
    if (document->pageCount() == 0)
        return failed("malformed-pdf", "The PDF container has no pages.");
    // This report starts afresh, without the digest.
    if (limits.maximumPages < 1) return FileReport::failed(name, "Page budget must be positive.");

    report.pages = walkPages(*document, state);
    classify(report, state);
    // Recorded for every walked file, at the location where the walk ended.
    state.record("private-semantics");
    report.findings = state.reportFindings();
    report.warnings = state.warnings;
    report.warnings.insert(report.warnings.end(), std::begin(fixedNotes), std::end(fixedNotes));
    report.inspectionComplete = state.complete && !state.placeholder;
    return report;
}

FileReport inspect(const std::filesystem::path& file, const InspectionLimits& limits) {
    const std::string name = reportedFileName(file);
    Data data;
    try {
        // A negative limit becomes 0 instead of a huge unsigned size.
        data = readFile(file, std::max<std::int64_t>(limits.maximumFileBytes, 0));
    } catch (const std::system_error& error) {
        if (error.code().value() == EFBIG)
            return FileReport::failed(name, "File exceeds the 32 MiB inspection limit.");
        return FileReport::failed(name, "The file could not be read (" +
                                            std::to_string(errorCode(error)) +
                                            "). Check local access and whether it still exists.");
    }
    return inspect(data, name, limits);
}

}  // namespace zerafin::PDFInspector
