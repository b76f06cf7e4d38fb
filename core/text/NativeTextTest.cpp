/*
 * Exercises texts from the limits of a single run to a layout cache shared by threads. The helpers
 * build a text in its natural size at the origin, which tests then stretch or change. Real fonts
 * are used, so many expected values come from the font itself or from a second way to the same
 * result, such as the box of all glyph paths against the ink bounds. Tables of cases print the
 * name of the case that failed.
 */
#include "core/text/NativeText.h"

#include <gmock/gmock.h>
#include <malloc.h>

#include <limits>
#include <thread>

#include "core/text/GlyphSnapGeometry.h"
#include "core/text/SVGTextCluster.h"
#include "core/text/TextChanges.h"
#include "core/text/TextLayout.h"
#include "platform/fonts/Font.h"

namespace zerafin {

namespace {

using testing::ElementsAre;

constexpr double nan = std::numeric_limits<double>::quiet_NaN();
const FontIntent helvetica{"Helvetica", "Helvetica", 0, 100};

TextRun run(std::string text, FontIntent font = helvetica,
            std::optional<TextSpacing> spacing = {}) {
    return {std::move(text), std::move(font), spacing};
}

// The bounds have the size of the layout and start at the origin, so layout space and document
// space are the same until a test changes the bounds.
NativeText text(std::vector<TextRun> runs) {
    return NativeText::placed({0, 0}, std::move(runs), true);
}
NativeText text(std::string characters) {
    return text({run(std::move(characters))});
}

Rect boxOf(const std::vector<Path>& paths) {
    Rect box = Rect::null();
    for (const auto& path : paths) box = box.united(path.boundingBox());
    return box;
}

// Equal but for the noise of placing an outline in two steps or one.
testing::AssertionResult isNear(const Rect& a, const Rect& b) {
    // The greatest distance between like edges, so a box of the right size in the wrong place
    // fails as well.
    const double difference =
        std::max({std::abs(a.minX() - b.minX()), std::abs(a.minY() - b.minY()),
                  std::abs(a.maxX() - b.maxX()), std::abs(a.maxY() - b.maxY())});
    return difference < 1e-6 ? testing::AssertionSuccess()
                             : testing::AssertionFailure() << "off by " << difference;
}

}  // namespace

// Each case changes a valid run, and limits are tried from both sides where that tells most: a
// name of 1024 letters passes and one of 1025 fails, a tracking of -1000 passes and -1001 fails.
TEST(TextRun, limitsHoldExactly) {
    const struct {
        const char* name;
        std::function<void(TextRun&)> change;
        bool isValid;
    } cases[] = {
        {"as it is", [](TextRun&) {}, true},
        {"no family", [](TextRun& r) { r.font.family = ""; }, false},
        {"longest names", [](TextRun& r) { r.font.family = r.font.face = std::string(1024, 'x'); },
         true},
        {"long face", [](TextRun& r) { r.font.face = std::string(1025, 'x'); }, false},
        {"heaviest", [](TextRun& r) { r.font.weight = 1; }, true},
        {"too heavy", [](TextRun& r) { r.font.weight = 1.5; }, false},
        {"largest", [](TextRun& r) { r.font.size = 4096; }, true},
        {"too small", [](TextRun& r) { r.font.size = 0.5; }, false},
        {"no number", [](TextRun& r) { r.font.size = nan; }, false},
        {"no x-height", [](TextRun& r) { r.font.targetXHeight = 0; }, false},
        {"tightest", [](TextRun& r) { r.spacing = {.tracking = -1000}; }, true},
        {"too tight", [](TextRun& r) { r.spacing = {.tracking = -1001}; }, false},
        {"no leading", [](TextRun& r) { r.spacing = {.leading = 0.5}; }, false},
        {"optical of unknown kind",
         [](TextRun& r) { r.spacing = {.kerning = TextKerning::optical}; }, false},
        {"optical",
         [](TextRun& r) { r.spacing = {.kerning = TextKerning::optical, .opticalPolicy = 1}; },
         true},
    };
    for (const auto& c : cases) {
        TextRun changed = run("a");
        c.change(changed);
        EXPECT_EQ(changed.isValid(), c.isValid) << c.name;
    }
    // The runs are empty, so their number alone decides: 4096 pass, 4097 and none fail. Bounds
    // lower than 1 fail too.
    const std::vector<TextRun> most(4096, run(""));
    EXPECT_TRUE((NativeText{{0, 0, 1, 1}, most}.isValid()));
    EXPECT_FALSE((NativeText{{0, 0, 1, 1}, std::vector<TextRun>(4097, run(""))}.isValid()));
    EXPECT_FALSE((NativeText{{0, 0, 1, 0.5}, most}.isValid()));
    EXPECT_FALSE((NativeText{{0, 0, 1, 1}, {}}.isValid()));
}

// Comparing the whole string catches a renamed key, which reading back what was just written would
// not. The leading isn't set and so doesn't appear.
TEST(NativeText, storesItsFieldsByName) {
    const NativeText stored{{1, 2, 3, 4},
                            {run("é", helvetica, TextSpacing{20, {}, TextKerning::optical, 1})}};
    const std::string json =
        R"({"bounds":[[1,2],[3,4]],"runs":[{"text":"é","font":{"family":"Helvetica","face":"Helvetica",)"
        R"("weight":0,"size":100},"spacing":{"tracking":20,"kerning":"Optical","opticalPolicy":1}}]})";
    EXPECT_EQ(json::write(stored), json);
    EXPECT_EQ(json::read<NativeText>(json), stored);
}

TEST(TextLayout, rowsStandWhereTheirFontsAndLeadingPutThem) {
    const Font font = Font::closest("Helvetica", "Helvetica", 0, 100).font;
    // From one baseline to the next in rows of one font: the descent and line gap of the upper
    // row, then the ascent of the lower.
    const double ascent = font.ascent(), step = ascent + font.descent() + font.lineGap();
    const FontIntent small{"Helvetica", "Helvetica", 0, 50};
    const TextSpacing led{.leading = 30}, ledMore{.leading = 70};

    // A return with a line feed is one break, and a break at the end opens another row, so five
    // breaks give six baselines. A leading replaces the distance from the row above, and the
    // greatest in the row wins: 70 over 30. Without one, the highest font of a row sets its
    // ascent. An empty last row takes the font of the break before it.
    const struct {
        const char* name;
        std::vector<TextRun> runs;
        std::vector<double> baselines;
    } cases[] = {
        {"one row", {run("a")}, {ascent}},
        {"no text", {run("")}, {ascent}},
        {"all breaks",
         {run("a\nb\r\nc\rd\u2028e\u2029")},
         {ascent, ascent + step, ascent + 2 * step, ascent + 3 * step, ascent + 4 * step,
          ascent + 5 * step}},
        {"the greatest leading of a row",
         {run("a\nb", small), run("c", small, led), run("d", small, ledMore)},
         {ascent / 2, ascent / 2 + 70}},
        {"the highest font",
         {run("a", small), run("b\n"), run("c", small)},
         {ascent, ascent + font.descent() + font.lineGap() + ascent / 2}},
        {"a last row as high as its break",
         {run("a"), run("\n", small)},
         {ascent, ascent + font.descent() + font.lineGap() + ascent / 2}},
    };
    for (const auto& c : cases)
        EXPECT_THAT(text(c.runs).layoutBaselines(),
                    testing::Pointwise(testing::DoubleNear(1e-9), c.baselines))
            << c.name;

    // Sizes are rounded up to whole units. Two rows have two ascents and descents but one line gap
    // between them. Taking off 1e-6 keeps noise from adding a unit, as 230.0000000001 would
    // otherwise become 231. Empty texts and invalid runs still measure 1, the least that valid
    // bounds allow.
    const Size size = text({run("a\nb")}).layoutSize();
    EXPECT_EQ(size.width, std::ceil(font.advance(*font.glyph("a"))));
    EXPECT_EQ(size.height, std::ceil(2 * ascent + 2 * font.descent() + font.lineGap() - 1e-6));
    EXPECT_EQ(text("").layoutSize().width, 1);
    EXPECT_EQ(text({run("a", {})}).layoutSize(), (Size{1, 1})) << "invalid runs";
}

TEST(TextLayout, runsOfOneStyleAreOne) {
    const FontIntent nimbus{"Nimbus Sans", "NimbusSans-Regular", 0, 100};  // kerns
    const TextSpacing none;
    const double kerned = text({run("AV", nimbus)}).layoutSize().width;
    EXPECT_LT(kerned, text({run("A", nimbus)}).layoutSize().width * 2);
    // Kerning works across the two runs only if they are shaped as one. Neither an empty run of
    // another font between them nor a spacing with nothing set may part them.
    EXPECT_EQ(text({run("A", nimbus), run("V", nimbus)}).layoutSize().width, kerned);
    EXPECT_EQ(
        text({run("A", nimbus, none), run("", helvetica), run("V", nimbus)}).layoutSize().width,
        kerned);
    // Joined letters stay joined, too.
    const auto word = text("\u0644\u0645");
    EXPECT_TRUE(isNear(text({run("\u0644"), run("\u0645")}).inkBounds(), word.inkBounds()));
}

// Looks at the leftmost run of the second row, "a" and a Hebrew letter. After a line separator the
// paragraph goes on from right to left, as its first letter set it, so the Hebrew letter stands
// leftmost. After a paragraph break the "a" sets a new direction and stands there itself.
TEST(TextLayout, onlyParagraphsStartADirection) {
    const auto startsRightToLeft = [](std::string_view lineBreak) {
        const TextLayout layout({run("\u05D0" + std::string(lineBreak) + "a \u05D0")});
        return layout.rows[1].runs[0].isRightToLeft;
    };
    EXPECT_TRUE(startsRightToLeft("\u2028"));
    EXPECT_FALSE(startsRightToLeft("\u2029"));
    EXPECT_FALSE(startsRightToLeft("\n"));
}

TEST(NativeText, missingFontsAreNamedOnceAndReplaced) {
    const FontIntent gone{"Nowhere", "Nowhere-Bold", 0, 100}, faceless{"Elsewhere", "", 0, 100};
    // The missing fonts are listed in order of appearance, by face or, without one, by family. The
    // one used twice is listed once.
    const auto missing = text({run("a", faceless), run("b", gone), run("c"), run("d", gone)});
    EXPECT_THAT(missing.missingFonts(), ElementsAre("Elsewhere", "Nowhere-Bold"));
    // A substitute still gives outlines, yet there is nothing to snap to.
    EXPECT_FALSE(missing.normalizedOutlinePath().isEmpty());
    EXPECT_TRUE(missing.glyphSnapGeometry({}).metrics.empty());
    EXPECT_FALSE(missing.baselineGuide({}));
    EXPECT_THAT(text("日本 ع").missingFonts(), ElementsAre()) << "other fonts may help out";
}

// Layout coordinates are scaled by the stretching and then moved, so ink starting at x = 3 would
// start at 10 + 3 * 2 = 16. The box of the glyph paths, the ink bounds and the box of the whole
// path must agree on this.
TEST(NativeText, outlinesFillTheBoundsHoweverStretched) {
    auto stretched = text("Bo\nx");
    const Rect natural = stretched.inkBounds();
    EXPECT_TRUE(isNear(boxOf(stretched.glyphPaths(false)), natural));
    stretched.bounds = {10, 20, stretched.bounds.width * 2, stretched.bounds.height * 3};
    const Rect expected{10 + natural.x * 2, 20 + natural.y * 3, natural.width * 2,
                        natural.height * 3};
    EXPECT_TRUE(isNear(stretched.inkBounds(), expected));
    EXPECT_TRUE(isNear(boxOf(stretched.glyphPaths(false)), expected));
    EXPECT_TRUE(isNear(stretched.path().boundingBox(), expected));
    // B, o and x; the line break gives no path.
    EXPECT_EQ(stretched.glyphPaths(true).size(), 3u);
    // The letter's hole stays one.
    const Rect o = stretched.glyphPaths(false)[1].boundingBox();
    // The middle of the o lies in its hole, and a point 2 units in from its left edge lies in the
    // stroke.
    EXPECT_FALSE(stretched.path().contains({o.midX(), o.midY()}, FillRule::evenOdd));
    EXPECT_TRUE(stretched.path().contains({o.minX() + 2, o.midY()}, FillRule::evenOdd));
}

// The tracking pushes the letters into each other, and their union is a single component. Without
// it the same three letters stay three.
TEST(NativeText, overlappingLettersBecomeOneArea) {
    const auto tight = text({run("nnn", helvetica, TextSpacing{.tracking = -500})});
    EXPECT_EQ(tight.normalizedOutlinePath().components().size(), 1u);
    EXPECT_EQ(text("nnn").normalizedOutlinePath().components().size(), 3u);
}

// The space has no ink but doesn't count as a glyph without an outline; the picture does. Passing
// true to glyphPaths adds the picture, and only then do the paths cover the ink bounds.
TEST(NativeText, picturesAreNoOutlines) {
    const auto smile = text("a😀 ");
    EXPECT_TRUE(smile.hasGlyphsWithoutOutlines());
    EXPECT_FALSE(text("a b").hasGlyphsWithoutOutlines());
    EXPECT_EQ(smile.glyphPaths(false).size(), 1u);
    EXPECT_TRUE(isNear(boxOf(smile.glyphPaths(true)), smile.inkBounds()));
}

// Each cluster must start where the widths before it end, and together they must fill the layout.
// In the description "<" marks right to left and "*" a cluster without an outline. An accent stays
// with its letter and the family is one cluster, while "fi" remains two. The Hebrew letters come
// in the order seen from the left, last letter first.
TEST(NativeText, clustersTileTheRow) {
    std::string described;
    double x = 0;
    const auto mixed = text("fi e\u0301👨‍👩‍👧 שלx");
    for (const auto& cluster : mixed.svgTextClusters()) {
        described += "[" + cluster.text + (cluster.rightToLeft ? "<" : "") +
                     (cluster.lacksOutline ? "*" : "") + "]";
        EXPECT_NEAR(cluster.x, x, 1e-9);
        EXPECT_EQ(cluster.y, mixed.layoutBaselines()[0]);
        x += cluster.width;
    }
    EXPECT_EQ(described, "[f][i][ ][e\u0301][👨‍👩‍👧*][ ][ל<][ש<][x]");
    EXPECT_EQ(std::ceil(x - 1e-6), mixed.layoutSize().width);
}

TEST(NativeText, lettersThatShapeEachOtherStayTogether) {
    // Clusters are listed from left to right. The first text begins with Arabic and so runs from
    // right to left, which puts its final "a" first and its opening letters, joined up to the
    // alef, last.
    const struct {
        const char *characters, *clusters;
    } cases[] = {
        // From right to left. An alef joins no letter after it, and a control keeps two apart.
        {"بَباب\u200Cبa", "[a][ب][\u200C][ب][بَبا]"},
        {"नमस्ते", "[न][म][स्ते]"},  // a half letter before a whole one
        {"AVA", "[A][V][A]"},    // kerning is no reason
    };
    for (const auto& c : cases) {
        std::string described;
        double x = 0;
        for (const auto& cluster : text(c.characters).svgTextClusters()) {
            described += "[" + cluster.text + "]";
            EXPECT_NEAR(cluster.x, x, 1e-9);
            x += cluster.width;
        }
        EXPECT_EQ(described, c.clusters);
    }
}

// Ranges count UTF-16 units across runs: the picture takes two, so the first run is 0 to 3 and the
// second 4 and 5.
TEST(NativeText, spacingChangesOnlyWhatTheyReach) {
    const TextSpacingChange wide{TextSpacingChange::Tracking{50}},
        none{TextSpacingChange::Tracking{0}};
    const auto original = text({run("a😀b"), run("cd")});
    using Range = NativeText::Range;
    // The range {3, 2} covers "b" and "c", which splits both runs. {0, 2} would cut the picture in
    // half. {5, 2} ends at 7 in a text of 6, and with SIZE_MAX the sum of start and length would
    // wrap around to 4, within the text. A tracking of 0 equals no spacing, so it splits nothing.
    const struct {
        const char* name;
        TextSpacingChange change;
        std::optional<Range> range;
        std::string runs;
    } cases[] = {
        {"everything", wide, {}, "a😀b|50 cd|50 "},
        {"part", wide, Range{3, 2}, "a😀|- b|50 c|50 d|- "},
        {"nothing new", none, Range{1, 2}, "a😀b|- cd|- "},
        {"empty range", wide, Range{2, 0}, "a😀b|- cd|- "},
        {"half a character", wide, Range{0, 2}, "refused"},
        {"beyond the end", wide, Range{5, 2}, "refused"},
        {"overflow", wide, Range{5, SIZE_MAX}, "refused"},
        {"invalid", TextSpacingChange{TextSpacingChange::Leading{0.5}}, {}, "refused"},
    };
    for (const auto& c : cases) {
        const auto changed = original.applyingSpacing(c.change, c.range);
        std::string runs = changed ? "" : "refused";
        for (const auto& run : changed ? changed->runs : SharedList<TextRun>())
            runs += run.text + "|" +
                    (run.spacing ? std::to_string(static_cast<int>(run.spacing->tracking)) : "-") +
                    " ";
        EXPECT_EQ(runs, c.runs) << c.name;
        // When the runs come out the same, the bounds must as well.
        if (changed && changed->runs == original.runs) {
            EXPECT_EQ(*changed, original) << c.name;
        }
    }
    // Choosing optical kerning must also fill in the policy, without which the run would be
    // invalid. Going back to automatic kerning keeps that policy.
    const TextSpacing optical =
        TextSpacingChange{TextSpacingChange::Kerning{TextKerning::optical}}.applying({});
    EXPECT_TRUE(optical.isValid());
    EXPECT_EQ(TextSpacingChange{TextSpacingChange::Kerning{TextKerning::auto_}}
                  .applying(optical)
                  .opticalPolicy,
              1);
}

// The stretching is the ratio of the bounds to the natural size, here 2 and 1/2. New runs get
// their own natural size times these factors, and the origin stays.
TEST(NativeText, newRunsKeepTheStretching) {
    auto stretched = text("n");
    stretched.bounds = {5, 6, stretched.bounds.width * 2, stretched.bounds.height / 2};
    const auto longer = stretched.replacingRuns({run("nn")});
    const Size natural = text("nn").layoutSize();
    EXPECT_EQ(longer.bounds.origin(), (Point{5, 6}));
    EXPECT_NEAR(longer.bounds.width, natural.width * 2, 1e-9);
    EXPECT_NEAR(longer.bounds.height, natural.height / 2, 1e-9);
}

// Fonts of one size differ in x-height, so each run gets the size that makes its own 20. Another
// typeface is fitted to the same target again, whereas setting a size drops the target.
TEST(TextFontChange, keepsATargetXHeightThroughTypefaces) {
    const SharedList<TextRun> runs{run("a"), run("b", {"Courier", "Courier", 0, 10})};
    const auto fitted = TextFontChange{TextFontChange::XHeight{20}}.applying(runs);
    ASSERT_TRUE(fitted);
    const auto xHeight = [](const FontIntent& font) {
        return Font::closest(font.family, font.face, font.weight, font.size).font.xHeight();
    };
    for (const auto& run : *fitted) EXPECT_NEAR(xHeight(run.font), 20, 1e-9);
    const auto reset =
        TextFontChange{TextFontChange::Typeface{"Times", "Times-Roman", 0}}.applying(*fitted);
    EXPECT_NEAR(xHeight((*reset)[0].font), 20, 1e-9);
    EXPECT_FALSE(
        (*TextFontChange{TextFontChange::Size{12}}.applying(*reset))[0].font.targetXHeight);
    // Changes that can't be carried out return nothing: a height out of range, a list without
    // runs, and a font that can't be fitted.
    EXPECT_FALSE(TextFontChange{TextFontChange::XHeight{5000}}.applying(runs));
    EXPECT_FALSE(TextFontChange{TextFontChange::Size{12}}.applying({}));
    EXPECT_FALSE(TextFontChange{TextFontChange::XHeight{20}}.applying(
        {run("a", {"Noto Color Emoji", "", 0, 10})}));
}

TEST(NativeText, snapsToTheLinesOfItsRuns) {
    // The break ends the first row and gets no lines of its own; the Hebrew letter is run 0 of row
    // 1.
    const auto rows = text({run("Hx"), run("\nש")});
    const auto geometry = rows.glyphSnapGeometry(AffineTransform::translation(1000, 0));
    std::vector<std::string> keys;
    for (const auto& segment : geometry.metrics) keys.push_back(segment.key);
    EXPECT_THAT(keys, ElementsAre("0:0:Baseline", "0:0:Cap height", "0:0:X-height", "1:0:Baseline",
                                  "1:0:Cap height", "1:0:X-height"));
    const auto& capHeight = geometry.metrics[1];
    const Rect h = rows.glyphPaths(false)[0].boundingBox();
    // The tolerance is wide because the cap height is a number stated by the font, while the top
    // of the H is measured from its outline.
    EXPECT_NEAR(capHeight.a.y, h.minY(), 2);
    EXPECT_NEAR(capHeight.a.x, 1000 + h.minX(), 1e-6);
    // The first transform scales and flips but doesn't turn, so the boxes of the runs suffice. The
    // second turns, and the bounds must come from the contour itself. Both must match the
    // contour's box.
    for (const auto& transform :
         {AffineTransform{2, 0, 0, -1, 5, 0}, AffineTransform::rotation(0.5)})
        EXPECT_TRUE(isNear(rows.glyphSnapGeometry(transform).contourBounds,
                           rows.glyphContour(transform).boundingBox()));
    EXPECT_EQ(rows.baselineGuide(AffineTransform::translation(1000, 0))->a, geometry.metrics[0].a);
    EXPECT_FALSE(text("  ").baselineGuide({}));
    const auto tight = text({run("nnn", helvetica, TextSpacing{.tracking = -500})});
    EXPECT_EQ(tight.glyphContour({}).components().size(), 1u);
    // No character is assigned here, so the glyph drawn in its place counts as missing and adds no
    // contour.
    EXPECT_TRUE(text("\U0010FFFD").glyphContour({}).isEmpty());
}

TEST(OpticalKerning, evensOutTheWhiteWithoutCollisions) {
    const TextSpacing optical{.kerning = TextKerning::optical, .opticalPolicy = 1};
    // The position of the second glyph, which is the first one's advance together with any kerning
    // between them.
    const auto width = [&](const char* letters, std::optional<TextSpacing> spacing) {
        return TextLayout({run(letters, helvetica, spacing)}).rows[0].runs[0].glyphs[1].position.x;
    };
    const TextLayout plain({run("nn", helvetica, optical)});
    // Two n's are the measure for all other pairs, so they must not move.
    EXPECT_NEAR(plain.opticalKerning.adjustments[0].thousandths, 0, 1e-6);
    EXPECT_LT(width("AV", optical), width("AV", {}) + 3);
    EXPECT_LT(width("LT", optical), 50);
    // Each of these characters is in one piece, so as many components as glyphs means that no two
    // touch.
    const auto tight = text({run("LTAVToVA//rn.,'f", helvetica, optical)});
    EXPECT_EQ(tight.normalizedOutlinePath().components().size(), tight.glyphPaths(false).size());
    // What joins in the font, as cursive letters do, stays joined.
    EXPECT_EQ(text({run("──", helvetica, optical)}).normalizedOutlinePath().components().size(),
              1u);
    EXPECT_TRUE(TextLayout({run("n ש", helvetica, optical)})
                    .opticalKerning.reasonCounts.contains("right to left"));
}

// The layouts of all texts that a canvas has shown are kept.
TEST(TextLayout, sharesTheOutlinesOfLetters) {
    // Bytes handed out by the heap plus those in blocks mapped directly, which are counted apart.
    const auto bytesInUse = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
    // Loads the font and its letters first, so that the measurement covers what further texts add.
    // The limit is 8192 bytes for each of them.
    TextLayout::cached({run("Number of a text")})->runInks();
    const std::size_t before = bytesInUse();
    for (int i = 0; i < 2000; ++i)
        TextLayout::cached({run("Text number " + std::to_string(i))})->runInks();
    EXPECT_LT(bytesInUse(), before + 2000 * 8192);
}

// Every exporter thread asks the same cache.
TEST(TextLayout, isSafeOnManyThreads) {
    std::vector<std::thread> threads;
    // Threads only count failures, and the test compares the sum once they have been joined.
    std::atomic<int> failures = 0;
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&, t] {
            for (int i = 0; i < 400; ++i) {
                // Since 7 and 300 share no divisor, 400 rounds take each thread through all 300
                // texts and 100 of them again. The threads thus ask for the same texts at
                // different times, some new to the cache and some known. Even the shortest has
                // nine glyphs to show: six letters, a digit, the Cyrillic letter and the picture.
                const auto shared = text("Thread " + std::to_string((i * 7 + t) % 300) + " Ж😀");
                if (shared.glyphPaths(true).size() < 8 || shared.inkBounds().isNull() ||
                    shared.path().isEmpty())
                    ++failures;
            }
        });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(failures, 0);
}

}  // namespace zerafin
