#pragma once

#include <cstddef>
#include <memory>
#include <mutex>
#include <optional>

#include "platform/base/Data.h"
#include "platform/base/Geometry.h"
#include "platform/pdf/PDFObject.h"

class QPDF;

namespace zerafin {

class PDFPage;
class PageRenderer;

// An opened PDF file. Copies are the same document, which closes with the last of them and its
// pages. One thread at a time may read it.
class PDFDocument {
  public:
    // Nothing when the bytes hold no PDF that can be read. Damaged files are repaired as far as
    // possible.
    static std::optional<PDFDocument> open(const Data&);

    const Data& data() const;
    // Also when no password is needed. A document that needs one has neither catalog nor pages.
    bool isEncrypted() const;
    // Some of what was read so far is nested too deeply, and therefore null.
    bool isTooDeep() const;
    PDFObject catalog() const;
    std::size_t pageCount() const;
    std::optional<PDFPage> page(std::size_t number) const;  // from 1

    // For platform/ only, and not to be modified: open the data once more for that.
    QPDF& qpdf() const;
    // Whoever draws pages keeps what it has opened and decoded for that here.
    std::shared_ptr<PageRenderer>& renderer() const;
    std::recursive_mutex& turn() const;  // see DocumentTurn

  private:
    friend class PDFPage;
    struct Storage;
    explicit PDFDocument(std::shared_ptr<const Storage> storage) : storage(std::move(storage)) {}

    std::shared_ptr<const Storage> storage;
};

// The boxes are in the page's default user space, y up, unrotated.
class PDFPage {
  public:
    const PDFDocument& document() const { return owner; }
    std::size_t number() const { return pageNumber; }

    PDFObject dictionary() const;  // null when the file has lost it
    PDFObject resources() const;   // the page's own or inherited ones

    Rect mediaBox() const;  // Letter when the file has none
    Rect cropBox() const;   // the part of the media box that is shown
    Rect trimBox() const;   // the crop box when the file has none
    int rotation() const;   // clockwise degrees: 0, 90, 180 or 270
    // Nothing when the file wants the page turned by another angle. It is then shown unturned.
    std::optional<int> validRotation() const;

    // Turns the page upright and stretches the box over the whole target; the y axis stays upward.
    AffineTransform drawingTransform(const Rect& box, const Rect& target) const;

  private:
    friend class PDFDocument;
    PDFPage(PDFDocument document, std::size_t number)
        : owner(std::move(document)), pageNumber(number) {}

    PDFObject inherited(std::string_view key) const;
    std::optional<Rect> box(std::string_view key) const;

    PDFDocument owner;
    std::size_t pageNumber;
};

}  // namespace zerafin
