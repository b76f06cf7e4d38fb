/*
 * Serves a document's bytes to qpdf from memory and uses each seek as a checkpoint: it is counted
 * for the calling thread, and when little stack is left, a lasting flag is set and an exception
 * ends the reading.
 */
#include "platform/pdf/DocumentSource.h"

#include <pthread.h>

#include <stdexcept>

namespace zerafin {

namespace {

thread_local std::size_t seeks = 0;

// Whether most of the thread's stack is in use.
bool isStackLow() {
    struct Stack {
        char* lowest = nullptr;
        std::size_t size = 0;

        Stack() {
            pthread_attr_t attributes;
            if (pthread_getattr_np(pthread_self(), &attributes) != 0) return;
            void* start = nullptr;
            pthread_attr_getstack(&attributes, &start, &size);
            pthread_attr_destroy(&attributes);
            lowest = static_cast<char*>(start);
        }
    };
    // Measured once per thread. If the bounds can't be found, both stay zero and the stack never
    // counts as low.
    thread_local const Stack stack;
    const auto* here = static_cast<const char*>(__builtin_frame_address(0));
    // The stack grows downwards: of 8 MB, the lowest 2 MB are the reserve.
    return here < stack.lowest + stack.size / 4;
}

}  // namespace

DocumentSource::DocumentSource(const Data& data)
    : BufferInputSource(
          "document", new Buffer(const_cast<std::uint8_t*>(data.data()), data.size()),  // only read
          true),
      data(data) {}

std::size_t DocumentSource::seekCount() {
    return seeks;
}

void DocumentSource::seek(qpdf_offset_t offset, int whence) {
    ++seeks;
    if (isStackLow()) {
        // Set before the throw, so that wasExhausted() still tells of it after the exception has
        // been caught.
        isExhausted = true;
        throw std::runtime_error("objects are nested too deeply");
    }
    BufferInputSource::seek(offset, whence);
}

}  // namespace zerafin
