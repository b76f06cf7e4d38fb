#include <benchmark/benchmark.h>

#include "core/model/ConcentricCorners.h"
#include "core/model/TestObjects.h"

// What an edit of a document with 10,000 objects costs apart from the edit itself. "CopyEverything"
// is the price of a list that doesn't share its records.
namespace zerafin {

namespace {

using namespace test;

constexpr int objectCount = 10'000;

// Ten-cornered shapes, the first ones linked or repeated on demand.
DrawingObjects drawing(int linkedGroups = 0, bool hasRepeat = false) {
    DrawingObjects objects;
    for (int i = 0; i < objectCount; ++i) {
        std::vector<CurveNode> nodes;
        for (int corner = 0; corner < 10; ++corner)
            nodes.push_back(
                {{UUID::random(), {corner * 10.0, corner % 3 * 7.0}}, {-1, 0}, {1, 0}, {}});
        objects.push_back(object(i, ClosedCurve{std::move(nodes)}));
    }
    for (int i = 0; i < linkedGroups; ++i) {
        objects.edit(2 * i) = rectangle(2 * i, {0, 0, 100, 80}, 20);
        objects.edit(2 * i).padding = ObjectPadding::uniform(10);
        objects.edit(2 * i + 1) = rectangle(2 * i + 1, {10, 10, 80, 60}, 10);
        objects.edit(2 * i + 1).concentricOuterID = id(2 * i);
    }
    if (hasRepeat) {
        CircularRepeat repeat{.center = {100, 100}, .count = 1000, .sources = {id(5000)}};
        for (int i = 1; i < 1000; ++i) repeat.copies.push_back(id(5000 + i));
        objects.edit(5000).circularRepeat = repeat;
        objects = CircularRepeat::generateCopies(objects, {}, {});
    }
    return objects;
}

bool isEditable(const DrawingObject&) {
    return true;
}

void CopyList(benchmark::State& state) {
    const auto objects = drawing();
    for (auto _ : state) benchmark::DoNotOptimize(DrawingObjects(objects));
}

void ChangeOneObject(benchmark::State& state) {
    const auto objects = drawing();
    for (auto _ : state) {
        auto edited = objects;
        edited.edit(77).transform.tx += 1;
        benchmark::DoNotOptimize(edited);
    }
}

void CopyEverything(benchmark::State& state) {
    const auto objects = drawing();
    const std::vector<DrawingObject> list(objects.begin(), objects.end());
    for (auto _ : state) {
        auto edited = list;
        edited[77].transform.tx += 1;
        benchmark::DoNotOptimize(edited);
    }
}

// An object that belongs to nothing moves; the argument is the number of linked groups elsewhere.
void ValidateLinkedGroups(benchmark::State& state) {
    const auto before = drawing(static_cast<int>(state.range(0)));
    auto after = before;
    after.edit(9000) = after[9000].translated(1, 1);
    for (auto _ : state) benchmark::DoNotOptimize(validateLinkedGroups(before, after, isEditable));
}

void DragLinkedGroups(benchmark::State& state) {
    const auto before = drawing(static_cast<int>(state.range(0)));
    auto after = before;
    for (int i = 0; i < state.range(0); ++i) after.edit(2 * i) = after[2 * i].translated(1, 1);
    for (auto _ : state) benchmark::DoNotOptimize(validateLinkedGroups(before, after, isEditable));
}

// The argument tells whether there is a repeat with 999 copies.
void GenerateCopies(benchmark::State& state) {
    const auto before = drawing(0, state.range(0));
    auto after = before;
    after.edit(9000) = after[9000].translated(1, 1);
    for (auto _ : state)
        benchmark::DoNotOptimize(CircularRepeat::generateCopies(after, before, {}));
}

void DragRepeat(benchmark::State& state) {
    const auto before = drawing(0, true);
    auto after = before;
    after.edit(5000) = after[5000].translated(1, 1);
    for (auto _ : state)
        benchmark::DoNotOptimize(CircularRepeat::generateCopies(after, before, {}));
}

BENCHMARK(CopyList);
BENCHMARK(ChangeOneObject)->Unit(benchmark::kMicrosecond);
BENCHMARK(CopyEverything)->Unit(benchmark::kMicrosecond);
BENCHMARK(ValidateLinkedGroups)->Arg(0)->Arg(1)->Arg(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(DragLinkedGroups)->Arg(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(GenerateCopies)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(DragRepeat)->Unit(benchmark::kMicrosecond);

}  // namespace

}  // namespace zerafin

BENCHMARK_MAIN();
