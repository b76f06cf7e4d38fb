/*
 * Inspects a file and imports its PDF pages into two drawings, one of editable objects and one
 * with each page as a single preserved object. importFile() opens the source, runs importPage()
 * over the pages in order and encodes both drawings at the end. DocumentImport carries what the
 * pages share, such as the place of the next artboard, the guide count and the processor time
 * used. Each page has its own scanner, whose objects, outcomes and coverage are then added to
 * those of the document. An exception that leaves importFile() becomes the failure of the result
 * in prepare().
 */
#include "core/import/IllustratorImporter.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>
#include <variant>

#include "core/document/NativeDocumentFormat.h"
#include "core/import/IllustratorNativeGuides.h"
#include "core/import/ImportCoverage.h"
#include "core/import/PDFImportScanner.h"
#include "core/import/PreservedPage.h"
#include "core/render/BoundedPreview.h"
#include "inspection/ContentInspection.h"
#include "inspection/PDFInspector.h"
#include "native/ProcessLimits.h"
#include "platform/base/Digest.h"
#include "platform/files/Files.h"
#include "platform/pages/PageDrawingLimit.h"

namespace zerafin::IllustratorImporter {

namespace {

constexpr std::size_t maximumPages = 100;
constexpr std::size_t maximumContentBytes = 32 << 20;
constexpr double maximumExtent = 1e7;
constexpr double artboardGap = 80;

// Processor time for all pages of a document. The rest of what a worker has is for the inspection
// and for writing documents.
constexpr double maximumPreservingSeconds = 6;
constexpr double maximumScanningSeconds = 6;

// The content of a document that is being made.
struct Drawing {
    std::vector<Artboard> artboards;
    std::vector<DrawingObject> objects;

    // Can only be called on a drawing that is given up, because its artboards and objects are
    // moved out.
    Data encoded() && {
        return NativeDocumentFormat::encode({.artboards = std::move(artboards),
                                             .objects = std::move(objects),
                                             .palette = {.name = "Document Palette"}});
    }
};

// The import of one document, page by page.
class DocumentImport {
  public:
    DocumentImport(const PDFDocument&, bool hasUnknownContent, bool padArtboards);

    // Throws ImportFailure.
    IllustratorImportPage importPage(const PDFPage&);

    Drawing editable, preserved;
    // One page without a preserved form turns this false for good, and importFile() then makes no
    // preserved document at all.
    bool isPreserved = true;  // every page so far
    std::vector<ImportOutcome> outcomes;
    ImportCoverage coverage;
    ScanState unfinished{InspectionLimits()};  // what pages hold whose scan ended early

  private:
    using GuidesOrError = std::variant<IllustratorNativeGuides, std::string>;

    Artboard makeArtboard(const PDFPage&, Size);
    void addGuides(const PDFPage&, Artboard&, PDFImportScanner&);
    const GuidesOrError& guides(const PDFObject& privateDictionary);
    std::optional<PreservedPDF> preserve(const PDFPage&, Size artboardSize, PDFImportScanner&);
    void scan(const PDFPage&, const std::optional<PreservedPDF>& candidate, PDFImportScanner&);
    void finishPreservedPage(std::optional<PreservedPDF>, Artboard, IllustratorImportPage&);

    const bool hasUnknownContent, padArtboards;
    const DocumentColors colors;
    PDFOptionalContent::Groups layers;
    PDFObject sharedPrivateDictionary;  // of pages that have none, if all others have the same
    std::unordered_map<PDFObject, GuidesOrError> knownGuides;
    std::size_t guideCount = 0;
    double nextArtboardX = 0;
    double preservingSeconds = 0, scanningSeconds = 0;  // used so far
};

DocumentImport::DocumentImport(const PDFDocument& document, bool hasUnknownContent,
                               bool padArtboards)
    : hasUnknownContent(hasUnknownContent),
      padArtboards(padArtboards),
      colors(PDFImportColorSpace::outputIntentProfile(document)) {
    if (auto content = PDFOptionalContent::read(document.catalog()))
        layers = std::move(content->groups);
    // Gathers the different dictionaries of all pages. If there is exactly one, addGuides() also
    // uses it for pages without their own; with two or more, nothing tells which would apply, and
    // such pages get no guides.
    std::unordered_set<PDFObject> dictionaries;
    for (std::size_t i = 1; i <= document.pageCount(); ++i)
        if (const auto found = IllustratorNativeGuides::privateDictionary(*document.page(i));
            !found.isNull())
            dictionaries.insert(found);
    if (dictionaries.size() == 1) sharedPrivateDictionary = *dictionaries.begin();
}

Size validatedSize(const PDFPage& page) {
    const Size size = shownSize(page);
    const Point corner = page.cropBox().origin();
    // The negated comparison turns away NaN as well as anything beyond 1e7 on either side of zero.
    // Width and height must be above 0, while the corner may be negative.
    for (const double value : {size.width, size.height, corner.x, corner.y})
        if (!(std::abs(value) <= maximumExtent) || size.width <= 0 || size.height <= 0)
            throw ImportFailure("A page has invalid or excessive dimensions.");
    return size;
}

Artboard DocumentImport::makeArtboard(const PDFPage& page, Size size) {
    if (padArtboards) size = {std::ceil(size.width), std::ceil(size.height)};
    Artboard artboard{.id = UUID::random(),
                      .name = "Page " + std::to_string(page.number()),
                      .bounds = {0, 0, size.width, size.height},
                      .position = {nextArtboardX, 0},
                      .layers = {{.id = UUID::random(), .name = "Imported PDF paths"}}};
    // Rounded up even without padding, so that artboards start at a whole x: after a first page
    // 612.5 wide, the next starts at 613 + 80 = 693.
    nextArtboardX += std::ceil(size.width) + artboardGap;
    return artboard;
}

const DocumentImport::GuidesOrError& DocumentImport::guides(const PDFObject& privateDictionary) {
    // A known entry is left alone, so a dictionary that pages share is read once. A failed read is
    // kept as its message and not tried again.
    const auto [entry, isNew] = knownGuides.try_emplace(privateDictionary);
    if (isNew) {
        try {
            entry->second = IllustratorNativeGuides::read(privateDictionary);
        } catch (const IllustratorNativeGuides::ReadError& error) {
            entry->second = error.what();
        }
    }
    // The reference stays good when other dictionaries are added later, as unordered_map doesn't
    // move its elements.
    return entry->second;
}

void DocumentImport::addGuides(const PDFPage& page, Artboard& artboard, PDFImportScanner& scanner) {
    PDFObject dictionary = IllustratorNativeGuides::privateDictionary(page);
    if (dictionary.isNull()) dictionary = sharedPrivateDictionary;
    if (dictionary.isNull()) return;

    const GuidesOrError& found = guides(dictionary);
    // Guides that can't be read give a note, not an issue, and hasOmissions() looks at issues
    // only.
    if (const auto* error = std::get_if<std::string>(&found)) return scanner.addNote(*error);
    if (const auto issue = std::get<IllustratorNativeGuides>(found).matchArtboard(artboard, page))
        scanner.addIssue(*issue);
    // The count runs over the whole document. A page that would exceed the limit loses all its
    // guides and gives back its share, so a later page with fewer can still keep its own.
    guideCount += artboard.layout.guides.size();
    if (guideCount <= NativeDocumentContent::maximumGuides) return;
    guideCount -= artboard.layout.guides.size();
    artboard.layout.guides = {};
    scanner.addIssue("Illustrator guides on this page exceeded the document guide limit.");
}

std::optional<PreservedPDF> DocumentImport::preserve(const PDFPage& page, Size artboardSize,
                                                     PDFImportScanner& scanner) {
    if (page.dictionary()["Annots"].size() > 0) {
        scanner.addIssue(
            "PDF annotations are omitted; the whole-page fallback is unavailable because the page "
            "renderer does not include annotation appearances.");
        return std::nullopt;
    }
    const double start = zi_processor_seconds();
    // Earlier pages have used up part of the time: after 4 seconds of the 6, this page has 2 left.
    const double latest = start + maximumPreservingSeconds - preservingSeconds;
    // Not mentioned again, but it has to exist while preservedPage() runs.
    const PageDrawingLimit limit([=] { return zi_processor_seconds() > latest; });
    auto preserved = preservedPage(page, artboardSize);
    preservingSeconds += zi_processor_seconds() - start;
    return preserved;
}

void DocumentImport::scan(const PDFPage& page, const std::optional<PreservedPDF>& candidate,
                          PDFImportScanner& scanner) {
    // Taken before the content is read, so that reading it and analysing the page group count
    // towards the scanning time and shorten what is left for the scan itself.
    const double start = zi_processor_seconds();
    const ContentStream content = ContentStream::ofPage(page, maximumContentBytes);
    if (!page.dictionary()["Group"].isNull())
        scanner.analysePageGroup(page.dictionary(), content, candidate);
    scanner.latestProcessorSeconds = start + maximumScanningSeconds - scanningSeconds;
    // A scan that stops is no failure: an issue is added, finishScan() still runs, and
    // importPage() takes over the objects found until then.
    if (!scanner.scan(content))
        scanner.addIssue("Content scan stopped; later artwork may be omitted.");
    scanner.finishScan();
    // The inspector goes over a page that the scanner didn't see whole. Its findings gather in one
    // state for all pages, which importFile() uses to correct the coverage.
    if (!scanner.isWhole) PDFInspector::scanPage(page, unfinished);
    scanningSeconds += zi_processor_seconds() - start;
}

IllustratorImportPage DocumentImport::importPage(const PDFPage& page) {
    const Size size = validatedSize(page);
    Artboard artboard = makeArtboard(page, size);
    const Size artboardSize = artboard.bounds.size();

    // The second transform turns y round within the page: at a height of 100, a y of 30 becomes
    // 70. It uses the page's own size, not the padded one, so padding only adds room at greater x
    // and y and doesn't scale the artwork.
    const AffineTransform toArtboard =
        page.drawingTransform(page.cropBox(), {0, 0, size.width, size.height})
            .concatenating({1, 0, 0, -1, 0, size.height});
    const int number = static_cast<int>(page.number());
    PDFImportScanner scanner(artboard, number, size, toArtboard, colors, layers);
    addGuides(page, artboard, scanner);
    // The page is not given up here, since preserve() below doesn't depend on this flag and may
    // still succeed.
    if (hasUnknownContent) {
        scanner.addIssue(
            "Unknown operators or inline images prevent reliable editable import of this page.");
        scanner.makeUnavailable();
    }

    // A missing entry counts as 1, the default in PDF. Any other number ends the import of the
    // whole file, not just of this page.
    if (page.dictionary()["UserUnit"].number().value_or(1) != 1)
        throw ImportFailure(
            "Non-default PDF UserUnit is unsupported in this import slice. The original is "
            "unchanged.");
    // Has to come before the scan, which hands the candidate to the analysis of the page group.
    auto candidate = preserve(page, artboardSize, scanner);
    scan(page, candidate, scanner);
    artboard.cmykBlendingProfile = scanner.cmykBlendingProfile;
    // Has to be added before the record below takes over the scanner's issues.
    if (artboardSize != size)
        scanner.addIssue(
            "The original artboard dimensions were in fractional pixels. The imported artboard "
            "dimensions were padded to whole pixels. The artwork was not changed.");

    IllustratorImportPage record{.number = number,
                                 .editableObjects = static_cast<int>(scanner.objects.size()),
                                 .issues = std::move(scanner.issues),
                                 .notes = std::move(scanner.notes)};
    std::ranges::move(scanner.outcomes, std::back_inserter(outcomes));
    std::ranges::move(scanner.objects, std::back_inserter(editable.objects));
    coverage.add(scanner.coverage, scanner.supportedCoverage);
    // A copy, because finishPreservedPage() needs the artboard too. Both have the same id but go
    // into separate documents.
    editable.artboards.push_back(artboard);
    // Layers found in the PDF replace the default one in the editable copy only. The preserved
    // object refers to the first layer of the other artboard, which therefore has to keep its own.
    if (auto own = scanner.importedLayers.layers(); !own.empty())
        editable.artboards.back().layers = std::move(own);
    finishPreservedPage(std::move(candidate), std::move(artboard), record);
    return record;
}

void DocumentImport::finishPreservedPage(std::optional<PreservedPDF> candidate, Artboard artboard,
                                         IllustratorImportPage& record) {
    // Recorded for every page that gets this far, whether it could be preserved or not.
    outcomes.push_back(IllustratorImportResult::preservedPageOutcome(record.number, !!candidate));
    if (!candidate) {
        isPreserved = false;
        record.notes->push_back(IllustratorImportResult::withoutPreservedPages);
        return;
    }
    // The editable artboard has its own copy by now and keeps the profile.
    artboard.cmykBlendingProfile.reset();
    preserved.objects.push_back({.id = UUID::random(),
                                 .geometry = std::move(*candidate),
                                 .artboardID = artboard.id,
                                 .layerID = artboard.layers.front().id});
    preserved.artboards.push_back(std::move(artboard));
}

// Lets through only what the inspection classified as artwork without a failure, and opens the
// very bytes that it looked at.
PDFDocument openSource(const std::filesystem::path& file, const FileReport& report) {
    // Of a file that couldn't be read, nothing can be said but that.
    if (report.classification == "inspection-failed") throw ImportFailure(*report.failure);
    if (report.classification != "pdf-compatible-artwork" || report.failure)
        throw ImportFailure("This file does not contain eligible PDF-compatible artwork.");
    const Data data = readFile(file, InspectionLimits().maximumFileBytes);
    // The file was read anew, so its digest is compared with the one in the report. Otherwise the
    // findings might describe other content than what is imported.
    const auto document =
        sha256(data.span()) == report.sha256 ? PDFDocument::open(data) : std::nullopt;
    if (!document || document->isEncrypted() || document->pageCount() < 1 ||
        document->pageCount() > maximumPages)
        throw ImportFailure(
            "The source changed during inspection, is encrypted, or exceeds the 100-page limit.");
    return *document;
}

void importFile(const std::filesystem::path& file, bool padArtboards,
                IllustratorImportResult& result) {
    FileReport& report = result.report;
    const PDFDocument document = openSource(file, report);
    // The findings belong to the whole file, so a single one marks every page.
    const bool hasUnknownContent = std::ranges::any_of(report.findings, [](const Finding& finding) {
        return finding.feature == "unknown-operators" || finding.feature == "inline-images";
    });
    DocumentImport run(document, hasUnknownContent, padArtboards);
    for (std::size_t i = 1; i <= document.pageCount(); ++i) {
        const PDFPage page = *document.page(i);
        if (page.dictionary().isNull()) throw ImportFailure("A PDF page is unavailable.");
        // Added page by page: if a later page throws, the result keeps the earlier records beside
        // its failure, but has neither document.
        result.pages.push_back(run.importPage(page));
    }
    // Has to be set before the preserved document is encoded, because dropPreservedDocument()
    // rewrites these outcomes if that fails.
    report.importOutcomes = std::move(run.outcomes);
    report.warnings.push_back(
        "Path-only artwork may include outlined glyphs. Original characters and text intent cannot "
        "be recovered from path contours and are not inferred.");

    // Preserved pages are of use also when the drawing is too much for a document.
    if (run.isPreserved) {
        // A preserved drawing that can't be made into a document costs only the preserved pages,
        // and the editable one is still tried.
        try {
            result.preservedDocument = std::move(run.preserved).encoded();
        } catch (const NativeDocumentError&) {
            result.dropPreservedDocument();
        }
    }
    // Comes after the preserved document, so that an exception here leaves that one in the result.
    result.editableDocument = std::move(run.editable).encoded();
    // The correction goes first, so that the coverage written to the report takes it into account.
    run.coverage.excludeUnseen(run.unfinished.reportFindings());
    run.coverage.update(report);
}

}  // namespace

IllustratorImportResult prepare(const std::filesystem::path& file, bool padArtboards) {
    // Stands outside the try block: what the inspection throws goes to the caller, while an error
    // of the import ends up in a result that still has the report.
    IllustratorImportResult result{.report = PDFInspector::inspect(file, InspectionLimits())};
    try {
        importFile(file, padArtboards, result);
    } catch (const std::exception& error) {
        result.failure = error.what();
    }
    return result;
}

}  // namespace zerafin::IllustratorImporter
