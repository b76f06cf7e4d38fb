/*
 * Tests how changes of appearance reach the selection, the remembered tool settings and the stored
 * preferences, and supplies steps for random walks through a session. Most tests start from the
 * same three shapes, change them through the session, and then compare the document, the settings
 * and the undo state. The colour picker tests depend on the order of begin, preview and commit,
 * because a preview is shown without being in the document. The preference tests open several
 * sessions or objects on one folder to see what is kept.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/session/TestSession.h"
#include "core/session/appearance/AppearanceEdit.h"
#include "platform/files/TestFolder.h"

namespace zerafin::test {

namespace {

const SourceColor red = SourceColor::rgb(1, 0, 0), blue = SourceColor::rgb(0, 0, 1);

}  // namespace

// Each step pairs a name with a call that draws its arguments from r. Results are mostly ignored,
// so a refused call is as good a step as one that succeeds.
std::vector<WalkStep> appearanceSteps() {
    const auto channel = [](auto& r) {
        return pick(r, 2) ? PaintChannel::fill : PaintChannel::stroke;
    };
    const auto paint = [](auto& s, auto& r) -> Paint {
        // Gives no paint, a red tied to an unknown swatch, a plain blue, or a swatch of the
        // current palette with its id.
        if (!pick(r, 4)) return {};
        if (!pick(r, 3)) return SolidPaint{red, id(77)};  // a swatch that isn't there
        const auto& swatches = s.palette().swatches;
        // The test for emptiness comes first, so pickFrom is not handed an empty list.
        if (swatches.empty() || pick(r, 2)) return blue;
        const auto& swatch = pickFrom(r, swatches);
        return SolidPaint{swatch.color, swatch.id};
    };
    return {
        {"setPaint", [=](auto& s, auto& r) { s.setPaint(channel(r), paint(s, r)); }},
        {"setStrokeValue",
         [](auto& s, auto& r) {
             s.setStrokeValue(static_cast<StrokeField>(pick(r, 3)), pick(r, 12));
         }},
        {"setStrokePatternValue",
         [](auto& s, auto& r) {
             s.setStrokePatternValue(static_cast<StrokeField>(pick(r, 3)), pick(r, 12));
         }},
        {"setStrokeAlignment",
         [](auto& s, auto& r) { s.setStrokeAlignment(static_cast<StrokeAlignment>(pick(r, 3))); }},
        {"setStrokeDashed", [](auto& s, auto& r) { s.setStrokeDashed(pick(r, 2)); }},
        {"setOpacity", [](auto& s, auto& r) { s.setOpacity(pick(r, 120)); }},
        {"setObjectBlendMode",
         [](auto& s, auto& r) {
             // The number is turned straight into an enumerator, so the bound has to follow the
             // number of blend modes.
             s.setObjectBlendMode(static_cast<ArtworkBlendMode>(pick(r, 16)));
         }},
        {"applyFillExtremum", [](auto& s, auto& r) { s.applyFillExtremum(pick(r, 2)); }},
        {"editNewObjectAppearance",
         [](auto& s, auto& r) { s.editNewObjectAppearance = !pick(r, 3); }},
        {"sampleAppearance",
         [](auto& s, auto& r) {
             s.sampleAppearance({pick(r, 400) * 1.0, pick(r, 400) * 1.0});
         }},
        {"beginColorPicker", [](auto& s, auto&) { s.beginColorPicker(); }},
        {"previewColorPicker",
         [=](auto& s, auto& r) {
             // These may run with no picker open; they then return false and the walk goes on.
             s.previewColorPickerPaint(paint(s, r), channel(r));
             s.previewColorPickerOpacity(pick(r, 110));
             s.previewColorPickerStrokeValue(StrokeField::weight, pick(r, 9));
             s.previewColorPickerGradient(channel(r), GradientPaint::Kind::radial);
         }},
        {"commitColorPicker", [](auto& s, auto&) { s.commitColorPicker(); }},
        {"makeColorOpaque",
         [](auto& s, auto& r) {
             // A bake that is unavailable is skipped. One that is tried may still throw
             // VisibleColorBakeError, which the walk accepts; another type of exception would get
             // out.
             if (s.bakeVisibleColorUnavailableReason()) return;
             const auto white = SourceColor::rgb(1, 1, 1);
             const auto target = SourceColor::Space::sRGB;
             try {
                 s.commitVisibleColorBake(s.prepareVisibleColorBake(white, target, pick(r, 2)),
                                          white, target);
             } catch (const VisibleColorBakeError&) {
             }
         }},
        {"setPaletteOnly",
         [](auto& s, auto& r) { s.setPaletteOnly(!pick(r, 4), s.activeArtboardID()); }},
    };
}

namespace {

// A red rectangle, a blue ellipse and a line of 3 points.
TestSession threeShapes() {
    // The shapes lie side by side with gaps between them, so a point can mean just one: (125, 25)
    // is the middle of the ellipse.
    auto rect = rectangle(1, {0, 0, 50, 50});
    auto ellipse = object(2, EllipseGeometry{{100, 0, 50, 50}});
    rect.appearance.fill = red;
    ellipse.appearance.fill = blue;
    return TestSession({rect, ellipse, object(3, line({200, 0}, {250, 50}, 3))});
}

TEST(Appearance, goesToTheSelectionOrToTheNextObject) {
    // Goes through three targets in turn: the current tool while nothing is selected, then the
    // selection, then the tool again although the selection is still there.
    TestSession session = threeShapes();
    session.setTool(EditorTool::ellipse);
    ASSERT_TRUE(session.setPaint(PaintChannel::fill, red));
    // Only remembered settings changed, so there is nothing to undo.
    EXPECT_FALSE(session.canUndo());
    EXPECT_EQ(session.toolSettings().ellipse.fill, Paint(red));

    session.select({id(1), id(3)});
    ASSERT_TRUE(session.setPaint(PaintChannel::fill, blue));
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(blue));
    EXPECT_TRUE(session.objects()[2].appearance.fill.isNone());  // a line has none
    // The rectangle tool learns the blue because a rectangle was painted. The ellipse tool keeps
    // its red although it is the current one, and the line tool learns no fill.
    EXPECT_EQ(session.toolSettings().rectangle.fill, Paint(blue));
    EXPECT_EQ(session.toolSettings().ellipse.fill, Paint(red));
    EXPECT_TRUE(session.toolSettings().line.fill.isNone());

    // From here on the selection is passed over. The revision stands still, which shows that no
    // object was touched, and the 25 percent arrives as 0.25.
    session.editNewObjectAppearance = true;
    const auto revision = session.revision();
    ASSERT_TRUE(session.setOpacity(25));
    EXPECT_EQ(session.revision(), revision);
    EXPECT_EQ(session.toolSettings().ellipse.opacity, 0.25);
}

TEST(Appearance, showsWhatTheSelectionHasInCommon) {
    TestSession session = threeShapes();
    session.select({id(1), id(3)});
    // The line has no say in the fill, so the red of the rectangle counts as common.
    EXPECT_EQ(session.commonPaint(PaintChannel::fill), Paint(red));
    // The thickness of the line is 3 and the weight of the rectangle differs, so there is no
    // common weight until both are set to 3.
    EXPECT_FALSE(session.commonStrokeValue(StrokeField::weight));
    ASSERT_TRUE(session.setStrokeValue(StrokeField::weight, 3));
    EXPECT_EQ(session.commonStrokeValue(StrokeField::weight), 3);
    EXPECT_EQ(session.toolSettings().lineThickness, 3);
    session.selectAll();
    // The blue ellipse now takes part and disagrees with the red rectangle.
    EXPECT_FALSE(session.commonPaint(PaintChannel::fill));
    session.select({id(3)});
    EXPECT_FALSE(session.appearanceSupportsFill());
    EXPECT_FALSE(session.setPaint(PaintChannel::fill, red));
}

TEST(Appearance, refusesNumbersAndColoursThatItCannotHave) {
    TestSession session = threeShapes();
    session.select({id(1)});
    // Zero, a fraction, a huge number and NaN: a weight has to be a whole number from 1 up to some
    // limit.
    for (const double bad : {0.0, 2.5, 2e12, std::nan("")})
        EXPECT_FALSE(session.setStrokeValue(StrokeField::weight, bad));
    for (const double bad : {-1.0, 101.0, std::nan("")}) EXPECT_FALSE(session.setOpacity(bad));
    EXPECT_FALSE(session.setPaint(PaintChannel::fill, SolidPaint{red, id(99)}));
    // Refused calls must not leave a step for undo behind.
    EXPECT_FALSE(session.canUndo());
}

TEST(StrokePattern, isDashedWhenNeitherPartIsZero) {
    // Both parts are stored but the dashed flag is not set, so this stroke is solid and its dash
    // shows as zero.
    StrokeStyle solid{.dash = 8, .gap = 8};
    const struct {
        StrokeField field;
        double value;
        double dash, gap;
        bool dashed;
    } cases[] = {
        {StrokeField::gap, 4, 0, 4, false},
        {StrokeField::dash, 6, 6, 8, true},
        {StrokeField::dash, 0, 0, 8, false},
    };
    // A dash of 6 joins the stored gap of 8 and makes the stroke dashed. A dash of 0 keeps that
    // gap, and the stroke stays solid.
    for (const auto& c : cases) {
        auto object = rectangle(1, {0, 0, 9, 9});
        object.appearance.strokeStyle = solid;
        // Runs the closure on a bare object, so no session can refuse or adjust the value.
        AppearanceEdit::strokePatternValue(c.field, c.value).changeObject(object);
        const StrokeStyle& style = object.appearance.strokeStyle;
        EXPECT_EQ(std::tuple(style.dash, style.gap, style.isDashed),
                  std::tuple(c.dash, c.gap, c.dashed));
    }
}

TEST(FillExtremum, takesWhiteOrTheLightestSwatch) {
    TestSession session = threeShapes();
    session.select({id(1)});
    // Asks for the light end. The palette isn't binding here, so pure white is expected.
    ASSERT_TRUE(session.applyFillExtremum(true));
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(SourceColor::rgb(1, 1, 1)));
    session.select({id(3)});
    // A line has no fill to change.
    EXPECT_FALSE(session.canApplyFillExtremum());
}

TEST(PaletteOnly, givesNewObjectsTheFirstSwatch) {
    TestSession session;
    // Remembers a fill before the palette becomes binding. The object drawn afterwards must have
    // the first swatch instead of this colour.
    session.setPaint(PaintChannel::fill, SourceColor::rgb(0.123, 0.4, 0.2));
    ASSERT_TRUE(session.setPaletteOnly(true, session.activeArtboardID()));
    session.beginGesture({0, 0}, {});
    session.endGesture({50, 50}, {});
    ASSERT_EQ(session.objects().size(), 1u);
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(session.palette().swatches[0].color));
}

TEST(Eyedropper, takesThePaintsUnderThePointer) {
    TestSession session = threeShapes();
    // The selection has to outlast the change of tool, since it is what receives the sampled
    // paint.
    session.select({id(1), id(3)});
    session.setTool(EditorTool::eyedropper);
    const auto before = session.objects()[0].appearance.stroke;
    session.pressCanvas({125, 25}, {});
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(blue));
    EXPECT_EQ(session.objects()[0].appearance.stroke, before);
    EXPECT_EQ(session.undoManager().undoActionName(), "Sample Appearance");
    // The rectangle already has these paints, so a second sample reports failure. So does the next
    // one, where there is no object under the point.
    EXPECT_FALSE(session.sampleAppearance({125, 25}));  // nothing changes
    EXPECT_FALSE(session.sampleAppearance({500, 500}));

    // Takes the blue away again, so that the drag below has something to change. The drag must
    // sample where it starts and draw nothing, which the count of three confirms.
    session.undo();
    session.beginGesture({125, 25}, {});
    session.endGesture({175, 75}, {});
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(blue));
    EXPECT_EQ(session.objects().size(), 3u);
}

TEST(ColorPicker, showsManyChangesAndMakesOneStep) {
    TestSession session = threeShapes();
    session.select({id(1), id(3)});
    ASSERT_TRUE(session.beginColorPicker());
    EXPECT_EQ(session.colorPickerTargetLabel(), "Selected artwork · 2 · Fill skips 1 line(s)");
    // The previews add up: each one builds on the draft that the last one left.
    ASSERT_TRUE(session.previewColorPickerPaint(blue, PaintChannel::fill));
    ASSERT_TRUE(session.previewColorPickerOpacity(50));
    ASSERT_TRUE(session.previewColorPickerStrokeValue(StrokeField::weight, 4));
    // Just over the limit of 100. The refusal must leave the earlier previews in place, as the
    // commit below shows.
    EXPECT_FALSE(session.previewColorPickerOpacity(100.5));
    // The preview is visible through displayedObject, while the document and the remembered
    // thickness still have their old values.
    EXPECT_EQ(session.displayedObject(id(1))->appearance.fill, Paint(blue));
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(red));
    EXPECT_EQ(session.toolSettings().lineThickness, 1);

    ASSERT_TRUE(session.commitColorPicker());
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(blue));
    EXPECT_EQ(session.objects()[2].geometry.as<LineGeometry>()->thickness, 4);
    EXPECT_EQ(session.toolSettings().lineThickness, 4);
    EXPECT_EQ(session.undoManager().undoActionName(), "Set Appearance");
    // A single undo is enough to bring the red back after three previews.
    session.undo();
    EXPECT_EQ(session.objects()[0].appearance.fill, Paint(red));
}

TEST(ColorPicker, givesLinkedRectanglesOneOpacity) {
    auto outer = rectangle(1, {0, 0, 100, 100}, 20);
    outer.padding = ObjectPadding::uniform(10);
    TestSession session({outer, rectangle(2, {10, 10, 30, 30})});
    session.selectAll();
    ASSERT_TRUE(session.fitAndLinkObjects());
    // Only the inner rectangle is selected, yet the outer one must also end at 0.5, because the
    // two are linked.
    session.select({id(2)});
    session.beginColorPicker();
    ASSERT_TRUE(session.previewColorPickerOpacity(50));
    ASSERT_TRUE(session.commitColorPicker()) << session.status();
    EXPECT_EQ(session.objects()[0].appearance.opacity, 0.5);
}

TEST(ColorPicker, endsWithWhateverElseHappens) {
    const struct {
        const char* name;
        std::function<void(DocumentSession&)> happen;
    } cases[] = {
        {"undo", [](auto& s) { s.undo(); }},
        {"a tool", [](auto& s) { s.setTool(EditorTool::pen); }},
        {"a selection", [](auto& s) { s.select({id(2)}); }},
        {"an edit", [](auto& s) { s.setGuidesVisible(false); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session = threeShapes();
        session.select({id(1)});
        // Gives the undo case something to undo; without it the document would stay the same and
        // the picker could remain open.
        session.nudge(1, 0);
        session.beginColorPicker();
        session.previewColorPickerPaint(blue, PaintChannel::fill);
        c.happen(session);
        // The draft no longer matches the session, so the red shows again and a late commit is
        // refused without touching the object.
        EXPECT_FALSE(session.isColorPicking());
        EXPECT_EQ(session.displayedObject(id(1))->appearance.fill, Paint(red));
        EXPECT_FALSE(session.commitColorPicker());
        EXPECT_EQ(session.objects()[0].appearance.fill, Paint(red));
    }
}

TEST(ColorPicker, isNoStepForUndoOnceAnEditHasOvertakenIt) {
    TestSession session = threeShapes();
    session.select({id(1)});
    session.beginColorPicker();
    // Changes the document while the picker is open, though nothing was previewed. The one undo
    // that follows must take back the blend mode and not be spent on the picker.
    ASSERT_TRUE(session.setObjectBlendMode(ArtworkBlendMode::multiply));
    session.undo();
    EXPECT_EQ(session.commonObjectBlendMode(), ArtworkBlendMode::normal);
}

TEST(DrawingToolPreferences, keepWhatEachSessionChanged) {
    const TestFolder folder;
    const DrawingToolPreferences preferences{StoredPreferences(folder.path() / "new")};
    auto setup = sessionSetup();
    setup.toolPreferences = preferences;
    // Both sessions open before either makes a change, so the second doesn't know of the opacity
    // that the first sets. Its own write of the thickness must not put the old opacity back.
    DocumentSession first(setup), second(setup);
    first.setTool(EditorTool::ellipse);
    first.setOpacity(50);
    first.setPaint(PaintChannel::fill, red);
    second.setLineGeometry(LineField::thickness, 7);

    const auto stored = preferences.settings().value();
    EXPECT_EQ(stored.ellipse.opacity, 0.5);
    EXPECT_EQ(stored.lineThickness, 7);
    // Colours come from the palette of the new document.
    const auto third = DocumentSession(setup).toolSettings();
    EXPECT_EQ(third.ellipse.opacity, 0.5);
    // The opacity carries over but the red doesn't: the fill is the first swatch of the palette in
    // the setup.
    EXPECT_EQ(third.ellipse.fill, Paint(setup.palette.swatches[0].color));
}

TEST(ArtworkColorPreferences, lastFromRunToRun) {
    const TestFolder folder;
    ArtworkColorPreferences preferences{StoredPreferences(folder.path())};
    EXPECT_FALSE(preferences.paletteOnly());
    preferences.setPaletteOnly(true);
    // Setting the same value again must not count as a change, so the revision stays at 1.
    preferences.setPaletteOnly(true);
    EXPECT_EQ(preferences.revision(), 1u);
    // A fresh object on the same folder sees the value, so it was stored and not just held in
    // memory.
    EXPECT_TRUE(ArtworkColorPreferences{StoredPreferences(folder.path())}.paletteOnly());

    // A host finds them at each of its sessions.
    auto setup = sessionSetup();
    setup.colorPreferences =
        std::make_shared<ArtworkColorPreferences>(StoredPreferences(folder.path()));
    // Compares pointers: the session must share this very object, not hold a copy of it.
    EXPECT_EQ(DocumentSession(setup).colorPreferences, setup.colorPreferences);
}

}  // namespace
}  // namespace zerafin::test
