/*
 * Times the commands and queries of an editing session, mostly on a drawing of 10,000 closed
 * curves, otherwise on texts or one tangled polygon. Every benchmark builds its session before the
 * timed loop, so only the repeated calls count. The drag benchmarks share drag(), which leaves its
 * gesture open; most of them then ask the session whether the intended kind of drag was running
 * and report an error if not. Where show() stands in the loop, the time includes reading back what
 * a canvas displays.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "core/geometry/Coordinates.h"
#include "core/session/TestSession.h"

// What editing costs in a document that is as large as documents get.
namespace zerafin {

namespace {

using namespace test;

// The objects fill a grid of 100 columns and 100 rows, 100 points apart. FindObject() has the
// resulting extent of 10,000 written into it, so its probes would no longer match a drawing of
// another size.
constexpr int objectCount = 10'000, verticesPerObject = 10;

// Curves on a raster: everything is in line with hundreds of others. The last ones may lie between
// the pixels, where their numbers take up to three times the room in a file.
std::vector<DrawingObject> drawing(int fractionalCount = 0) {
    std::vector<DrawingObject> objects;
    for (int i = 0; i < objectCount; ++i) {
        // The integer division gives the row: object 505 is in column 5 and row 5, so its center
        // is (550, 550), where Move() and Press() put the pointer down.
        const Point center{i % 100 * 100.0 + 50, i / 100 * 100.0 + 50};
        std::vector<CurveNode> nodes;
        for (int corner = 0; corner < verticesPerObject; ++corner) {
            // Ten corners are 36 degrees apart. Corner 1 lies (32.4, 23.5) from the center,
            // rounded to (32, 24), and its handle (-7.05, 9.71) along the tangent becomes (-7,
            // 10).
            const double angle = corner * 2 * M_PI / verticesPerObject;
            const Point out{std::cos(angle), std::sin(angle)};
            // Whole numbers, or the document would be larger than a file may be.
            const Point handle = rounded(Point{-out.y, out.x} * 12);
            nodes.push_back({{UUID::random(), center + rounded(out * 40)}, -handle, handle, {}});
        }
        objects.push_back(object(i, ClosedCurve{std::move(nodes)}));
        // With 5000 this shifts objects 5000 to 9999, with 0 none. Thirds and sevenths have no
        // finite binary form, so the shifted coordinates need all their digits.
        if (i >= objectCount - fractionalCount)
            objects.back().geometry = objects.back().geometry.translated(1.0 / 3, 1.0 / 7);
    }
    return objects;
}

// With everything to snap to. The first objects are selected.
struct LargeSession : TestSession {
    // The count of selected objects must not exceed the number of objects, as the ids are read by
    // index without a check.
    explicit LargeSession(std::int64_t selected, std::vector<DrawingObject> objects = drawing())
        : TestSession(std::move(objects)) {
        addGuide(GuideOrientation::vertical, 5000);
        setSnapSettings({.scale = {.enabled = false}});
        setTool(EditorTool::selection);
        setZoom(0.1, {});
        std::vector<UUID> ids;
        // The parameter hides the accessor of the same name and has been moved from by now, hence
        // this->.
        for (int i = 0; i < selected; ++i) ids.push_back(this->objects()[i].id);
        select(ids);
    }
};

// ---- Dragging

// What a host reads to draw the canvas anew.
void show(const DocumentSession& session) {
    benchmark::DoNotOptimize(session.renderedObjects());
    benchmark::DoNotOptimize(session.selectionFramePath());
    benchmark::DoNotOptimize(session.geometryValue(GeometryField::x));
}

// One event of the pointer, from a drag that goes on.
void drag(benchmark::State& state, LargeSession& session, Point press,
          GestureModifiers modifiers = {}) {
    // The gesture begins once, outside the timing, and is not ended here, so that callers can ask
    // the session about it afterwards.
    session.beginGesture(session.viewPoint(press), {});
    int step = 0;
    for (auto _ : state) {
        // Runs through 0.7, 1.4 and so on to 69.3, then returns to 0 at every hundredth step. No
        // two events in a row are at the same place, and the pointer stays near the press however
        // many iterations are run.
        const double way = ++step % 100 * 0.7;
        session.updateGesture(session.viewPoint(press) + Point{way, way / 3}, modifiers);
        show(session);
    }
}

void Move(benchmark::State& state) {
    LargeSession session(state.range(0));
    drag(state, session, {550, 550});  // selects this one when nothing is
    // Without this check, a drag that took hold of nothing would pass as a very fast one.
    if (!session.isMovingObjects()) state.SkipWithError("nothing moves");
}

// Along one axis it snaps to everything on a level with it.
void MoveAlongAxis(benchmark::State& state) {
    LargeSession session(state.range(0));
    drag(state, session, {550, 550}, GestureModifiers::shift);
}

void Resize(benchmark::State& state) {
    LargeSession session(state.range(0));
    // Needs a selection, as the optional position of the handle is dereferenced; the runs below
    // therefore begin at one object.
    drag(state, session, *session.selectionHandlePosition(ResizeHandle::bottomRight));
    if (!session.activeResizeHandle()) state.SkipWithError("nothing is resized");
}

void MoveVertex(benchmark::State& state) {
    LargeSession session(0);
    session.beginPointEditing(session.objects()[505].id);
    session.setZoom(1, {});
    drag(state, session, session.editingVertices()[3].position);
    if (!session.transformPreview()) state.SkipWithError("no vertex moves");
}

void Select(benchmark::State& state) {
    LargeSession session(0);
    // Starts outside the grid, which begins at (0, 0), so that the press hits no object.
    drag(state, session, {-500, -500});
    if (!session.marquee()) state.SkipWithError("nothing is selected");
}

// The press that begins a move, with the first of its events.
void Press(benchmark::State& state) {
    LargeSession session(state.range(0));
    const Point press = session.viewPoint({550, 550});
    for (auto _ : state) {
        session.beginGesture(press, {});
        session.updateGesture(press + Point{5, 5}, {});
        // Ends the gesture, so that the next iteration can begin with a press again.
        session.cancelGesture();
    }
}

// Each Arg is a run of its own and arrives as state.range(0), the number of objects selected
// beforehand.
BENCHMARK(Move)->Arg(0)->Arg(1000)->Arg(objectCount)->Unit(benchmark::kMillisecond);
BENCHMARK(MoveAlongAxis)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(Resize)->Arg(1)->Arg(1000)->Arg(objectCount)->Unit(benchmark::kMillisecond);
BENCHMARK(MoveVertex)->Unit(benchmark::kMillisecond);
BENCHMARK(Select)->Unit(benchmark::kMillisecond);
BENCHMARK(Press)->Arg(0)->Arg(1000)->Arg(objectCount)->Unit(benchmark::kMillisecond);

// ---- Editing

void Nudge(benchmark::State& state) {
    LargeSession session(state.range(0));
    for (auto _ : state) {
        session.nudge(1, 0);
        show(session);
    }
}

void NudgeNearFileLimit(benchmark::State& state) {
    // Half of the objects lie between the pixels. The selected ones are among the first 1000 and
    // keep whole coordinates.
    LargeSession session(state.range(0), drawing(5000));
    for (auto _ : state) session.nudge(1, 0);
    state.counters["MiB"] = session.nativeDocumentData().size() / 1048576.0;
}

void SelectAll(benchmark::State& state) {
    LargeSession session(0);
    for (auto _ : state) {
        session.selectAll();
        show(session);
    }
}

void Open(benchmark::State& state) {
    LargeSession session(0);
    // Encoded once outside the timing, and held here because opening gets only a span of it.
    const Data file = session.nativeDocumentData();
    for (auto _ : state) session.openNativeDocument(file.span());
}

void UndoAndRedo(benchmark::State& state) {
    LargeSession session(state.range(0));
    // Gives the loop something to undo. Each pass ends where it began, so it can be repeated at
    // will.
    session.nudge(1, 0);
    for (auto _ : state) {
        session.undo();
        session.redo();
    }
}

void pickAnotherRed(LargeSession& session, int step, benchmark::State& state) {
    // Step 1 gives 0.01, step 99 gives 0.99 and step 100 gives 0 again, so each preview differs
    // from the one before.
    const double red = step % 100 / 100.0;
    if (!session.previewColorPickerPaint(SourceColor::rgb(red, 0, 0), PaintChannel::fill))
        state.SkipWithError("nothing is previewed");
}

void PickColor(benchmark::State& state) {
    LargeSession session(state.range(0));
    session.beginColorPicker();
    int step = 0;
    for (auto _ : state) {
        pickAnotherRed(session, ++step, state);
        show(session);
    }
}

// Dashes are limited by the length of the outlines.
void PickColorOfDashedTexts(benchmark::State& state) {
    constexpr int count = 1000;
    std::vector<DrawingObject> texts;
    for (int i = 0; i < count; ++i) {
        texts.push_back(blackText("Lake " + std::to_string(i)));
        // Selection goes by id, so each text needs one of its own.
        texts.back().id = id(i);
        texts.back().appearance.strokeStyle.isDashed = true;
    }
    LargeSession session(count, std::move(texts));
    session.beginColorPicker();
    int step = 0;
    for (auto _ : state) {
        pickAnotherRed(session, ++step, state);
    }
}

void MakeColorOpaque(benchmark::State& state) {
    LargeSession session(1);
    const auto white = SourceColor::rgb(1, 1, 1);
    for (auto _ : state) {
        // Makes the object translucent again after the previous bake, so its cost is part of each
        // pass.
        session.setOpacity(50);
        const auto bake = session.prepareVisibleColorBake(white, SourceColor::Space::sRGB, false);
        if (!session.commitVisibleColorBake(bake, white, SourceColor::Space::sRGB))
            state.SkipWithError("the colour stays");
    }
}

void FindObject(benchmark::State& state) {
    const LargeSession session(0);
    int step = 0;
    for (auto _ : state) {
        ++step;
        // Step 1 probes (37, 91), step 2 (74, 182). Neither factor shares a divisor with 10,000,
        // so the probes spread over the whole drawing before they repeat.
        benchmark::DoNotOptimize(
            session.object({step * 37 % 10'000 * 1.0, step * 91 % 10'000 * 1.0}));
    }
}

BENCHMARK(Nudge)->Arg(1)->Arg(1000)->Arg(objectCount)->Unit(benchmark::kMillisecond);
BENCHMARK(NudgeNearFileLimit)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(SelectAll)->Unit(benchmark::kMillisecond);
BENCHMARK(Open)->Unit(benchmark::kMillisecond);
BENCHMARK(UndoAndRedo)->Arg(1)->Arg(1000)->Arg(objectCount)->Unit(benchmark::kMillisecond);
BENCHMARK(PickColor)->Arg(1)->Arg(1000)->Arg(objectCount)->Unit(benchmark::kMillisecond);
BENCHMARK(PickColorOfDashedTexts)->Unit(benchmark::kMillisecond);
BENCHMARK(MakeColorOpaque)->Unit(benchmark::kMillisecond);
BENCHMARK(FindObject)->Unit(benchmark::kMillisecond);

// ---- Menus: a host asks these whenever one opens. The first time takes the work.

void AskForOutlines(benchmark::State& state) {
    std::vector<DrawingObject> texts;
    for (int i = 0; i < 300; ++i) {
        std::string letters;
        // The start letter is i % 26 and the stride 1 + i / 26, which is 1 to 12 here. Text 27
        // reads "bdf...". No two values of i share both, so all 300 texts differ.
        for (int letter = 0; letter < 100; ++letter)
            letters += static_cast<char>('a' + (i + letter * (1 + i / 26)) % 26);
        texts.push_back(blackText(letters));
        texts.back().id = id(i);
    }
    LargeSession session(300, std::move(texts));
    // This first call does the expensive work before the timing, and also makes sure that the
    // texts can be outlined at all.
    if (const auto reason = session.createOutlinesUnavailableReason())
        state.SkipWithError(reason->c_str());
    for (auto _ : state) benchmark::DoNotOptimize(session.createOutlinesUnavailableReason());
}

// Of a tangle whose lines all cross.
void AskForSeparation(benchmark::State& state) {
    constexpr int count = 1001;
    std::vector<PathVertex> vertices;
    for (int i = 0; i < count; ++i) {
        // Each vertex is 500/1001 of a turn from the last, just short of the opposite side, so the
        // edges pass close to the center. The count has to be odd: with 1000 the step would be
        // exactly half a turn, and all vertices would fall on two points.
        const double angle = i * (count / 2) * 2 * M_PI / count;
        vertices.push_back({UUID::random(), Point{std::cos(angle), std::sin(angle)} * 400});
    }
    TestSession session({object(1, PolygonGeometry{vertices})});
    session.beginPointEditing(id(1));
    session.selectVertices({vertices[0].id, vertices[1].id, vertices[2].id});
    // Takes the first, expensive answer out of the timing.
    session.canSeparateSelected(PathSeparationMode::shape);
    for (auto _ : state)
        benchmark::DoNotOptimize(session.canSeparateSelected(PathSeparationMode::shape));
}

BENCHMARK(AskForOutlines)->Unit(benchmark::kMillisecond);
BENCHMARK(AskForSeparation)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace zerafin

BENCHMARK_MAIN();
