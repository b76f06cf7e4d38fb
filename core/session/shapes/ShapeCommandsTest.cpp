// Combining objects, and turning strokes and texts into shapes.

#include <gmock/gmock.h>

#include "core/render/ArtworkRenderer.h"
#include "core/session/TestSession.h"
#include "platform/draw/TestPictures.h"
#include "platform/path/TestPathMeasures.h"

namespace zerafin::test {

namespace {

using testing::ElementsAre;

const Paint red = SourceColor::rgb(1, 0, 0), green = SourceColor::rgb(0, 1, 0),
            blue = SourceColor::rgb(0, 0, 1);

// Works on its own copy, so one object can serve several cases. Leaving out the stroke clears the
// one the object had.
DrawingObject painted(DrawingObject object, const Paint& fill, const Paint& stroke = {}) {
    object.appearance.fill = fill;
    object.appearance.stroke = stroke;
    return object;
}

// Three squares side by side, each a quarter over the one before, between two others.
std::vector<DrawingObject> overlappingSquares() {
    // Neighbours share a strip of 25 by 100, so 2,500; the first and third, at 0 to 100 and 150 to
    // 250, don't meet. Objects 1 and 5 lie clear of them and show where in the order the results
    // go.
    return {painted(rectangle(1, {500, 0, 10, 10}), red),
            painted(rectangle(2, {0, 0, 100, 100}), red),
            painted(rectangle(3, {75, 0, 100, 100}), blue),
            painted(rectangle(4, {150, 0, 100, 100}), green),
            painted(rectangle(5, {520, 0, 10, 10}), red)};
}

// In the order of the objects, rounded to a millionth so that tests can compare the numbers
// exactly despite the small errors of path arithmetic.
std::vector<double> areas(const DocumentSession& session) {
    std::vector<double> all;
    for (const auto& object : session.objects())
        all.push_back(std::round(area(object.geometry.path()) * 1e6) / 1e6);
    return all;
}

Image pictureOf(const DocumentSession& session) {
    // The qualifier is needed: without it the name would find this function instead. The context's
    // y runs down while the artwork's runs up, so it is flipped about the height of 200.
    return zerafin::pictureOf(200, 200, 2, [&](DrawingContext& context) {
        context.translate(0, 200);
        context.scale(1, -1);
        ArtworkRenderer::draw(session.objects(), context, {});
    });
}

}  // namespace

// The areas follow from three squares of 10,000. Merge covers 250 by 100, so 25,000. Minus cuts
// the two in front from square 2, which loses one strip and keeps 7,500. Subtract from Each cuts
// with square 4 and drops it: square 2 doesn't meet it and stays whole, square 3 keeps 7,500.
// Divide cuts at 75, 100, 150 and 175, which gives widths of 75, 25, 50, 25 and 75.
TEST(BooleanCommands, putTheirResultsInThePlaceOfTheOperands) {
    const struct {
        const char* action;
        bool (*run)(DocumentSession&);
        std::vector<double> areas;
        std::string message;
        std::size_t selected;
        Paint firstResult;
    } cases[] = {
        {"Merge",
         [](auto& s) { return s.combineSelection(BooleanOperation::unite); },
         {100, 25'000, 100},
         "Merge · editable compound path",
         1,
         green},
        {"Minus",
         [](auto& s) { return s.combineSelection(BooleanOperation::minusFront); },
         {100, 7'500, 100},
         "Minus · editable compound path",
         1,
         red},
        {"Subtract from Each",
         [](auto& s) { return s.subtractFromEach(); },
         {100, 10'000, 7'500, 100},
         "Subtract from Each · 1 objects cut",
         2,
         red},
        {"Divide",
         [](auto& s) { return s.divideSelection(); },
         {100, 7'500, 2'500, 5'000, 2'500, 7'500, 100},
         "Divide · 5 independently editable regions",
         5,
         red},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.action);
        TestSession session(overlappingSquares());
        const auto before = session.objects();
        session.select({id(2), id(3), id(4)});
        // A failed ASSERT leaves the whole test, so the cases after it don't run; the EXPECTs
        // below let the others go on.
        ASSERT_TRUE(c.run(session));
        EXPECT_EQ(areas(session), c.areas);
        // Index 0 is the unselected object 1, so the results begin at 1.
        EXPECT_EQ(session.objects()[1].appearance.fill, c.firstResult);
        EXPECT_EQ(session.booleanMessage(), c.message);
        EXPECT_EQ(session.status(), c.message);
        EXPECT_EQ(session.selectedIDs().size(), c.selected);
        EXPECT_EQ(session.undoManager().undoActionName(), c.action);
        session.undo();
        EXPECT_EQ(session.objects(), before);
        // One undo brings back the selection along with the objects.
        EXPECT_EQ(session.selectedIDs(), (IDSet{id(2), id(3), id(4)}));
    }
}

TEST(BooleanCommands, mayLeaveNothing) {
    // Rectangle 1 lies within rectangle 2, so taking 2 from 1 leaves no area; rectangle 3 is clear
    // of both.
    TestSession session(
        {rectangle(1, {10, 10, 5, 5}), rectangle(2, {0, 0, 50, 50}), rectangle(3, {60, 0, 5, 5})});
    session.select({id(1), id(2)});
    // An empty result still counts as an edit: the operands go, and undo can bring them back.
    EXPECT_TRUE(session.combineSelection(BooleanOperation::minusFront));
    EXPECT_EQ(session.objects().size(), 1u);
    EXPECT_EQ(session.status(), "Minus removed all selected area. Undo restores the operands.");
    session.undo();
    session.select({id(1), id(3)});
    EXPECT_FALSE(session.subtractFromEach());
    EXPECT_EQ(session.status(), "Subtract from Each · no overlapping area");
}

TEST(BooleanCommands, makeSingleObjectsOfARepeatThatLosesACopy) {
    TestSession session({rectangle(1, {0, 0, 50, 50}), rectangle(2, {90, 90, 50, 50})});
    session.select({id(1)});
    ASSERT_TRUE(session.setCircularRepeat({75, 75}, 4, 360, false));
    const auto repeated = session.objects();
    // Half a turn about (75, 75) takes the square from 0 to 50 over to 100 to 150, where rectangle
    // 2, from 90 to 140, overlaps it.
    const UUID opposite = session.selectedCircularRepeat()->copies[1];
    session.select({id(2), opposite});
    ASSERT_EQ(session.booleanUnavailableReason(BooleanOperation::unite), std::nullopt);
    ASSERT_TRUE(session.combineSelection(BooleanOperation::unite)) << session.status();
    // Three copies are left beside the merged shape, and they no longer form a repeat.
    EXPECT_EQ(session.objects().size(), 4u);
    EXPECT_FALSE(session.objects()[0].circularRepeat);
    session.undo();
    EXPECT_EQ(session.objects(), repeated);
}

TEST(BooleanCommands, sayWhatIsInTheWay) {
    const auto square = painted(rectangle(1, {0, 0, 50, 50}), red);
    const auto numbered = [](DrawingObject object, int number) {
        object.id = id(number);
        return object;
    };
    auto parent = square, child = numbered(rectangle(2, {5, 5, 40, 40}), 2);
    parent = painted(rectangle(1, {0, 0, 50, 50}, 5), red);
    // Matches the rectangles: 50 less 5 on either side is the child's 40.
    parent.padding = ObjectPadding::uniform(5);
    child.concentricOuterID = id(1);
    std::vector<DrawingObject> many;
    for (int i = 1; i <= 33; ++i) many.push_back(numbered(square, i));
    const std::string unsupported =
        "Use closed filled objects or stroke-only artwork. Live text, preserved pages and "
        "unpainted objects are unsupported.";
    const std::string tooFew = "Select at least two objects, or use Merge on a stroke-only object.";
    const std::optional<std::string> available;

    // An empty reason means the command is available. The two columns differ in one case, a lone
    // stroke-only object: Merge can work on the outline of its stroke, while Minus needs something
    // to cut and something to cut with.
    const struct {
        const char* name;
        std::vector<DrawingObject> objects;
        std::optional<std::string> merge, minus;
    } cases[] = {
        {"nothing", {}, "Select artwork to combine.", "Select artwork to combine."},
        {"one", {square}, tooFew, tooFew},
        {"one stroke", {painted(square, {}, red)}, available, tooFew},
        {"linked",
         {parent, child},
         "Unlink concentric rectangles before combining paths.",
         "Unlink concentric rectangles before combining paths."},
        {"text", {numbered(square, 2), blackText("a")}, unsupported, unsupported},
        {"unpainted", {square, painted(numbered(square, 2), {})}, unsupported, unsupported},
        {"filled line",
         {square, painted(object(2, line({0, 0}, {9, 9})), red)},
         unsupported,
         unsupported},
        {"stroked line", {square, object(2, line({0, 0}, {9, 9}))}, available, available},
        {"33", many, "Combine at most 32 objects at a time.",
         "Combine at most 32 objects at a time."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session(c.objects);
        session.selectAll();
        EXPECT_EQ(session.booleanUnavailableReason(BooleanOperation::unite), c.merge);
        EXPECT_EQ(session.booleanUnavailableReason(BooleanOperation::minusFront), c.minus);
        // The command has to agree with the reason given beforehand, and a refusal must leave no
        // undo step.
        EXPECT_EQ(session.combineSelection(BooleanOperation::minusFront), !c.minus);
        if (c.minus) {
            EXPECT_EQ(session.booleanMessage(), *c.minus);
            EXPECT_FALSE(session.canUndo());
        }
    }
}

TEST(BooleanCommands, nameTheLimitThatDashesPass) {
    auto left = painted(rectangle(1, {0, 0, 4000, 4000}), red, blue);
    left.appearance.strokeStyle.isDashed = true;
    // A side of 4,000 gives an outline of 16,000, and a dash and gap of 1 each repeat every 2, so
    // each square asks for some 8,000 dashes.
    left.appearance.strokeStyle.dash = left.appearance.strokeStyle.gap = 1;
    auto right = left;
    right.id = id(2);
    right.geometry = left.geometry.translated(5000, 0);
    TestSession session({left, right});
    session.selectAll();
    EXPECT_FALSE(session.combineSelection(BooleanOperation::unite));
    EXPECT_TRUE(session.booleanMessage().starts_with("The stroke would have too many dashes."));
}

TEST(BooleanCommands, mergeTheVerticesOfOneObject) {
    const auto node = [](int number, Point p) { return CurveNode{vertex(number, p)}; };
    // The last two nodes share the place (90, 90). That gives Merge something to clean on a single
    // filled object, which is otherwise refused as too few.
    const ClosedCurve curve{
        {node(11, {0, 0}), node(12, {90, 0}), node(13, {90, 90}), node(14, {90, 90})}};
    TestSession session({painted(object(1, curve), red)});
    const auto before = session.objects();
    session.selectAll();
    ASSERT_TRUE(session.combineSelection(BooleanOperation::unite));
    EXPECT_EQ(session.status(), "Merge · cleaned overlapping vertices");
    EXPECT_EQ(session.objects()[0].id, id(1));
    EXPECT_EQ(session.objects()[0].geometry.as<CompoundPath>()->welds.size(), 1u);
    // The first merge has left nothing to clean, so this one is refused and adds no undo step; the
    // single undo below reaches the original.
    EXPECT_FALSE(session.combineSelection(BooleanOperation::unite));
    session.undo();
    EXPECT_EQ(session.objects(), before);
}

TEST(ShapeCommands, changeNothingThatIsSeen) {
    auto linear = GradientPaint::initial(GradientPaint::Kind::linear, SourceColor::rgb(1, 0, 0)),
         radial = GradientPaint::initial(GradientPaint::Kind::radial, SourceColor::rgb(0, 0, 1));
    const auto turned = [](DrawingObject object, double degrees) {
        object.transform = ObjectTransform{}.rotated(degrees, {100, 100});
        return object;
    };
    auto thick = turned(painted(object(1, EllipseGeometry{{20, 60, 150, 70}}), {}, radial), 30);
    thick.appearance.strokeStyle.weight = 12;
    auto letters = turned(painted(blackText("Rag"), linear), 20);
    auto shrunk = painted(object(1, EllipseGeometry{{0, 0, 1200, 800}}), linear, radial);
    shrunk.appearance.strokeStyle.weight = 80;
    // Brings 1,200 by 800 down to 150 by 200, 20 from the left. The scales differ, so a result
    // that used one for both directions would show in the picture.
    shrunk.transform = {0.125, 0, 0, 0.25, 20, 0};
    // Lies beyond the picture and clear of the ellipse: Minus needs a second operand, but this one
    // takes nothing away.
    const auto outOfSight = painted(rectangle(2, {500, 500, 9, 9}), linear);
    const struct {
        const char* name;
        std::vector<DrawingObject> objects;
        bool (*run)(DocumentSession&);
    } cases[] = {
        {"stroke", {thick}, [](auto& s) { return s.convertStrokeToShape(); }},
        {"merge", {thick}, [](auto& s) { return s.combineSelection(BooleanOperation::unite); }},
        {"text", {letters}, [](auto& s) { return s.createOutlines(); }},
        {"minus",
         {shrunk, outOfSight},
         [](auto& s) { return s.combineSelection(BooleanOperation::minusFront); }},
        {"divide",
         {turned(painted(object(1, EllipseGeometry{{20, 60, 150, 70}}), radial), 30),
          turned(painted(rectangle(2, {60, 60, 90, 100}), linear), 10)},
         [](auto& s) { return s.divideSelection(); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session(c.objects);
        const Image before = pictureOf(session);
        session.selectAll();
        ASSERT_TRUE(c.run(session)) << session.status();
        // Converted artwork needn't match to the pixel, since edges may be smoothed a little
        // differently, so small differences pass.
        const PictureDifference difference(before, pictureOf(session));
        EXPECT_LT(difference.mean, 0.1);
        EXPECT_LT(difference.severe, 0.005);  // seams between regions
    }
}

TEST(ShapeCommands, sayWhatTheyNeed) {
    const auto stroked = painted(rectangle(2, {0, 0, 50, 50}), {}, red),
               plain = painted(rectangle(3, {0, 0, 50, 50}), red);
    auto strokedText = blackText("a");
    strokedText.appearance.stroke = red;
    // The last two fields hold the expected reasons, empty where the command is available. One
    // unstroked object is enough to refuse converting, whereas a rectangle selected along with a
    // live text doesn't stand in the way of outlines.
    const struct {
        const char* name;
        std::vector<DrawingObject> objects;
        std::optional<std::string> convert, outline;
    } cases[] = {
        {"nothing",
         {},
         "Select visible, unlocked artwork on the active artboard.",
         "Select visible, unlocked artwork on the active artboard."},
        {"stroked", {stroked}, {}, "Select live text to create outlines."},
        {"unstroked",
         {stroked, plain},
         "Select stroked geometry.",
         "Select live text to create outlines."},
        {"text", {strokedText, stroked}, "Create text outlines first.", {}},
        {"missing font",
         {blackText("a", "No Such Font")},
         "Select stroked geometry.",
         "Resolve missing fonts and glyphs without vector outlines first."},
        {"blank",
         {blackText(" ")},
         "Select stroked geometry.",
         "Selected text must contain valid visible glyph outlines."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TestSession session(c.objects);
        session.selectAll();
        EXPECT_EQ(session.convertStrokeToShapeUnavailableReason(), c.convert);
        EXPECT_EQ(session.createOutlinesUnavailableReason(), c.outline);
        EXPECT_EQ(session.createOutlines(), !c.outline);
        // Reached in the "text" case alone: the text has become a path, and the rectangle after it
        // in the list keeps its geometry.
        if (!c.outline) {
            EXPECT_TRUE(session.objects()[0].geometry.is<CompoundPath>());
            EXPECT_EQ(session.objects()[1].geometry, stroked.geometry);
        }
    }
}

TEST(ConvertStroke, namesTheLimitThatDashesPass) {
    auto border = painted(rectangle(1, {0, 0, 600, 800}), {}, red);
    border.appearance.strokeStyle.isDashed = true;
    // The outline is 2 * (600 + 800) = 2,800 long and a dash with its gap takes 8, so there would
    // be 350 dashes. Each becomes a contour of its own, which passes the limit of 256.
    border.appearance.strokeStyle.dash = border.appearance.strokeStyle.gap = 4;
    TestSession session({border});
    session.selectAll();
    EXPECT_FALSE(session.convertStrokeToShape());
    EXPECT_EQ(session.status(),
              "The result would have more than 256 contours or 10,000 anchors. Simplify the "
              "selection, or give it fewer dashes; original artwork is unchanged.");
}

}  // namespace zerafin::test
