/*
 * Compares what a preview shows with a plain drawing of the same boards under the same view. Each
 * test keeps one preview over several frames, because mistakes would come from surfaces left by
 * earlier frames, and gives every frame a new bitmap, so that nothing on it can hide a gap. Random
 * edits and views start from fixed seeds; the last tests check when kept pictures are moved and
 * when they are drawn anew.
 */
#include "core/render/CanvasArtworkPreview.h"

#include <gtest/gtest.h>

#include <random>

#include "core/model/TestObjects.h"
#include "core/render/TestBoards.h"
#include "platform/pages/PageDrawingLimit.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using Board = CanvasArtworkPreview::Board;

constexpr int width = 300, height = 200;
const Color paper{ColorSpace::sRGB(), {0.9, 1, 0.8}};

class Canvas {
  public:
    std::unique_ptr<BitmapContext> context;

    explicit Canvas(const AffineTransform& view, const ColorSpace& space = ColorSpace::sRGB())
        : context(BitmapContext::create(width, height, space)) {
        // Set before the view, so it is in pixels: 250 by 180 from 20, 10, whatever the zoom.
        // Boards are thus also cut off inside the bitmap.
        context->clip(Path::rectangle({20, 10, width - 50, height - 20}), FillRule::nonZero);
        context->concatenate(view);
    }
    void drawEverything(std::span<const Board> boards,
                        const ArtworkRenderer::Options& options = {}) {
        test::drawEverything(boards, *context, options);
    }
    // But for rounding. An edge that lies just between two lines of the scan converter may fall on
    // either, which shows in a pixel at its end.
    bool looksLike(const Canvas& other) const {
        const Image a = context->image(), b = other.context->image();
        // Counts single values, of which a pixel has several, so six of them are very few pixels.
        // Differences of up to 3 don't count.
        int different = 0;
        for (std::size_t i = 0; i < a.byteCount(); i++)
            different += std::abs(a.pixels()[i] - b.pixels()[i]) > 3;
        return different <= 6;
    }
};

// A shape that differs from one call to the next.
DrawingObject randomObject(std::mt19937& random, int number) {
    // The generator gives 32 bits, so this lies from 0 up to, but not including, 1.
    const auto unit = [&] { return random() / 4294967296.0; };
    const Rect box{600 * unit(), 500 * unit(), 5 + 60 * unit(), 5 + 60 * unit()};
    // Tens are tested first, so 30 is a text and not an ellipse. Of the rest, 3 and 9 are
    // ellipses, 1 and 7 rectangles.
    DrawingObject object = number % 10 == 0  ? test::blackText("A" + std::to_string(number))
                           : number % 3 == 0 ? test::object(number, EllipseGeometry{box})
                                             : test::rectangle(number, box, number % 2 * 4);
    // The surface matches objects by id, so one that is added later must not bear the id of
    // another, though numbers repeat.
    object.id = UUID::random();
    object.transform.tx = 20 * unit();
    const auto color = SourceColor::rgb(unit(), unit(), unit(), number % 4 ? 1 : 0.5);
    if (number % 5 == 0)
        object.appearance.fill = GradientPaint::initial(GradientPaint::Kind::linear, color);
    else
        object.appearance.fill = color;
    return object;
}

Board board(int count) {
    // The same seed each time, so the same count gives the same shapes; just their ids differ.
    std::mt19937 random(1);
    Board board{test::id(1), {0, 0, 700, 600}, paper, {}, {}};
    for (int i = 0; i < count; i++) board.objects.push_back(randomObject(random, i));
    return board;
}

// Makes one random edit. The list must not be empty, as the positions are remainders by its size.
// Both may be the same object, which makes the swap change nothing. The default takes two of the
// seven cases.
void change(DrawingObjects& objects, std::mt19937& random) {
    const std::size_t one = random() % objects.size(), other = random() % objects.size();
    switch (random() % 7) {
        case 0:
            objects.push_back(randomObject(random, random() % 100));
            break;
        case 1:
            // The object to go is told by its address, which holds because the list is replaced
            // after the filtering is done.
            objects =
                objects.filtered([&](const auto& object) { return &object != &objects[one]; });
            break;
        case 2:
            std::swap(objects.edit(one), objects.edit(other));
            break;
        case 3: {  // to the front
            // Copied before the list loses it. It keeps its id, so the surface meets a known
            // object that has passed others.
            const DrawingObject moved = objects[one];
            objects =
                objects.filtered([&](const auto& object) { return &object != &objects[one]; });
            objects.push_back(moved);
            break;
        }
        case 4:
            objects.edit(one).appearance.fill = SourceColor::rgb(1, 0, 0);
            break;
        default:
            objects.edit(one).transform.tx += 30;
            objects.edit(other).transform.ty -= 200;
    }
}

void change(std::vector<Board>& boards, std::mt19937& random) {
    Board &one = boards[random() % boards.size()], &other = boards[random() % boards.size()];
    switch (random() % 8) {
        case 0:
            // The ids go along, so this changes which board lies on top, while the next case
            // leaves ids in place and changes what they show.
            std::swap(one, other);
            break;
        case 1:
            std::swap(one.objects, other.objects);
            break;
        case 2:
            one.frame = one.frame.translated(30, -10);
            break;
        case 3:
            one.frame.width += 40;
            break;
        case 4:
            // From 0.9 this goes to 1, then to 0.5 and back to 1, so each time the paper differs
            // from what was drawn.
            one.paper.components[0] = one.paper.components[0] == 1 ? 0.5 : 1;
            break;
        default:
            change(one.objects, random);
    }
}

// Whatever is edited, and wherever the view goes, the canvas shows what drawing everything shows.
TEST(CanvasArtworkPreview, looksLikeTheArtwork) {
    const struct {
        const char* name;
        bool hasProfile;
        int count, blended;  // every which object blends with those below
        ArtworkRenderer::Options options = {};
        int boards = 1, ids = boards;
    } cases[] = {
        {"plain", false, 150, 1000},
        {"few objects", false, 20, 3},
        {"one blended object", false, 200, 101},
        {"many blended objects", false, 150, 4},
        {"inks", true, 70, 30},
        {"sharp edges", false, 100, 1000, {.actualPixels = true}},
        {"many boards", false, 20, 7, {}, 9},
        {"a file of four boards, opened twice", false, 20, 7, {}, 8, 4},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::mt19937 random(1);
        Board first = board(c.count);
        // The first one is at blended - 1: with 101 of 200 objects it is 100 alone, with 1000
        // there is none. Even positions take difference, odd ones multiply.
        for (int i = c.blended - 1; i < c.count; i += c.blended)
            first.objects.edit(i).appearance.storedBlendMode =
                i % 2 ? ArtworkBlendMode::multiply : ArtworkBlendMode::difference;
        if (c.hasProfile) first.cmykBlendingProfile = SourceColor::defaultCMYKProfile();
        std::vector<Board> boards{first};
        for (int i = 1; i < c.boards; i++) {
            boards.push_back(first);
            // Eight boards with four ids get 1, 2, 3, 4, 1, 2, 3, 4, so the second half has to be
            // kept apart by repetition.
            boards.back().id = test::id(i % c.ids + 1);
            boards.back().frame = {i % 3 * 150.0, i / 3 * 140.0, 160, 130};  // some overlap
        }

        CanvasArtworkPreview preview;
        Point corner{-40, -20};
        double zoom = 1;
        for (int frame = 0; frame < 60; frame++) {
            SCOPED_TRACE(frame);
            // Frame 1 edits, frame 6 scrolls, frame 2 does both, and frame 3 does neither, so that
            // a canvas at rest is tested too.
            if (frame % 3 != 0)
                c.boards == 1 ? change(boards[0].objects, random) : change(boards, random);
            // Whole pixels, so at the same zoom the surface can be moved instead of drawn anew.
            if (frame % 2 == 0) corner = corner - Point{double(random() % 61) - 20, 17};
            // Jumps at frames 10, 30 and 50, to heights of -30, -150 and -270.
            if (frame % 20 == 10) corner = {10, 30 - frame * 6.0};
            if (frame % 25 == 24) zoom *= 0.7;
            const AffineTransform view{zoom, 0, 0, -zoom, corner.x, corner.y + height};
            Canvas shown(view), expected(view);
            preview.draw(boards, *shown.context, c.options);
            expected.drawEverything(boards, c.options);
            ASSERT_TRUE(shown.looksLike(expected));
        }
    }
}

TEST(CanvasArtworkPreview, drawsWhatItCannotKeep) {
    const std::vector<Board> boards{board(100)};
    // The turned, the gray and the flat view get no surface. Display P3 is RGB, so that one is
    // kept, in its own color space and not in the one used before.
    const struct {
        const char* name;
        AffineTransform view;
        ColorSpace space;
    } cases[] = {
        {"a turned view", {0.8, 0.3, 0.3, -0.8, 0, 150}, ColorSpace::sRGB()},
        {"gray", {1, 0, 0, -1, 0, height}, ColorSpace::genericGray()},
        {"another screen", {1, 0, 0, -1, 0, height}, ColorSpace::displayP3()},
        {"a view without height", {1, 0, 0, 0, 0, 0}, ColorSpace::sRGB()},
    };
    CanvasArtworkPreview preview;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Canvas shown(c.view, c.space), expected(c.view, c.space);
        preview.draw(boards, *shown.context);
        expected.drawEverything(boards);
        EXPECT_TRUE(shown.looksLike(expected));
    }
}

// While scrolling, pictures are moved by whole pixels, and drawn anew where the view comes to rest.
TEST(CanvasArtworkPreview, isExactAgainWhenTheViewRests) {
    const std::vector<Board> boards{board(100)};
    const AffineTransform start{1, 0, 0, -1, 0, height}, end{1, 0, 0, -1, 0.4, height + 0.3};
    CanvasArtworkPreview preview;
    Canvas first(start), moving(end), resting(end), expected(end);
    preview.draw(boards, *first.context);
    preview.draw(boards, *moving.context, {}, true);
    // The offsets 0.4 and 0.3 round to 0, so the picture stays exactly where the first frame put
    // it.
    EXPECT_EQ(moving.context->floatPixels(), first.context->floatPixels());
    // At rest 0.4 is no whole step, so the surface is given up and drawn at its true place.
    preview.draw(boards, *resting.context);
    expected.drawEverything(boards);
    EXPECT_TRUE(resting.looksLike(expected));
}

// Touchpads scroll by fractions of a pixel.
TEST(CanvasArtworkPreview, drawsPagesOnceForAllOfAScroll) {
    const Data page(onePagePDF("1 0 0 rg 10 10 150 50 re f"));
    const std::vector<Board> boards{{test::id(1),
                                     {40, 40, 200, 100},
                                     paper,
                                     {test::object(1, PreservedPDF{{0, 0, 200, 100}, page})},
                                     {}}};
    CanvasArtworkPreview preview;
    preview.draw(boards, *Canvas({1, 0, 0, -1, 0, height}).context);
    int steps = 0;
    // Made after the first frame, whose drawing isn't to be counted. The function counts up from 0
    // and so returns false each time.
    const PageDrawingLimit count([&] { return ++steps < 0; });
    // After 39 steps the board has moved by 11.7 and 6.63 pixels. Its left edge goes from 40 to
    // 28.3, still inside the clip that starts at 20.
    for (int i = 1; i < 40; i++)
        preview.draw(boards, *Canvas({1, 0, 0, -1, -0.3 * i, height + 0.17 * i}).context, {}, true);
    EXPECT_EQ(steps, 0);
    // The surface has moved by whole pixels so far, so half a pixel can't be reached without
    // drawing the page again.
    preview.draw(boards, *Canvas({1, 0, 0, -1, 0.5, height}).context);
    EXPECT_GT(steps, 0);
}

}  // namespace
}  // namespace zerafin
