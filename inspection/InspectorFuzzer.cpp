/*
 * Runs the PDF inspector in-process on the fuzzer's bytes, with resource and depth budgets below
 * the defaults.
 */
#include <cstddef>
#include <cstdint>
#include <span>

#include "inspection/PDFInspector.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    const zerafin::Data data(std::span(bytes, size));
    zerafin::PDFInspector::inspect(data, "input", {.maximumResources = 200, .maximumDepth = 4});
    return 0;
}
