#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "core/color/BundledPalettes.h"
#include "core/session/DocumentSession.h"

// What can be pasted makes a valid document, can be copied again, and leaves no trace when it is
// taken back.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    using namespace zerafin;
    static ColorPickerMemory memory;
    static DocumentSession session(
        {.palette = BundledPalettes::essentials(), .colorPickerMemory = &memory});
    static const auto before = session.documentContent();

    if (!session.paste(Data(std::span(bytes, size)))) return 0;
    session.documentContent().validate();
    const auto copied = session.copySelection();
    session.undo();
    if (session.documentContent() != before) std::abort();
    if (copied) {
        if (!session.paste(*copied)) std::abort();
        session.undo();
    }
    return 0;
}
