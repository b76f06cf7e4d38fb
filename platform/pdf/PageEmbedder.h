#pragma once

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include <vector>

#include "platform/pdf/PDFDocument.h"

namespace zerafin {

// Puts pages of other documents into one that is being written, as forms that draw what the page
// draws in its default user space.
class PageEmbedder {
  public:
    explicit PageEmbedder(QPDF& target) : target(target) {}

    // With every byte of the page's content, cut at its crop box, and without annotations and
    // private data. Throws std::runtime_error for content beyond all measure.
    QPDFObjectHandle form(const PDFPage&);

    // Call it when all forms are there: tells the catalog which layers are hidden, and what plain
    // CMYK means.
    void completeCatalog();

  private:
    struct Source {
        Data data;
        PDFDocument document;  // opened for us alone, since it is read until all is written
        std::vector<std::pair<std::size_t, QPDFObjectHandle>> forms;
    };

    Source& source(const PDFDocument&);
    QPDFObjectHandle copied(const PDFObject&);

    QPDF& target;
    std::vector<Source> sources;
};

}  // namespace zerafin
