/*
 * Decides whether bytes are a PDF of one plain page, and hands out that page opened. isValid
 * checks the bounds of the object itself and then looks up a finding about the bytes, so equal
 * bytes are judged together whatever their bounds. loadPage goes through a separate cache of
 * opened pages and asks for less: it doesn't look at the number of bytes, the header or the media
 * box.
 */
#include "core/model/PreservedPDF.h"

#include <cmath>

#include "core/model/PayloadCaches.h"
#include "platform/pages/PageMemory.h"

namespace zerafin {
namespace {

constexpr double farthest = 1e12;

bool isNear(std::initializer_list<double> values) {
    // Written as a negation so that NaN, for which every comparison is false, is refused too.
    for (const double value : values)
        if (!(std::abs(value) <= farthest)) return false;
    return true;
}

std::optional<PDFPage> onlyPage(const Data& data) {
    const auto document = PDFDocument::open(data);
    if (!document || document->isEncrypted() || document->pageCount() != 1) return std::nullopt;
    return document->page(1);
}

std::size_t heldBytes(const PDFPage& page) {
    constexpr std::size_t leastBytes = 128 << 10;  // of the smallest page, once it was drawn
    return leastBytes + page.document().data().size() + bytesForDrawing(page.document());
}

bool holdsPage(const Data& data) {
    // These need no parsing, so they come before the document is opened. The header must be at the
    // very first byte.
    if (data.size() > PreservedPDF::maximumBytes || !data.view().starts_with("%PDF-")) return false;
    const auto page = onlyPage(data);
    if (!page) return false;
    const PDFObject contents = page->dictionary()["Contents"];
    // Must come before isTooDeep is asked below: lengths nested too deep show up only when the
    // streams are read.
    for (std::size_t i = 0; i < contents.size(); ++i) contents[i].isStream();  // reads it
    const Rect box = page->mediaBox();
    return !page->document().isTooDeep() &&
           isNear({box.minX(), box.minY(), box.width, box.height}) && !box.isEmpty();
}

}  // namespace

bool PreservedPDF::isValid() const {
    static PayloadFindings<bool> findings;
    return bounds.width > 0 && bounds.height > 0 &&
           isNear({bounds.width, bounds.height, bounds.minX(), bounds.minY(), bounds.maxX(),
                   bounds.maxY()}) &&
           findings.find(data, holdsPage);
}

std::optional<PDFPage> PreservedPDF::loadPage() const {
    // Never destroyed: what documents need for closing may be gone by then.
    static auto& opened = *new OpenedPayloads<PDFPage>(256 << 20, heldBytes);
    return opened.find(data, onlyPage);
}

}  // namespace zerafin
