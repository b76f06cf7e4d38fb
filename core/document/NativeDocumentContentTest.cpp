/*
 * Checks that validating an edited drawing against the content it came from gives the same verdict
 * as validating it whole. One test changes a sample drawing at random and compares the two
 * verdicts round after round; the others go to the exact limits for vertices, text and color
 * profiles. The content passed as the earlier state has to be valid itself, so the tests assert
 * that first or start again from the sample after a refusal.
 */
#include "core/document/NativeDocumentContent.h"

#include <gtest/gtest.h>

#include <functional>
#include <numeric>
#include <random>

#include "core/base/NativeDocumentError.h"
#include "core/color/TestColors.h"
#include "core/model/ConcentricCorners.h"
#include "core/model/ObjectGroups.h"
#include "core/model/TestObjects.h"

namespace zerafin {

namespace {

using namespace test;

// Gives the reason of a refusal, or nothing if the content is accepted. Without an earlier content
// the whole is validated. An exception of another type isn't caught and fails the test.
std::optional<NativeDocumentError::Reason> refusal(const NativeDocumentContent& content,
                                                   const NativeDocumentContent* before = nullptr) {
    try {
        content.validate(before);
        return std::nullopt;
    } catch (const NativeDocumentError& error) {
        return error.reason();
    }
}

// The letter takes one byte and one UTF-16 unit, so the length is the same whichever of them is
// counted.
NativeText text(std::size_t length) {
    return {{0, 0, 10, 10}, {{std::string(length, 'a'), {.family = "Helvetica"}}}};
}

// The points zigzag between y = 0 and y = 1, so neighbors differ. The ids are random because
// several of these polygons go into one document.
PolygonGeometry polygon(int vertexCount) {
    PolygonGeometry polygon;
    for (int i = 0; i < vertexCount; ++i)
        polygon.vertices.push_back({UUID::random(), {i * 1.0, i % 2 * 1.0}});
    return polygon;
}

// Shapes, lines and text, a linked pair, a repeat and two nested groups, on two artboards.
NativeDocumentContent drawing() {
    // Each kind of id has its own range: objects 1 to 10, vertices from 60 to 92, and artboards,
    // layers, guides, the swatch and groups from 900 on. An object's position is its id minus one,
    // so edit(0) changes object 1.
    NativeDocumentContent content{.palette = {.name = "Palette"}};
    for (int i = 0; i < 2; ++i)
        content.artboards.push_back({.id = id(900 + i),
                                     .name = "Board",
                                     .bounds = {0, 0, 100, 100},
                                     .layers = {{id(910 + i), "Layer"}},
                                     .layout = {.guides = {{id(920 + i)}}}});
    content.palette.swatches = {{id(930), "Red", SourceColor::rgb(1, 0, 0)}};

    DrawingObjects& objects = content.objects;
    objects = {rectangle(1, {0, 0, 100, 80}, 20), rectangle(2, {10, 10, 80, 60}, 10)};
    objects.edit(0).padding = ObjectPadding::uniform(10);
    // The pair fits exactly: a padding of 10 turns 100 × 80 at (0, 0) into 80 × 60 at (10, 10),
    // and the outer radius of 20 less 10 gives the inner radius of 10.
    objects.edit(1).concentricOuterID = id(1);
    for (int i = 3; i <= 5; ++i) objects.push_back(rectangle(i, {0, 0, 5, 5}));
    // One source shown three times makes two copies, objects 4 and 5, so both have to be in the
    // list already.
    objects.edit(2).circularRepeat =
        CircularRepeat{.count = 3, .sources = {id(3)}, .copies = {id(4), id(5)}};
    for (int i = 6; i <= 9; ++i)
        objects.push_back(
            object(i, PolygonGeometry{{vertex(i * 10, {0, 0}), vertex(i * 10 + 1, {9, 0}),
                                       vertex(i * 10 + 2, {0, 9})}}));
    // Paths run from the inner group to the outer one: object 8 is only in 941, while 6 and 7 are
    // in 940 within it.
    objects.edit(5).groupPath = {id(940), id(941)};
    objects.edit(6).groupPath = {id(940), id(941)};
    objects.edit(7).groupPath = {id(941)};
    objects.push_back(object(10, text(5)));
    // The color equals that of swatch 930, to which the paint is linked. Emptying the palette in
    // edit() leaves this link without its target.
    objects.edit(9).appearance.fill = SolidPaint{SourceColor::rgb(1, 0, 0), id(930)};
    for (std::size_t i = 0; i < objects.size(); ++i) {
        objects.edit(i).artboardID = id(900);
        objects.edit(i).layerID = id(910);
    }
    // Comes last, so that the copies are made from a source that already has its artboard and
    // layer.
    objects = CircularRepeat::generateCopies(objects, {}, {});
    return content;
}

// Any id of the drawing above, of whatever kind, or a new one.
UUID anyID(std::mt19937& random) {
    // The sample uses neither 950 nor 951. The other ids can collide with something of another
    // kind, such as an object given the id of a layer.
    static const int ids[] = {1,  2,  3,   4,   5,   6,   7,   8,   9,   10,  60,  61,  70,
                              80, 90, 900, 901, 910, 911, 920, 921, 930, 940, 941, 950, 951};
    return id(ids[random() % std::size(ids)]);
}

bool isUnlocked(const DrawingObject& object) {
    return !object.isLocked;
}

// What a commit makes of an edit before it validates the whole.
struct Consequences {
    // Each step replaces the list with its result, so after a failure this holds what the last
    // finished step left.
    DrawingObjects objects;
    // Stays empty if all three steps succeed.
    std::string refusal;

    Consequences(const DrawingObjects& before, const DrawingObjects& after, const IDSet& selection)
        : objects(after) {
        try {
            objects = validateLinkedGroups(before, objects, isUnlocked);
            objects = CircularRepeat::generateCopies(objects, before, selection);
            objects = normalizedGroupPaths(objects, before);
        } catch (const std::runtime_error& error) {
            refusal = error.what();
        }
    }
    // New vertices have random ids.
    bool operator==(const Consequences& other) const {
        // Compares bounds instead of whole geometries, because those contain the vertex ids. Order
        // counts too, since the lists are compared position by position.
        const auto isAlike = [](const DrawingObject& a, const DrawingObject& b) {
            return a.id == b.id && a.bounds() == b.bounds() && a.groupPath == b.groupPath &&
                   a.circularRepeat == b.circularRepeat;
        };
        return refusal == other.refusal && std::ranges::equal(objects, other.objects, isAlike);
    }
};

// Many of the results aren't valid.
void edit(NativeDocumentContent& content, std::mt19937& random) {
    auto& objects = content.objects;
    // A removal may have left no objects, and the modulo by the size would then divide by zero.
    if (objects.empty()) return;
    const auto anyPosition = [&] { return random() % objects.size(); };
    // Both may be the same position, in which case copying from one to the other changes nothing.
    const std::size_t i = anyPosition(), other = anyPosition();
    const UUID id = anyID(random);
    const auto shuffle = [&] {
        std::vector<std::size_t> order(objects.size());
        std::iota(order.begin(), order.end(), 0);
        std::ranges::shuffle(order, random);
        objects = objects.picking(order);
    };
    const std::function<void()> edits[] = {
        [&] { objects.edit(i) = objects[i].translated(3, 4); },
        [&] { objects.edit(i).geometry = objects[other].geometry; },
        [&] {
            objects.edit(i).geometry = line({0, 0}, {5, 5});
        },
        [&] { objects.edit(i).appearance.fill = objects[other].appearance.fill; },
        [&] { objects.edit(i).appearance.opacity = random() % 3; },
        [&] { objects.edit(i).id = id; },
        [&] { objects.edit(i).layerID = id; },
        [&] { objects.edit(i).groupPath = {id}; },
        [&] {
            // The two ids may be equal or belong to something that is no group, which gives paths
            // that make no sense.
            objects.edit(i).groupPath = {id, anyID(random)};
        },
        [&] { objects.edit(i).groupPath = objects[other].groupPath; },
        [&] { objects.edit(i).concentricOuterID.reset(); },
        [&] { objects.edit(i).isLocked = true; },
        [&] { objects.push_back(objects[i]); },
        [&] { objects.append(objects.picking({{i}})); },
        [&] {
            objects.append(remapConcentricLinks(objects.picking({{i, other}}), {}));
        },
        [&] { objects = objects.filtered([&](auto& object) { return object.id != id; }); },
        shuffle,
        [&] { content.artboards.edit()[random() % 2].layers.edit()[0].id = id; },
        [&] { content.artboards.edit()[1].layout.guides = {{id}}; },
        [&] { content.palette.swatches = {}; },
    };
    // Runs just one edit per call, so the positions drawn above still fit the list when it uses
    // them.
    edits[random() % std::size(edits)]();
}

}  // namespace

TEST(NativeDocumentContent, judgesAnEditLikeTheWhole) {
    ASSERT_EQ(refusal(drawing()), std::nullopt);
    // The fixed seed repeats the same edits in each run of a build, and the round printed on
    // failure tells where to look.
    std::mt19937 random(1);
    int accepted = 0, refused = 0;
    auto before = drawing();
    for (int round = 0; round < 5'000; ++round) {
        auto after = before;
        std::string failure;
        // Makes one to three edits: a remainder of 2 runs the loop for 2, 1 and 0.
        for (int edits = random() % 3; edits >= 0; --edits) edit(after, random);
        // Objects with the same id share one entry, so a smaller map means duplicates. Such a list
        // goes to validation as it is.
        if (positionsByID(after.objects).size() == after.objects.size()) {
            const IDSet selection{anyID(random), anyID(random)};
            const Consequences result(before.objects, after.objects, selection);
            // Records that no list shares are all looked at.
            const std::vector<DrawingObject> unshared(before.objects.begin(), before.objects.end());
            ASSERT_TRUE(result == Consequences(unshared, after.objects, selection)) << round;
            // Taken over even when a step failed, so that validation is also compared on
            // half-finished results.
            after.objects = result.objects;
            failure = result.refusal;
        }
        const auto expected = refusal(after);
        ASSERT_EQ(refusal(after, &before), expected) << round;
        ++(expected ? refused : accepted);
        // The next round needs a valid start, so a refusal or failure brings back the sample. So
        // does each tenth round, which keeps more than ten rounds from building on each other.
        before = expected || !failure.empty() || round % 10 == 0 ? drawing() : after;
    }
    // Without enough of both outcomes, the comparison above would prove little.
    EXPECT_GT(accepted, 500);
    EXPECT_GT(refused, 500);
}

TEST(NativeDocumentContent, countsWhatAnEditAdds) {
    auto before = drawing();  // has 12 vertices and a text of 5 units
    for (int i = 0; i < 9; ++i) {
        before.objects.push_back(before.objects[7]);
        before.objects.edit(10 + i).id = UUID::random();
        before.objects.edit(10 + i).geometry = polygon(10'000);
    }
    ASSERT_EQ(refusal(before), std::nullopt);
    // Nine polygons of 10,000 vertices and the 12 of the sample make 90,012. The object replaced
    // below has 3, so 9,991 new ones give exactly 100,000 and 9,992 one too many. Likewise 5 +
    // 999,995 characters make 1,000,000.
    const struct {
        const char* name;
        DrawingGeometry added;
        bool fits;
    } cases[] = {
        {"most vertices", polygon(10'000 - 9), true},
        {"a vertex more", polygon(10'000 - 8), false},
        {"longest text", text(999'995), true},
        {"a character more", text(999'996), false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto after = before;
        after.objects.edit(8).geometry = c.added;
        EXPECT_EQ(refusal(after, &before) == std::nullopt, c.fits);
        EXPECT_EQ(refusal(after), refusal(after, &before));
    }
}

TEST(NativeDocumentContent, countsTheProfilesOfAllColors) {
    auto before = drawing();
    before.objects.edit(0).appearance.fill = colorOfProfile(0);
    for (int i = 2; i < 1024; ++i) {
        DrawingObject added = before.objects[8];
        added.id = UUID::random();
        // A rectangle has no vertices, so the copies neither repeat vertex ids nor use up the
        // vertex limit.
        added.geometry = RectangleGeometry{{0, 0, 9, 9}};
        added.appearance.stroke = colorOfProfile(i);
        before.objects.push_back(added);
    }
    // Completes the set: profile 0 in a fill, 2 to 1023 in strokes and 1 here make 1,024, the most
    // that is accepted.
    before.artboards.edit()[0].previewColor.source = colorOfProfile(1);
    ASSERT_EQ(refusal(before), std::nullopt);

    // Object 1 is the only user of profile 0, so replacing it with 2000 keeps the count at 1,024.
    // Adding 2000 elsewhere makes 1,025, whether an object or an artboard brings it.
    const struct {
        const char* name;
        std::function<void(NativeDocumentContent&)> edit;
        bool fits;
    } cases[] = {
        {"a known profile",
         [](auto& content) { content.objects.edit(1).appearance.fill = colorOfProfile(500); },
         true},
        {"another in place of one",
         [](auto& content) { content.objects.edit(0).appearance.fill = colorOfProfile(2000); },
         true},
        {"one more",
         [](auto& content) { content.objects.edit(1).appearance.fill = colorOfProfile(2000); },
         false},
        {"one more of an artboard",
         [](auto& content) {
             content.artboards.edit()[1].previewColor.source = colorOfProfile(2000);
         },
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto after = before;
        c.edit(after);
        const auto expected =
            c.fits ? std::nullopt : std::optional(NativeDocumentError::tooComplex);
        EXPECT_EQ(refusal(after, &before), expected);
        EXPECT_EQ(refusal(after), expected);
    }
}

}  // namespace zerafin
