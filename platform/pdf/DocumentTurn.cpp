#include "platform/pdf/DocumentTurn.h"

#include <array>
#include <functional>

namespace zerafin {
namespace {

// A few for all documents: that two of them share one costs some waiting, now and then.
std::recursive_mutex& mutexOf(const PDFDocument& document) {
    static std::array<std::recursive_mutex, 61> mutexes;
    return mutexes[std::hash<const void*>()(&document.qpdf()) % mutexes.size()];
}

}  // namespace

DocumentTurn::DocumentTurn(const PDFDocument& document) : lock(mutexOf(document)) {}

}  // namespace zerafin
