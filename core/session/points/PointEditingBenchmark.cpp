/*
 * Measures point editing in a crowded document. One session is built for each benchmark, with
 * thousands of small nonagons around the object under test. The commands run through a common loop
 * that undoes the last run and selects the same points again while the clock stands still. The
 * drags at the end time single updates of one gesture that is never finished.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "core/session/TestSession.h"

// Point editing of one object with 32 contours and 2,048 segments, in a document that has all the
// objects, and nearly all the vertices, that one may have.
namespace zerafin {

namespace {

using namespace test;

class PointEditing : public DocumentSession {
  public:
    // The drawing goes through an encoded document, which makes the session open it as it would a
    // file. The objects are first put on the artboard and layer that are active, as they come
    // without a place.
    PointEditing() : DocumentSession(sessionSetup()) {
        auto content = documentContent();
        content.objects = drawing();
        for (std::size_t i = 0; i < content.objects.size(); ++i) {
            content.objects.edit(i).artboardID = activeArtboardID();
            content.objects.edit(i).layerID = activeLayerID();
        }
        openNativeDocument(NativeDocumentFormat::encode(content).span());
        setTool(EditorTool::selection);
        beginPointEditing(id(30'000));
    }
    // Each circle has 64 vertices in a row, so this takes the first 32 of each: 1,024 of 2,048, in
    // one arc per contour.
    void selectHalfOfEach() {
        std::vector<UUID> half;
        const auto vertices = editingVertices();
        for (std::size_t i = 0; i < vertices.size(); ++i)
            if (i % 64 < 32) half.push_back(vertices[i].id);
        selectVertices(half);
    }

  private:
    // Ids count up from `firstNumber`. The caller moves on by 64 for each circle, so none is used
    // twice.
    static ClosedCurve wavyCircle(Point center, int firstNumber) {
        std::vector<CurveNode> nodes;
        for (int i = 0; i < 64; ++i) {
            const double angle = i * std::numbers::pi / 32;
            const Point out{std::cos(angle), std::sin(angle)}, along{-out.y, out.x};
            // The radius changes between 16 and 18 from node to node, which gives the wave. The
            // handles lie across the radius, half a unit each way.
            nodes.push_back({{id(firstNumber + i), center + out * (i % 2 ? 18.0 : 16.0)},
                             along * -0.5,
                             along * 0.5,
                             {}});
        }
        return {std::move(nodes)};
    }
    static PolygonGeometry nonagon(Point center) {
        std::vector<PathVertex> vertices;
        for (int i = 0; i < 9; ++i) {
            const double angle = i * std::numbers::pi / 4.5;
            vertices.push_back(
                {UUID::random(), center + Point{std::cos(angle), std::sin(angle)} * 4});
        }
        return {std::move(vertices)};
    }
    // 9,997 nonagons and the one compound object. Their number must stay below the maximum, or
    // separableObject would refuse and there would be nothing to measure.
    static std::vector<DrawingObject> drawing() {
        std::vector<DrawingObject> objects;
        // Laid out 100 to a row at distances of 10, so shapes of radius 4 don't touch one another.
        for (int i = 1; i < 9'998; ++i)
            objects.push_back(test::object(i, nonagon({i % 100 * 10.0, i / 100 * 10.0})));
        std::vector<ClosedCurve> contours;
        for (int i = 0; i < 32; ++i)
            contours.push_back(wavyCircle({20.0 + i % 8 * 40, 20.0 + i / 8 * 40}, 40'000 + 64 * i));
        objects.push_back(test::object(30'000, CompoundPath{.contours = std::move(contours)}));
        return objects;
    }
};

// Each run takes back what it has done, which is not measured.
void measure(benchmark::State& state, const std::function<void(PointEditing&)>& command) {
    PointEditing session;
    for (auto _ : state) {
        state.PauseTiming();
        // There is nothing to undo before the first run. Later ones would otherwise start from
        // what the last has left.
        if (session.canUndo()) session.undo();
        // Commands such as separating move the selection elsewhere, so point editing is entered
        // anew for each run.
        session.beginPointEditing(id(30'000));
        session.selectHalfOfEach();
        state.ResumeTiming();
        command(session);
    }
}

void MakeSmooth(benchmark::State& state) {
    // The first vertex is among the selected ones, so the whole selection is bent.
    measure(state, [](auto& s) { s.setPointSmooth(true, s.editingVertices()[0].id); });
}
void SmoothShape(benchmark::State& state) {
    measure(state, [](auto& s) { s.smoothObject(id(30'000)); });
}
void SeparateCurves(benchmark::State& state) {
    measure(state, [](auto& s) { s.separateSelected(PathSeparationMode::curve); });
}
void SeparateShapes(benchmark::State& state) {
    measure(state, [](auto& s) { s.separateSelected(PathSeparationMode::shape); });
}
void AddPoint(benchmark::State& state) {
    measure(state, [](auto& s) { s.addPoint({37.5, 21}); });
}
BENCHMARK(MakeSmooth)->Unit(benchmark::kMillisecond);
BENCHMARK(SmoothShape)->Unit(benchmark::kMillisecond);
BENCHMARK(SeparateCurves)->Unit(benchmark::kMillisecond);
BENCHMARK(SeparateShapes)->Unit(benchmark::kMillisecond);
BENCHMARK(AddPoint)->Unit(benchmark::kMillisecond);

// One pointer event, with everything on that can snap.
void Drag(benchmark::State& state, GestureModifiers modifiers) {
    PointEditing session;
    session.selectHalfOfEach();
    const Point start = session.editingVertices()[0].position;
    session.beginGesture(start, modifiers);
    int i = 0;
    // The offset runs from 5 to 54 and starts over, so no update repeats the place of the one
    // before.
    for (auto _ : state) session.updateGesture(start + Point{5.0 + ++i % 50, 3}, modifiers);
}
// The same movement with and without Option, which drags copies of the points instead of the
// points themselves.
BENCHMARK_CAPTURE(Drag, vertices, GestureModifiers{})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Drag, copies, GestureModifiers::option)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace zerafin

BENCHMARK_MAIN();
