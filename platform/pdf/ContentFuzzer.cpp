#include <cstddef>
#include <cstdint>
#include <span>

#include "platform/pdf/ContentScanner.h"

// The first operand of each operator is popped as the type that the operator's length chooses.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    const zerafin::ContentStream content(zerafin::Data(std::span(bytes, size)), {});
    zerafin::ContentScanner scanner(content);
    while (const auto name = scanner.next()) {
        switch (name->size() % 4) {
            case 0:
                scanner.popNumber();
                break;
            case 1:
                scanner.popObject();
                break;
            case 2:
                scanner.popString();
                break;
            case 3:
                scanner.popName();
                break;
        }
        scanner.popObject().text();
    }
    return 0;
}
