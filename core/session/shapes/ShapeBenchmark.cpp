/*
 * Times the session's shape commands on whole selections. Builders make the objects, run puts them
 * in a session and selects them, and each timed iteration calls one command and then undoes it
 * with the clock stopped. So building the artwork and undoing stay out of the figures, and each
 * iteration starts from the same artwork.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

#include "core/session/TestSession.h"

// Each command on 32 shapes with 2,048 segments together, as a user would wait for it: the artwork
// has been drawn, so the outlines of its strokes are known.
namespace {

using namespace zerafin;
using namespace zerafin::test;

constexpr int shapeCount = 32, segmentCount = 2048 / shapeCount;

// A circle with a wavy outline.
ClosedCurve wave(Point center) {
    const auto at = [&](double i, double radius) {
        const double angle = 2 * std::numbers::pi * i / segmentCount;
        return center + Point{radius * std::cos(angle), radius * std::sin(angle)};
    };
    std::vector<CurveNode> nodes;
    for (int i = 0; i < segmentCount; ++i) {
        const Point place = at(i, 50);
        // Handles are offsets from the anchor, hence the subtraction. An even node leaves at
        // radius 52 and the odd one after it is entered at 52, so that segment bulges out; the
        // next runs at 48 and dips in. The count must be even, as 64 is, for the last segment to
        // fit the first.
        nodes.push_back({.anchor = {UUID::random(), place},
                         .incoming = at(i - 0.3, i % 2 ? 52 : 48) - place,
                         .outgoing = at(i + 0.3, i % 2 ? 48 : 52) - place});
    }
    return {nodes};
}

// Eight by four; neighbours overlap by so much.
std::vector<DrawingObject> waves(double overlap, double stroke = 0) {
    std::vector<DrawingObject> objects;
    for (int i = 0; i < shapeCount; ++i) {
        const double step = 100 - overlap;
        // The radius is about 50, so centres 100 apart just touch. An overlap of 10 puts them 90
        // apart, with i = 9 at (150, 150); 95 puts them 5 apart, in one pile. i / 8 is whole
        // division and gives the row.
        objects.push_back(object(i + 1, wave({60 + i % 8 * step, 60 + i / 8 * step})));
        if (stroke == 0) continue;
        objects.back().appearance.stroke = SourceColor::rgb(1, 0, 0);
        objects.back().appearance.strokeStyle.weight = stroke;
    }
    return objects;
}

std::vector<DrawingObject> texts() {
    std::vector<DrawingObject> objects;
    for (int i = 0; i < shapeCount; ++i) {
        objects.push_back(blackText("Sag" + std::to_string(i)));  // some 64 segments
        objects.back().id = id(i + 1);
    }
    return objects;
}

void run(benchmark::State& state, std::vector<DrawingObject> objects,
         bool (*command)(DocumentSession&)) {
    TestSession session(std::move(objects));
    session.selectAll();
    for (const auto& object : session.objects()) object.localStrokePath();
    for (auto _ : state) {
        // A refused command would otherwise be timed as if it had worked.
        if (!command(session)) return state.SkipWithError(session.status().c_str());
        state.PauseTiming();
        session.undo();
        state.ResumeTiming();
    }
}

bool merge(DocumentSession& session) {
    return session.combineSelection(BooleanOperation::unite);
}
bool minus(DocumentSession& session) {
    return session.combineSelection(BooleanOperation::minusFront);
}
bool subtractFromEach(DocumentSession& session) {
    return session.subtractFromEach();
}
bool divide(DocumentSession& session) {
    return session.divideSelection();
}
bool convertStrokes(DocumentSession& session) {
    return session.convertStrokeToShape();
}
bool createOutlines(DocumentSession& session) {
    return session.createOutlines();
}

BENCHMARK_CAPTURE(run, merge, waves(10), merge)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run, merge_on_one_pile, waves(95), merge)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run, minus, waves(95), minus)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run, subtract_from_each, waves(95), subtractFromEach)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run, divide, waves(10), divide)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run, convert_strokes, waves(10, 6), convertStrokes)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run, create_outlines, texts(), createOutlines)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
