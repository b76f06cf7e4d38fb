/*
 * Decodes arbitrary bytes as a document and drops input that is refused with NativeDocumentError;
 * what is accepted gets encoded, decoded again and compared, and a difference aborts.
 */
#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "core/document/NativeDocumentFormat.h"

// Whatever is read can be written, and reads back equal.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    using namespace zerafin;
    NativeDocumentFile file;
    try {
        file = NativeDocumentFormat::decodeFile({bytes, size});
    } catch (const NativeDocumentError&) {
        return 0;
    }
    const Data written = NativeDocumentFormat::encode(file);
    // Stands outside the try, so an error thrown for bytes just encoded ends the run as a crash
    // too.
    if (NativeDocumentFormat::decodeFile(written.span()) != file) std::abort();
    return 0;
}
