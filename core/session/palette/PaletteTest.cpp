#include <gtest/gtest.h>

#include "core/color/PaletteMutation.h"
#include "core/session/TestSession.h"
#include "core/session/palette/PaletteEditingSession.h"

namespace zerafin::test {

namespace {

const SourceColor red = SourceColor::rgb(1, 0, 0), green = SourceColor::rgb(0, 1, 0),
                  blue = SourceColor::rgb(0, 0, 1);

}  // namespace

std::vector<WalkStep> paletteSteps() {
    const auto anySwatch = [](auto& s, auto& r) {
        const auto& swatches = s.palette().swatches;
        return swatches.empty() ? id(99) : pickFrom(r, swatches).id;
    };
    const auto channel = [](auto& r) {
        return pick(r, 2) ? PaintChannel::fill : PaintChannel::stroke;
    };
    const auto anyStop = [](auto& s, auto channel, auto& r) {
        const auto paint = s.commonPaint(channel);
        const auto* gradient = paint ? paint->gradient() : nullptr;
        return gradient ? pickFrom(r, gradient->stops).id : id(99);
    };
    return {
        {"makeEditablePaletteCopy", [](auto& s, auto&) { s.makeEditablePaletteCopy(); }},
        {"addSwatch", [](auto& s, auto&) { s.addSwatch("Red", red); }},
        {"editSwatch", [=](auto& s, auto& r) { s.editSwatch(anySwatch(s, r), {}, green); }},
        {"deleteSwatch", [=](auto& s, auto& r) { s.deleteSwatch(anySwatch(s, r)); }},
        {"moveSwatch", [=](auto& s, auto& r) { s.moveSwatch(anySwatch(s, r), pick(r, 4)); }},
        {"editPalette",
         [=](auto& s, auto& r) {
             PaletteEditingSession editing(std::shared_ptr<DocumentSession>(&s, [](auto*) {}));
             editing.addSwatch("Blue", blue);
             editing.editSwatch(anySwatch(s, r), {}, red);
             if (pick(r, 2)) editing.undo();
             if (pick(r, 2)) editing.commit();
         }},
        {"applySwatch", [=](auto& s, auto& r) { s.applySwatch(anySwatch(s, r), channel(r)); }},
        {"useGradient",
         [=](auto& s, auto& r) {
             s.useGradient(channel(r),
                           pick(r, 2) ? GradientPaint::Kind::linear : GradientPaint::Kind::radial);
         }},
        {"editGradient",
         [=](auto& s, auto& r) {
             const auto edited = channel(r);
             s.addGradientStop(edited, pick(r, 11) / 10.0);
             s.setGradientStop(edited, anyStop(s, edited, r), blue);
             s.setGradientStopLocation(edited, anyStop(s, edited, r), pick(r, 11) / 10.0);
             s.deleteGradientStop(edited, anyStop(s, edited, r));
         }},
        {"nudgeGradientHandle",
         [](auto& s, auto& r) {
             s.cycleGradientHandle(pick(r, 2));
             s.nudgeGradientHandle(pick(r, 5) / 10.0 - 0.2, 0.1);
         }},
        {"dragGradientHandle",
         [](auto& s, auto& r) {
             const auto handles = s.gradientHandles();
             if (handles.empty()) return;
             const Point from = s.viewPoint(pickFrom(r, handles).position);
             s.beginGesture(from, {});
             s.endGesture(from + Point{pick(r, 60) - 30.0, pick(r, 60) - 30.0}, {});
         }},
        {"createText",
         [](auto& s, auto& r) {
             s.createText({pick(r, 400) * 1.0, pick(r, 400) * 1.0});
         }},
        {"setTextFont",
         [](auto& s, auto& r) {
             s.setTextFont({.family = "Liberation Sans", .size = 8.0 + pick(r, 30)}, pick(r, 2));
         }},
        {"setTextSpacing",
         [](auto& s, auto& r) {
             s.setTextSpacing({TextSpacingChange::Tracking{pick(r, 9) * 1.0}});
         }},
    };
}

namespace {

SourceColor oklch(double lightness, double chroma, double hue) {
    return {.space = SourceColor::Space::oklch, .components = {lightness, chroma, hue}};
}

DocumentPalette three() {
    return {.name = "Three",
            .swatches = {{id(1), "R", red}, {id(2), "G", green}, {id(3), "B", blue}}};
}

std::string names(const DocumentPalette& palette) {
    std::string all;
    for (const auto& swatch : palette.swatches) all += swatch.name;
    return all;
}

TEST(PaletteMutation, editsAnEditablePalette) {
    using M = PaletteMutation;
    const struct {
        M mutation;
        std::string swatches, action;
    } cases[] = {
        {{M::MoveColor{id(1), 2}}, "GBR", "Reorder Swatches"},
        {{M::MoveColor{id(3), 0}}, "BRG", "Reorder Swatches"},
        {{M::MoveColor{id(3), 3}}, "", ""},
        {{M::EditColor{id(2), "Sea", {}}}, "RSeaB", "Rename Swatch"},
        {{M::EditColor{id(2), "Sea", red}}, "RSeaB", "Edit Swatch Color"},
        {{M::EditColor{id(9), "Sea", {}}}, "", ""},
        {{M::EditColor{id(2), " ", {}}}, "", ""},
        {{M::DeleteColor{id(2)}}, "RB", "Delete Palette Color"},
        {{M::AddColor{{id(1), "Twice", red}}}, "", ""},
        {{M::ImportColors{
             {.name = "Q",
              .swatches = {{id(8), "Red", red}, {id(9), "Gray", SourceColor::rgb(.5, .5, .5)}}}}},
         "RGBGray",
         "Import Colors"},
        {{M::Generated{{{oklch(0.5, 0.1, 30)}}, false}},
         "RGBGenerated 4",
         "Append Generated Colors"},
        {{M::Generated{{{oklch(0.5, 0.1, 30)}}, true}}, "Generated 1", "Replace Palette Colors"},
        {{M::Generated{{{oklch(0.5, 0.1, 360)}}, true}}, "", ""},
        {{M::Generated{{{red}}, true}}, "", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.swatches + " " + c.action);
        const auto result = c.mutation.applying(three());
        ASSERT_EQ(result.has_value(), !c.action.empty());
        if (!result) continue;
        EXPECT_EQ(names(result->palette), c.swatches);
        EXPECT_EQ(result->actionName, c.action);
    }
}

TEST(PaletteMutation, leavesTheBuiltInPaletteAlone) {
    const auto& builtIn = BundledPalettes::essentials();
    EXPECT_FALSE(PaletteMutation{PaletteMutation::Rename{"Mine"}}.applying(builtIn));
    const auto copy = PaletteMutation{PaletteMutation::DuplicatePalette{}}.applying(builtIn);
    ASSERT_TRUE(copy);
    EXPECT_FALSE(copy->palette.isReadOnly());
    EXPECT_EQ(copy->palette.swatches, builtIn.swatches);
}

TEST(Palette, takesLinkedArtworkAlong) {
    auto hidden = rectangle(2, {0, 0, 9, 9});
    hidden.isLocked = true;
    TestSession session({rectangle(1, {0, 0, 9, 9}), hidden});
    ASSERT_TRUE(session.replacePalette(three()));
    session.select({id(1)});
    ASSERT_TRUE(session.applySwatch(id(2), PaintChannel::fill));
    ASSERT_TRUE(session.editSwatch(id(2), {}, blue));
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(SolidPaint{blue, id(2)}));
    ASSERT_TRUE(session.deleteSwatch(id(2)));
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(blue));
    EXPECT_EQ(session.toolSettings().rectangle.fill, Paint(blue));
    session.undo();
    session.undo();
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(SolidPaint{green, id(2)}));
}

TEST(PaletteEditingSession, showsItsEditsAndMakesOneStep) {
    const auto document = std::make_shared<TestSession>(std::vector{rectangle(1, {0, 0, 9, 9})});
    document->replacePalette(three());
    document->select({id(1)});
    document->applySwatch(id(1), PaintChannel::fill);

    PaletteEditingSession(document).editSwatch(id(1), {}, green);  // given up
    EXPECT_EQ(document->displayedObject(id(1))->appearance.fill, Paint(SolidPaint{red, id(1)}));

    PaletteEditingSession editing(document);
    editing.editSwatch(id(1), {}, blue);
    editing.addSwatch("New", SourceColor::rgb(.5, .5, .5));
    EXPECT_EQ(document->displayedObject(id(1))->appearance.fill, Paint(SolidPaint{blue, id(1)}));
    EXPECT_EQ(document->palette(), three());
    editing.undo();
    EXPECT_EQ(names(editing.palette()), "RGB");
    editing.redo();
    ASSERT_TRUE(editing.commit());
    EXPECT_EQ(names(document->palette()), "RGBNew");
    EXPECT_EQ(document->undoManager().undoActionName(), "Choose Palette");
    EXPECT_FALSE(editing.canUndo());

    editing.deleteSwatch(id(1));
    document->renamePalette("Changed elsewhere");
    EXPECT_FALSE(editing.commit());
    EXPECT_TRUE(editing.hasChanges());
    editing.cancel();
    EXPECT_EQ(document->displayedObject(id(1))->appearance.fill, Paint(SolidPaint{blue, id(1)}));
}

TEST(Gradients, areEditedOnTheCanvas) {
    TestSession session({rectangle(1, {0, 0, 100, 50})});
    session.select({id(1)});
    session.setPaint(PaintChannel::fill, red);
    ASSERT_TRUE(session.useGradient(PaintChannel::fill, GradientPaint::Kind::linear));
    EXPECT_EQ(session.gradientChannel(), PaintChannel::fill);
    const auto handles = session.gradientHandles();
    ASSERT_EQ(handles.size(), 5u);  // start, end, two stops and the middle between them
    EXPECT_EQ(handles[1].position, (Point{100, 25}));
    EXPECT_EQ(handles[2].position, (Point{0, 39}));  // beside the axis

    // A stop keeps to the axis, the end goes where the pointer goes.
    const auto gradient = [&] { return *session.objects()[0].appearance.fill.gradient(); };
    session.beginGesture(handles[2].position, {});
    ASSERT_TRUE(session.isDraggingGradient());
    session.endGesture(handles[2].position + Point{25, 30}, {});
    EXPECT_EQ(gradient().stops[0].location, 0.25);
    session.beginGesture({100, 25}, {});
    session.endGesture({50, 50}, {});
    EXPECT_EQ(gradient().end, (Point{0.5, 1}));
    EXPECT_EQ(session.undoManager().undoActionName(), "Edit Fill Gradient");
    session.setTool(EditorTool::rectangle);
    EXPECT_TRUE(session.gradientHandles().empty());
}

TEST(Gradients, gainAndLoseStops) {
    TestSession session({rectangle(1, {0, 0, 100, 50})});
    session.select({id(1)});
    session.setPaint(PaintChannel::stroke, SourceColor::rgb(0, 0, 0));
    EXPECT_FALSE(session.addGradientStop(PaintChannel::stroke, 0.5));
    session.useGradient(PaintChannel::stroke, GradientPaint::Kind::radial);
    const auto added = session.addGradientStop(PaintChannel::stroke, 0.5);
    ASSERT_TRUE(added);
    EXPECT_EQ(session.gradientStopID(PaintChannel::stroke), added);
    EXPECT_FALSE(session.addGradientStop(PaintChannel::stroke, 1.5));
    ASSERT_TRUE(session.setGradientStopLocation(PaintChannel::stroke, *added, 1));
    ASSERT_TRUE(session.deleteGradientStop(PaintChannel::stroke, *added));
    const auto first = session.gradientStopID(PaintChannel::stroke).value();
    EXPECT_FALSE(session.deleteGradientStop(PaintChannel::stroke, first));  // two must stay
}

TEST(Text, isCreatedWhereThePointerIsAndRemembersItsFont) {
    TestSession session;
    session.setTool(EditorTool::text);
    const auto pressed = session.pressCanvas({100.4, 50}, {});
    const auto* edit = std::get_if<CanvasPressResult::EditText>(&pressed.action);
    ASSERT_TRUE(edit && edit->selectAll);
    EXPECT_EQ(session.selectedText()->bounds.origin(), (Point{100, 50}));
    EXPECT_EQ(session.tool(), EditorTool::selection);

    const FontIntent serif{.family = "Liberation Serif", .size = 20};
    ASSERT_TRUE(session.setTextRuns({{.text = "Ag", .font = serif}}, edit->objectID, serif));
    EXPECT_EQ(session.selectedText()->string(), "Ag");
    EXPECT_EQ(session.toolSettings().font, serif);
    EXPECT_TRUE(session.missingTextFonts().empty());

    session.previewTextFont(TextFontChange{TextFontChange::Size{40}});
    EXPECT_EQ(session.selectedText()->runs[0].font.size, 40);
    EXPECT_EQ(session.objects()[0].geometry.as<NativeText>()->runs[0].font.size, 20);
    ASSERT_TRUE(session.applyTextFont({TextFontChange::Size{30}}, false));
    EXPECT_EQ(session.selectedText()->runs[0].font.size, 30);  // the preview is over
}

TEST(Text, hasALimitForTheWholeDocument) {
    TestSession session;
    const FontIntent font{.family = "Liberation Sans"};
    const SharedList<TextRun> half{{.text = std::string(500'000, 'a'), .font = font}};
    ASSERT_TRUE(session.createText({0, 0}, half));
    ASSERT_TRUE(session.createText({0, 0}, half));
    const auto content = session.documentContent();
    EXPECT_FALSE(session.createText({0, 0}, SharedList<TextRun>{{.text = "a", .font = font}}));
    EXPECT_EQ(session.documentContent(), content);
    EXPECT_EQ(session.status(), "The document would exceed the supported complexity limits.");
}

}  // namespace
}  // namespace zerafin::test
