#pragma once

#include "platform/draw/DrawingContext.h"

namespace zerafin {

// Writes a PDF document in which everything drawn stays what it was: paths, text outlines,
// gradients, transparency and embedded pages. Device space is the page's default user space.
// Drawing a page that can't be copied throws std::runtime_error.
class PDFContext : public DrawingContext {
  public:
    static std::unique_ptr<PDFContext> create(std::string_view creator = {});

    virtual void beginPage(const Rect& mediaBox) = 0;
    virtual void endPage() = 0;
    // The document; nothing can be drawn afterwards. Throws std::runtime_error.
    virtual Data finish() = 0;
};

}  // namespace zerafin
