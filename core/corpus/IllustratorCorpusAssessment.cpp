/*
 * Runs one file through import and checks the result against the source, gathering all evidence in
 * a CorpusFile. The import comes first; then the source is read again, matched to the import's
 * hash and opened as a PDF, the native documents are decoded and re-encoded, and each page is
 * drawn from both sides. Steps that cannot go on throw, and prepare turns that into a failed
 * record that keeps what was gathered before. A last read of the source decides whether the
 * evidence still belongs to the file.
 */
#include <algorithm>

#include "core/corpus/IllustratorCorpus.h"
#include "core/corpus/PreviewComparison.h"
#include "core/document/NativeDocumentFormat.h"
#include "core/import/IllustratorImporter.h"
#include "native/ProcessLimits.h"
#include "platform/base/Digest.h"
#include "platform/pages/PageDrawingLimit.h"

namespace zerafin {

namespace {

// Processor time from the import's start. A worker that takes more than its limit leaves nothing;
// this lets it say at least what the import found.
constexpr double maximumSeconds = 13;

// Its message goes into the record word for word, unlike that of other exceptions, which are
// replaced by a general one.
struct CorpusError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct NativeDocument {
    const char* mode;
    NativeDocumentContent content;
};

// Either document may be absent, so the list can be empty; callers must not take that for success.
std::vector<NativeDocument> decodeDocuments(const IllustratorImportResult& result) {
    std::vector<NativeDocument> documents;
    if (result.editableDocument)
        documents.push_back(
            {"editable", NativeDocumentFormat::decode(result.editableDocument->span())});
    if (result.preservedDocument)
        documents.push_back(
            {"preserved", NativeDocumentFormat::decode(result.preservedDocument->span())});
    return documents;
}

// Compares decoded contents and not bytes, so a different encoding of the same content passes.
bool roundTrips(const NativeDocument& document) {
    return NativeDocumentFormat::decode(NativeDocumentFormat::encode(document.content).span()) ==
           document.content;
}

// As it is shown: by layer, without hidden ones.
DrawingObjects shownObjects(const NativeDocumentContent& content, const Artboard& artboard) {
    // Layers decide the order: with layers A, B and objects x in B, y in A, the result is y, x. An
    // object whose layer isn't on the artboard is left out.
    const auto all = content.objects.filtered(
        [&](const DrawingObject& object) { return object.artboardID == artboard.id; });
    DrawingObjects shown;
    for (const auto& layer : artboard.layers)
        if (layer.isVisible)
            shown.append(all.filtered(
                [&](const DrawingObject& object) { return object.layerID == layer.id; }));
    return shown;
}

// The position finds the artboard, while page.number is the page's number in the source; the two
// must not be swapped.
CorpusPage describe(const IllustratorImportPage& page, std::size_t position,
                    const std::vector<NativeDocument>& documents) {
    CorpusPage described{.number = page.number,
                         .issues = page.issues,
                         .notes = page.notes.value_or(std::vector<std::string>())};
    for (const auto& [mode, content] : documents) {
        // The mode is a plain char pointer; without the string_view this would compare addresses.
        if (mode == std::string_view("preserved")) {
            described.preservedPages = 1;
            continue;
        }
        if (position >= content.artboards.size()) throw PreviewFailure();
        for (const auto& object : content.objects) {
            if (object.artboardID != content.artboards[position].id) continue;
            ++(object.geometry.is<NativeText>() ? described.textObjects : described.paths);
        }
    }
    return described;
}

void assessPages(const IllustratorImportResult& result, const PDFDocument& source,
                 const std::vector<NativeDocument>& documents, CorpusFile& file) {
    for (std::size_t i = 0; i < result.pages.size(); ++i) {
        const int number = result.pages[i].number;
        // Recorded before anything is drawn, so that a failing comparison still leaves the page's
        // issues and counts.
        file.pages.push_back(describe(result.pages[i], i, documents));
        const auto page = source.page(number);
        if (!page) throw PreviewFailure();
        std::optional<Image> expected;  // one for all: their artboards are of the same size
        for (const auto& [mode, content] : documents) {
            if (i >= content.artboards.size()) throw PreviewFailure();
            const Artboard& artboard = content.artboards[i];
            const Size size = artboard.bounds.size();
            if (!expected) expected = sourcePreview(*page, size);
            file.previews.push_back(
                compareBoundedPreview(*expected, shownObjects(content, artboard),
                                      artboard.cmykBlendingProfile, mode, size, number));
        }
    }
}

void assess(const std::filesystem::path& path, const IllustratorImportResult& result,
            CorpusFile& file) {
    const Data bytes = NativeDocumentFormat::read(path);
    // An import that failed without a hash also ends here, since an empty optional differs from
    // any hash. prepare then puts the import's own reason in place of this one.
    if (file.report.sha256 != sha256(bytes.span()))
        throw CorpusError("Source content could not be matched to its inspection hash.");
    if (result.failure) throw CorpusError(*result.failure);
    const auto source = PDFDocument::open(bytes);
    if (!source) throw PreviewFailure();

    const auto documents = decodeDocuments(result);
    // all_of is true for an empty list, so having no document must be ruled out separately.
    file.nativeRoundTrip = !documents.empty() && std::ranges::all_of(documents, roundTrips);
    assessPages(result, *source, documents, file);
    // Thrown only after the pages were compared, so the record has its previews even when the
    // round trip fails.
    if (!*file.nativeRoundTrip)
        throw CorpusError("The imported native document did not round-trip exactly.");
}

}  // namespace

CorpusFile IllustratorCorpusAssessment::prepare(const std::filesystem::path& source) {
    // Taken before the import, whose time therefore counts: if it uses 9 seconds, 4 are left for
    // the comparison.
    const double latest = zi_processor_seconds() + maximumSeconds;
    const IllustratorImportResult result = IllustratorImporter::prepare(source, false);
    CorpusFile file{.report = result.report, .failure = result.failure};
    const auto fail = [&](const char* reason) {
        file.state = CorpusFile::State::failed;
        file.failure = reason;
    };
    // The two specific types must be caught before std::exception, their common base, or their
    // reasons would be lost.
    try {
        const PageDrawingLimit limit([=] { return zi_processor_seconds() > latest; });
        assess(source, result, file);
    } catch (const CorpusError& error) {
        fail(error.what());
    } catch (const PreviewFailure& error) {
        fail(error.what());
    } catch (const std::exception&) {
        fail("Native validation or preview comparison failed.");
    }
    // The reason for a failed import says more than the errors that followed from it.
    if (result.failure) file.failure = result.failure;
    // Without a hash there is nothing to recheck; assess has already failed such a record, and
    // sourceUnchanged stays unset.
    if (!file.report.sha256) return file;

    // Evidence about a file that changed meanwhile would be about no file at all.
    try {
        file.sourceUnchanged =
            sha256(NativeDocumentFormat::read(source).span()) == file.report.sha256;
    } catch (const std::exception&) {
    }
    // True for a changed file as well as for an unreadable one, where the value is still unset.
    // This reason replaces any earlier one.
    if (file.sourceUnchanged != true)
        fail("Source changed during assessment or could not be rechecked.");
    return file;
}

}  // namespace zerafin
