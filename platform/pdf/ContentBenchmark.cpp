/*
 * Times one scan of generated page content against one qpdf parse of the same text in each round,
 * and reports the scanner's throughput and the ratio of the two times. Both run back to back, so a
 * change in the machine's speed affects them alike.
 */
#include <benchmark/benchmark.h>

#include <ctime>
#include <functional>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include "platform/pdf/ContentScanner.h"

// 30 MiB of content as drawing programs write it, all operands popped, against qpdf's own parser,
// which `qpdf --check` runs over it.
namespace zerafin {
namespace {

std::string artwork() {
    std::string text;
    for (int i = 0; text.size() < 30 << 20; ++i) {
        // Two remainders with different periods vary the numbers: 1234 gives 34.237.
        const std::string x = std::to_string(i % 600) + "." + std::to_string(i % 997);
        text += "q\n0.25 0.5 " + x + " rg\n" + x + " 72.125 m\n" + x + " 90.5 " + x +
                " 100 -12.75 " + x + " c\n" + x + " 300 l\nh\nf\n[(Some text)-120(more)]TJ\nQ\n";
    }
    return text;
}

void scan(const ContentStream& content) {
    double sum = 0;
    ContentScanner scanner(content);
    while (const auto name = scanner.next()) {
        // Operators that aren't listed leave their operands to next(), which clears them. The sum
        // reaches DoNotOptimize so that the compiler can't drop the popping.
        const int numbers = *name == "c"                   ? 6
                            : *name == "m" || *name == "l" ? 2
                            : *name == "rg"                ? 3
                                                           : 0;
        for (int i = 0; i < numbers; ++i) sum += scanner.popNumber().value_or(0);
        if (*name == "TJ") sum += scanner.popArray().size();
    }
    benchmark::DoNotOptimize(sum);
}

struct Discarding : QPDFObjectHandle::ParserCallbacks {
    void handleObject(QPDFObjectHandle, std::size_t, std::size_t) override {}
    void handleEOF() override {}
};

double processorSeconds(const std::function<void()>& work) {
    // Counts processor time, so waiting for other programs doesn't enter the ratio.
    const std::clock_t start = std::clock();
    work();
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

void scanAgainstQPDF(benchmark::State& state) {
    const std::string text = artwork();
    const ContentStream content(Data(std::string_view(text)), {});
    QPDF document;
    document.emptyPDF();
    const auto stream = QPDFObjectHandle::newStream(&document, text);
    double ours = 0, theirs = 0;
    for (auto _ : state) {
        ours += processorSeconds([&] { scan(content); });
        theirs += processorSeconds([&] {
            Discarding callbacks;
            QPDFObjectHandle::parseContentStream(stream, &callbacks);
        });
    }
    // The benchmark's own time covers both parsers, hence separate sums. Some 31.5 MB a round, 10
    // rounds in 0.5 s, make about 629 MB/s. In the next counter, 5 means that qpdf took five times
    // as long.
    state.counters["MB/s"] = text.size() / 1e6 * static_cast<double>(state.iterations()) / ours;
    state.counters["times qpdf"] = ours / theirs;
}
BENCHMARK(scanAgainstQPDF)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zerafin

BENCHMARK_MAIN();
