#pragma once

#include <mutex>

#include "platform/pdf/PDFDocument.h"

namespace zerafin {

// Only one thread at a time may read a document or draw its pages. While this lives, others that
// ask for the same document wait. It is for documents that several threads know of, such as those
// of preserved pages. The document must stay open as long.
class DocumentTurn {
  public:
    explicit DocumentTurn(const PDFDocument& document) : lock(document.turn()) {}

  private:
    const std::lock_guard<std::recursive_mutex> lock;
};

}  // namespace zerafin
