/*
 * Makes allocations fail on demand, to check that an edit which runs out of memory, even for the
 * sentence of its refusal, leaves the document as it was.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <new>

#include "core/session/TestSession.h"

// Memory runs short when a test says so: then only small pieces are left.
static thread_local std::size_t largestPiece = SIZE_MAX;

// malloc(0) may return null, which would look like a failure, so at least one byte is asked for.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return size <= largestPiece ? std::malloc(std::max<std::size_t>(size, 1)) : nullptr;
}
void* operator new(std::size_t size) {
    void* const piece = operator new(size, std::nothrow);
    if (!piece) throw std::bad_alloc();
    return piece;
}
void operator delete(void* piece) noexcept {
    std::free(piece);
}
void operator delete(void* piece, std::size_t) noexcept {
    std::free(piece);
}

namespace zerafin::test {

TEST(Commit, bringsTheDocumentBackEvenWhenThereIsNoRoomForTheReason) {
    TestSession session;
    const NativeDocumentContent before = session.documentContent();
    // Called just before the artboards first change. The sentence about missing memory has 41
    // characters and needs 42 bytes with its end, so it no longer fits either.
    const auto watch = session.track([&] { session.artboards(); }, [] { largestPiece = 40; });
    bool hasFailed = false;
    try {
        session.renameLayer(session.activeLayerID(), "Renamed");
    } catch (const std::bad_alloc&) {
        hasFailed = true;
    }
    // Lifted before the checks, which may allocate, too.
    largestPiece = SIZE_MAX;
    EXPECT_TRUE(hasFailed);
    EXPECT_EQ(session.documentContent(), before);
}

}  // namespace zerafin::test
