/*
 * Opens a PDF with qpdf, flattens its page tree once into a list of nodes and answers questions
 * about pages from that list. open() fills a Storage, where pages holds indices into nodes and
 * each node the index of its parent. A PDFPage is a document and a number; it follows those
 * indices upwards to find inherited entries, from which boxes and rotation are derived. Copies of
 * a document and its pages share one Storage, which lives until the last of them is gone.
 */
#include "platform/pdf/PDFDocument.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>
#include <unordered_set>
#include <vector>

#include "platform/pdf/DocumentSource.h"
#include "platform/pdf/StreamFilters.h"

namespace zerafin {
namespace {

// When the process ends, what QPDF needs for closing may go before the last documents do. Those
// are left open.
struct Closing {
    void operator()(QPDF* qpdf) const {
        // An atomic bool has nothing to destroy, so it can still be read while other static
        // objects are going away.
        static std::atomic<bool> isTooLate = false;
        if (isTooLate) return;
        delete qpdf;
        // Made after what QPDF needs, it goes before that.
        static struct End {
            ~End() { isTooLate = true; }
        } end;
    }
};

}  // namespace

struct PDFDocument::Storage {
    // A node of the page tree, kept for what its pages inherit.
    struct Node {
        PDFObject dictionary;
        std::size_t parent;  // the root is its own
    };

    explicit Storage(const Data& data) : data(data) {}
    void collectPages();

    Data data;
    // The initializer reads the member data, which must therefore stay declared above. qpdf shares
    // this source; it is kept here as well for isTooDeep().
    std::shared_ptr<DocumentSource> source = std::make_shared<DocumentSource>(data);
    std::unique_ptr<QPDF, Closing> qpdf{new QPDF};
    PDFObject catalog;
    // A parent stands before its children, because collectPages() appends it before it queues
    // them.
    std::vector<Node> nodes;
    std::vector<std::size_t> pages;  // indices of nodes
    // Mutable, since documents hold their Storage as const. Being declared after qpdf, it is
    // destroyed before it.
    mutable std::shared_ptr<PageRenderer> renderer;
    mutable std::recursive_mutex turn;
};

// Damaged trees are common, so this walk asks for little: a dictionary with /Kids is a branch, and
// whatever else a branch lists is a page, even one that was lost.
void PDFDocument::Storage::collectPages() {
    // An explicit stack instead of recursion, so that a deep tree costs heap memory only.
    std::vector<Node> pending{{catalog["Pages"], 0}};
    if (!pending.front().dictionary.isDictionary()) return;

    std::unordered_set<PDFObject> branches;
    while (!pending.empty()) {
        const Node node = std::move(pending.back());
        pending.pop_back();
        const PDFObject kids = node.dictionary["Kids"];
        // Only branches are remembered. One that is met again is skipped, which ends circles,
        // while a page listed twice counts twice.
        if (kids.isArray() && !branches.insert(node.dictionary).second) continue;

        const std::size_t index = nodes.size();
        nodes.push_back(node);
        // Queued backwards, because the last one in is taken out first: kids A and B are pushed as
        // B, A and visited as A, B.
        for (std::size_t i = kids.size(); i-- > 0;) pending.push_back({kids[i], index});
        // A node that calls itself Pages but has no array of kids is a branch without pages, not a
        // page.
        if (!kids.isArray() && node.dictionary["Type"].name() != "Pages") pages.push_back(index);
    }
}

std::optional<PDFDocument> PDFDocument::open(const Data& data) {
    pdf::limitDecodedStreams();
    const auto storage = std::make_shared<Storage>(data);
    QPDF& qpdf = *storage->qpdf;
    qpdf.setSuppressWarnings(true);
    try {
        qpdf.processInputSource(storage->source);
        storage->catalog = PDFObject(qpdf.getRoot().getObj());
        // Starts at the catalog, which has to be set by now.
        storage->collectPages();
    } catch (const std::exception&) {
        // qpdf also throws when it can't unlock a file. Such a document is returned all the same,
        // with whatever was collected until then.
        if (!qpdf.isEncrypted()) return std::nullopt;
    }
    return PDFDocument(storage);
}

const Data& PDFDocument::data() const {
    return storage->data;
}

bool PDFDocument::isEncrypted() const {
    return storage->qpdf->isEncrypted();
}

bool PDFDocument::isTooDeep() const {
    return storage->source->wasExhausted();
}

PDFObject PDFDocument::catalog() const {
    return storage->catalog;
}

std::size_t PDFDocument::pageCount() const {
    return storage->pages.size();
}

std::optional<PDFPage> PDFDocument::page(std::size_t number) const {
    // PDFPage subtracts 1 and indexes pages without a further check, so it relies on this range.
    if (number < 1 || number > pageCount()) return std::nullopt;
    return PDFPage(*this, number);
}

QPDF& PDFDocument::qpdf() const {
    return *storage->qpdf;
}

std::shared_ptr<PageRenderer>& PDFDocument::renderer() const {
    return storage->renderer;
}

std::recursive_mutex& PDFDocument::turn() const {
    return storage->turn;
}

PDFObject PDFPage::dictionary() const {
    const PDFObject& page = owner.storage->nodes[owner.storage->pages[pageNumber - 1]].dictionary;
    return page.isDictionary() ? page : PDFObject();
}

PDFObject PDFPage::inherited(std::string_view key) const {
    const auto& nodes = owner.storage->nodes;
    std::size_t index = owner.storage->pages[pageNumber - 1];
    while (true) {
        // The nearest value wins. A null one counts as absent, and the search goes on to the
        // parent.
        if (PDFObject value = nodes[index].dictionary[key]; !value.isNull()) return value;
        if (nodes[index].parent == index) return {};
        index = nodes[index].parent;
    }
}

PDFObject PDFPage::resources() const {
    return inherited("Resources");
}

std::optional<Rect> PDFPage::box(std::string_view key) const {
    const PDFObject corners = inherited(key);
    std::array<double, 4> edges;
    for (std::size_t i = 0; i < edges.size(); ++i) {
        const auto edge = corners[i].number();
        // One missing or non-numeric corner discards the whole box, also when the entry is absent
        // or has fewer than four numbers.
        if (!edge) return std::nullopt;
        edges[i] = *edge;
    }
    const Rect box = Rect::fromEdges(edges[0], edges[1], edges[2], edges[3]).standardized();
    return box.isFinite() ? std::optional(box) : std::nullopt;
}

Rect PDFPage::mediaBox() const {
    return box("MediaBox").value_or(Rect{0, 0, 612, 792});
}

Rect PDFPage::cropBox() const {
    const Rect media = mediaBox();
    // With a media box of 0 to 100 both ways, a crop box [10 10 300 90] shrinks to x 10 to 100 and
    // y 10 to 90. If the two don't meet, the whole media box is shown.
    const Rect shown = box("CropBox").value_or(media).intersected(media);
    return shown.isEmpty() ? media : shown;
}

Rect PDFPage::trimBox() const {
    return box("TrimBox").value_or(cropBox());
}

std::optional<int> PDFPage::validRotation() const {
    const double degrees = inherited("Rotate").number().value_or(0);
    // fmod keeps the sign, so -90 stays -90 and becomes 270 below; 540 gives 180, and 45 is
    // refused.
    const double turn = std::fmod(degrees, 360);
    if (std::fmod(turn, 90) != 0) return std::nullopt;
    return static_cast<int>(turn < 0 ? turn + 360 : turn);
}

int PDFPage::rotation() const {
    return validRotation().value_or(0);
}

AffineTransform PDFPage::drawingTransform(const Rect& box, const Rect& target) const {
    // Turned about the origin, the box lands in another quadrant and is then stretched over the
    // target.
    constexpr AffineTransform turns[] = {
        {1, 0, 0, 1, 0, 0}, {0, -1, 1, 0, 0, 0}, {-1, 0, 0, -1, 0, 0}, {0, 1, -1, 0, 0, 0}};
    // rotation() gives only 0, 90, 180 or 270, so the index stays within 0 to 3. At 90 degrees a
    // point (x, y) goes to (y, -x): a box with x 10 to 110 and y 20 to 70 arrives at x 20 to 70
    // and y -110 to -10, and is then moved to the origin.
    const AffineTransform turn = turns[rotation() / 90];
    const Rect upright = turn.apply(box);
    // A box without width or height is not scaled in that direction, which avoids a division by
    // zero.
    const auto scale = [](double from, double to) { return from > 0 ? to / from : 1; };
    return turn.concatenating(AffineTransform::translation(-upright.minX(), -upright.minY()))
        .concatenating(AffineTransform::scale(scale(upright.extentX(), target.extentX()),
                                              scale(upright.extentY(), target.extentY())))
        .concatenating(AffineTransform::translation(target.minX(), target.minY()));
}

}  // namespace zerafin
