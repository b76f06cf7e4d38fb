/*
 * Keeps a chain of limits for each thread, of which check() asks only the innermost; they must
 * therefore end in reverse order.
 */
#include "platform/pages/PageDrawingLimit.h"

#include <utility>

namespace zerafin {
namespace {

thread_local const PageDrawingLimit* current = nullptr;

}  // namespace

PageDrawingLimit::PageDrawingLimit(std::function<bool()> isReached)
    : isReached(std::move(isReached)), outer(std::exchange(current, this)) {}

PageDrawingLimit::~PageDrawingLimit() {
    current = outer;
}

void PageDrawingLimit::check() {
    if (current && current->isReached()) throw PageDrawingStopped();
}

}  // namespace zerafin
