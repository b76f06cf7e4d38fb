/*
 * Checks how a circular repeat makes its copies, how it carries an edit of some members over to
 * the others, and which repeats the validation refuses. The tests build a ring with
 * `generateCopies`, mostly edit a copy of it, and then pass the edited list, the earlier one and a
 * selection to `generateCopies` again. The earlier list matters because the result depends on what
 * differs from it. The expected boxes follow from y pointing down, so growing angles go from the
 * top to the right, below and to the left.
 */
#include "core/model/CircularRepeat.h"

#include <gmock/gmock.h>

#include <functional>

#include "core/base/NativeDocumentError.h"
#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;

// Two sources at the top of a circle around (100, 100), and their copies at three more places.
DrawingObjects repeated(bool keepUpright = false) {
    // The copies start out in the place of their sources, and only the call at the end puts them
    // on the circle. Two sources at four positions need 2 * (4 - 1) = 6 copies: 3 and 4 stand at
    // 90 degrees, 5 and 6 at 180, 7 and 8 at 270.
    DrawingObjects objects;
    for (int i = 1; i <= 8; ++i) {
        objects.push_back(i % 2 ? rectangle(i, {90, 0, 20, 10})
                                : object(i, PolygonGeometry{{vertex(i * 10, {90, 20}),
                                                             vertex(i * 10 + 1, {110, 20}),
                                                             vertex(i * 10 + 2, {100, 30})}}));
    }
    objects.edit(0).circularRepeat =
        CircularRepeat{.center = {100, 100},
                       .count = 4,
                       .keepUpright = keepUpright,
                       .sources = {id(1), id(2)},
                       .copies = {id(3), id(4), id(5), id(6), id(7), id(8)}};
    return CircularRepeat::generateCopies(objects, {}, {});
}

// The members of the ring from `repeated()`, as a selection for edits of the whole.
const IDSet all{id(1), id(2), id(3), id(4), id(5), id(6), id(7), id(8)};

// Takes the list by value, so the caller's own list remains as the state before the edit.
DrawingObjects moved(DrawingObjects objects, const IDSet& ids, double dx, double dy) {
    for (std::size_t i = 0; i < objects.size(); ++i)
        if (ids.contains(objects[i].id)) objects.edit(i) = objects[i].translated(dx, dy);
    return objects;
}

// For comparing places alone, in list order. Objects with different transforms can still have
// equal boxes.
std::vector<Rect> boxes(const DrawingObjects& objects) {
    std::vector<Rect> boxes;
    for (const auto& object : objects) boxes.push_back(object.bounds());
    return boxes;
}

}  // namespace

TEST(CircularRepeat, placesCopiesAroundItsCentre) {
    const auto objects = repeated();
    // The source's box has its middle at (100, 5), 95 above the centre. A quarter turn takes that
    // to (195, 100) and swaps width and height.
    EXPECT_EQ(objects[2].bounds(), (Rect{190, 90, 10, 20}));  // to the right
    EXPECT_EQ(objects[5].bounds(), (Rect{90, 170, 20, 10}));  // below
    EXPECT_EQ(objects[6].bounds(), (Rect{0, 90, 10, 20}));
    // Object 4 is a copy of the triangle whose vertices are 20 to 22, yet it keeps its own vertex
    // identities.
    EXPECT_EQ(objects[3].geometry.vertices()[0].id, id(40));
    EXPECT_NO_THROW(validateCircularRepeats(objects));

    // Upright, the middle of the motif goes round: (100, 15) to (185, 100).
    EXPECT_EQ(repeated(true)[2].bounds(), (Rect{175, 85, 20, 10}));

    // An open arc has a position at both ends, so it has steps of 90 / 3 = 30 degrees. The full
    // circle is divided by 4 instead, and 3 steps of 90 make 270.
    EXPECT_EQ((CircularRepeat{.count = 4, .sweep = 90}.angle(3)), 90);
    EXPECT_EQ((CircularRepeat{.count = 4, .sweep = 360}.angle(3)), 270);
}

TEST(CircularRepeat, isLeftAloneUntilAMemberChanges) {
    const auto objects = repeated();
    // Shared storage asks for more than equality: without a change no new list may be made.
    EXPECT_TRUE(CircularRepeat::generateCopies(objects, objects, {}).sharesStorage(objects));
    // With no earlier list to compare with, generating again has to give an equal result.
    EXPECT_EQ(CircularRepeat::generateCopies(objects, {}, all), objects);
    const DrawingObjects plain{rectangle(1, {0, 0, 1, 1})};
    // The earlier list has a repeat and the current one has none, which is what decides.
    EXPECT_TRUE(CircularRepeat::generateCopies(plain, objects, {}).sharesStorage(plain));
}

TEST(CircularRepeat, followsEdits) {
    const auto before = repeated();
    // The blocks below share one untouched `before`, so none builds on the result of another.
    const auto generate = [&](const DrawingObjects& edited, const IDSet& selection) {
        return CircularRepeat::generateCopies(edited, before, selection);
    };
    {
        SCOPED_TRACE("a source moves outward, and so do its copies");
        const auto after = generate(moved(before, {id(1)}, 0, -5), {id(1)});
        // Five upward at the top is five to the right at 90 degrees, so x goes from 190 to 195.
        EXPECT_EQ(after[2].bounds(), (Rect{195, 90, 10, 20}));
        // Object 4 is a copy of the other source, which didn't move.
        EXPECT_EQ(after[3], before[3]);
    }
    {
        SCOPED_TRACE("a copy moves outward, and takes its source along");
        const auto after = generate(moved(before, {id(3)}, 5, 0), {id(3)});
        // Turned back by 90 degrees, five to the right becomes five upward, so y goes from 0 to
        // -5.
        EXPECT_EQ(after[0].bounds(), (Rect{90, -5, 20, 10}));
        EXPECT_EQ(after[2].bounds(), (Rect{195, 90, 10, 20}));
        EXPECT_TRUE(after[0].circularRepeat);
    }
    {
        SCOPED_TRACE("everything moves, and the centre with it");
        const auto after = generate(moved(before, all, 7, 9), all);
        EXPECT_EQ(after[0].circularRepeat->center, (Point{107, 109}));
        EXPECT_EQ(boxes(after), boxes(moved(before, all, 7, 9)));
    }
    {
        SCOPED_TRACE("one of many selected objects gets another shape, and the centre stays");
        auto edited = before;
        // The selection names the whole ring but a single object differs, so this must not pass
        // for a move of the ring.
        edited.edit(0).geometry = RectangleGeometry{{90, 0, 40, 10}};
        EXPECT_EQ(generate(edited, all)[0].circularRepeat->center, (Point{100, 100}));
    }
    {
        SCOPED_TRACE("a copy is deleted, and the others stay where they are");
        const auto after =
            generate(before.filtered([](const auto& object) { return object.id != id(4); }), {});
        EXPECT_FALSE(after[0].circularRepeat);
        EXPECT_EQ(after[2], before[2]);
    }
}

// Its last position becomes the first one, since they go round clockwise only.
TEST(CircularRepeat, staysInPlaceWhenFlipped) {
    // Mirrored, the positions run anticlockwise. On an arc of 90 degrees the former last position
    // is the only start from which the same places are reached clockwise.
    for (const bool keepUpright : {false, true})
        for (const double sweep : {90, 360}) {
            SCOPED_TRACE(sweep);
            auto objects = repeated(keepUpright);
            objects.edit(0).circularRepeat->sweep = sweep;
            // The changed sweep moves the copies, so they are made again before the flip.
            const auto before = CircularRepeat::generateCopies(objects, {}, {});
            auto edited = before;
            for (std::size_t i = 0; i < edited.size(); ++i) {
                // x becomes 300 - x, which takes the centre from 100 to 200 and leaves y alone.
                auto& transform = edited.edit(i).transform;
                transform =
                    ObjectTransform::from(transform.affine().concatenating({-1, 0, 0, 1, 300, 0}));
            }
            const auto after = CircularRepeat::generateCopies(edited, before, all);
            EXPECT_EQ(boxes(after), boxes(edited));
            // Object 7 is the first member of the former last position, so it is now the first
            // source and holds the repeat.
            EXPECT_EQ(after[6].circularRepeat->center, (Point{200, 100}));
            EXPECT_NO_THROW(validateCircularRepeats(after));
        }
}

// A thin line on the ring, whose 7 places aren't at whole angles.
TEST(CircularRepeat, takesOverWhatChangedAndNothingElse) {
    // Steps of 360 / 7 degrees have no exact floating-point value, so turning a change back to the
    // source is prone to rounding.
    DrawingObjects objects;
    for (int i = 1; i <= 7; ++i)
        objects.push_back(
            object(i, LineGeometry{vertex(10 * i, {100, 0}), vertex(10 * i + 1, {100, 60})}));
    objects.edit(0).circularRepeat =
        CircularRepeat{.center = {100, 100},
                       .count = 7,
                       .sources = {id(1)},
                       .copies = {id(2), id(3), id(4), id(5), id(6), id(7)}};
    const auto before = CircularRepeat::generateCopies(objects, {}, {});
    const auto lineOf = [](DrawingObject& object) { return object.geometry.as<LineGeometry>(); };
    // Hides the constant of the same name, as this ring has 7 members.
    const IDSet all = IDSet::of(before);

    // `edit` runs on each selected object and `expected` on the source alone. Thickness and length
    // can be set to the same value on every member because they are given in the object's own
    // coordinates, before its transform applies.
    const struct {
        const char* name;
        IDSet selection;
        std::function<void(DrawingObject&)> edit;
        std::function<void(DrawingObject&)> expected;  // of the source
    } cases[] = {
        {"recoloured copy",
         {id(3)},
         [](auto& o) { o.appearance.opacity = 0.5; },
         [](auto& o) { o.appearance.opacity = 0.5; }},
        {"thicker copy",
         {id(3)},
         [&](auto& o) { lineOf(o)->thickness = 9; },
         [&](auto& o) { lineOf(o)->thickness = 9; }},
        {"thicker lines", all, [&](auto& o) { lineOf(o)->thickness = 9; },
         [&](auto& o) { lineOf(o)->thickness = 9; }},
        {"longer lines", all, [&](auto& o) { lineOf(o)->end.position.y = 80; },
         [&](auto& o) { lineOf(o)->end.position.y = 80; }},
        {"copy moved",
         {id(3)},
         [](auto& o) {
             // Object 3 stands at position 2, so at 2 * 360 / 7 = 720 / 7 degrees. It is turned
             // back onto the source, moved 3 upward there and turned out again. For the source
             // that is a plain `ty` of -3.
             o.transform = o.transform.rotated(-720. / 7, {100, 100});
             o.transform.ty -= 3;
             o.transform = o.transform.rotated(720. / 7, {100, 100});
         },
         [](auto& o) { o.transform.ty = -3; }},
        {"ring doubled", all,
         [](auto& o) {
             // Doubles around the origin and not around the ring's centre, so the centre itself
             // goes from (100, 100) to (200, 200).
             o.transform =
                 ObjectTransform::from(o.transform.affine().concatenating({2, 0, 0, 2, 0, 0}));
         },
         [](auto& o) {
             o.transform = {2, 0, 0, 2, 0, 0};
             o.circularRepeat->center = {200, 200};
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto edited = before, expected = before;
        for (std::size_t i = 0; i < edited.size(); ++i)
            if (c.selection.contains(edited[i].id)) c.edit(edited.edit(i));
        c.expected(expected.edit(0));
        const auto after = CircularRepeat::generateCopies(edited, before, c.selection);
        // Compares the source as a whole, so a change to something that wasn't edited shows up
        // too.
        EXPECT_EQ(after[0], expected[0]);
        // The copies are judged by their places, against a ring made from the expected source.
        EXPECT_EQ(boxes(after), boxes(CircularRepeat::generateCopies(expected, before, {})));
    }
}

TEST(CircularRepeat, anUprightCopyStaysWhereItIsPut) {
    // The size and place of object 2 don't matter, as generating makes it a copy of the rectangle.
    const DrawingObjects sources{rectangle(1, {90, 0, 20, 10}), rectangle(2, {0, 0, 1, 1})};
    DrawingObjects objects = sources;
    objects.edit(0).circularRepeat = CircularRepeat{.center = {100, 100},
                                                    .count = 2,
                                                    .sweep = 90,
                                                    .keepUpright = true,
                                                    .sources = {id(1)},
                                                    .copies = {id(2)}};
    const auto before = CircularRepeat::generateCopies(objects, {}, {});
    const auto edited = moved(before, {id(2)}, 10, 30);
    const auto after = CircularRepeat::generateCopies(edited, before, {id(2)});
    EXPECT_EQ(after[1].bounds(), edited[1].bounds());
    // The copy stands at 90 degrees. Its shift of (10, 30), turned back, is (30, -10), so the
    // source goes from (90, 0) to (120, -10).
    EXPECT_EQ(after[0].bounds(), (Rect{120, -10, 20, 10}));
}

TEST(CircularRepeat, uprightCopiesStayBesideOneThatMoves) {
    DrawingObjects objects;
    // Odd numbers lie at y = 30 and even ones at y = 0, so the motif is two rectangles one above
    // the other.
    for (int i = 1; i <= 6; ++i) objects.push_back(rectangle(i, {90, i % 2 * 30.0, 20, 10}));
    objects.edit(0).circularRepeat = CircularRepeat{.center = {100, 100},
                                                    .count = 3,
                                                    .keepUpright = true,
                                                    .sources = {id(1), id(2)},
                                                    .copies = {id(3), id(4), id(5), id(6)}};
    const auto before = CircularRepeat::generateCopies(objects, {}, {});
    const auto edited = moved(before, {id(5)}, 10, 30);
    const auto after = CircularRepeat::generateCopies(edited, before, {id(5)});
    // Indices 4 and 5 are objects 5 and 6, the moved copy and its neighbour at 240 degrees.
    // Upright copies go round with the middle of the motif, which shifts when one source moves.
    // The neighbour must stay in place all the same.
    for (const int i : {4, 5}) {
        const Rect is = after[i].selectionBounds(), put = edited[i].selectionBounds();
        // The sine of 240 degrees has no exact value, hence the tolerance.
        EXPECT_NEAR(is.x, put.x, 1e-9);
        EXPECT_NEAR(is.y, put.y, 1e-9);
    }
}

TEST(CircularRepeat, validity) {
    // Hands each change a fresh, valid list, so a case fails for its own reason alone.
    const auto changed = [](auto change) {
        auto objects = repeated();
        change(objects);
        return objects;
    };
    // "A copy too few" leaves one where 6 are needed. The swap puts the repeat on object 2 while
    // its first source is still object 1. Writing 4 over the first copy makes 4 occur twice, and
    // index 4 is object 5, a copy, so the ban on groups covers copies too.
    const struct {
        const char* name;
        DrawingObjects objects;
        bool valid;
    } cases[] = {
        {"as it is", repeated(), true},
        {"one place", changed([](auto& o) { o.edit(0).circularRepeat->count = 1; }), false},
        {"no sweep", changed([](auto& o) { o.edit(0).circularRepeat->sweep = 0; }), false},
        {"a copy too few", changed([](auto& o) { o.edit(0).circularRepeat->copies = {id(3)}; }),
         false},
        {"on another object",
         changed([](auto& o) { std::swap(o.edit(0).circularRepeat, o.edit(1).circularRepeat); }),
         false},
        {"a member twice",
         changed([](auto& o) { o.edit(0).circularRepeat->copies.edit()[0] = id(4); }), false},
        {"a stranger",
         changed([](auto& o) { o.edit(0).circularRepeat->copies.edit()[0] = id(99); }), false},
        {"a grouped member", changed([](auto& o) { o.edit(4).groupPath = {id(50)}; }), false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        if (c.valid)
            EXPECT_NO_THROW(validateCircularRepeats(c.objects));
        else
            EXPECT_THROW(validateCircularRepeats(c.objects), NativeDocumentError);
    }
    const DrawingObjects triangle{repeated()[1]};
    // The triangle has 3 points: 33,333 positions make 99,999, which passes, and 33,334 make
    // 100,002, which is too many.
    EXPECT_TRUE(CircularRepeat::vertexCount(triangle, 33'333));
    EXPECT_FALSE(CircularRepeat::vertexCount(triangle, 33'334));
}

}  // namespace zerafin
