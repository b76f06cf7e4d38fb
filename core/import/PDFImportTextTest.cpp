/*
 * Scans small one-page PDFs and checks what their text becomes: where it stands, whether it looks
 * like the source glyphs, and what is reported. scanText builds the page around a content stream
 * and a font, and placedTexts reduces the result to short strings that tables of cases can
 * compare. EmbeddedFont wraps an installed font as a composite PDF font, so that the importer can
 * compare a program with the installed font of the same or another name. The expected numbers
 * depend on the metrics of the fonts installed where the tests run.
 */
#include <gmock/gmock.h>

#include <cstdio>

#include "core/import/TestScan.h"
#include "platform/base/Text.h"
#include "platform/fonts/Shaping.h"

// Text becomes text where the installed font shows the same, and outlines elsewhere.
namespace zerafin {
namespace {

using test::PageScan;
using test::scanPage;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::Pair;

using Strings = std::vector<std::string>;

// Has neither widths nor a font program, so the importer must supply the metrics of this standard
// font itself.
constexpr const char* helvetica = "<</Subtype/Type1/BaseFont/Helvetica>>";

// The font becomes object 5, under the names F and G, and the further objects follow from 6.
// Dictionaries in these tests refer to them by those numbers.
PageScan scanText(std::string_view content, std::string_view font = helvetica,
                  std::vector<std::string> further = {}) {
    // Inserted in front, as the position in this list decides the object number.
    further.insert(further.begin(), std::string(font));
    return scanPage(onePagePDF(content, "/Font<</F 5 0 R/G 5 0 R>>", further));
}

// "Hello 10 50" for text whose baseline begins there, in the page's own coordinates.
Strings placedTexts(const PageScan& scan) {
    Strings result;
    for (const auto& object : scan.objects) {
        const auto* text = object.geometry.as<NativeText>();
        if (!text) {
            // Outlines have no baseline to read, so a fixed word stands for each such object.
            result.push_back("outlines");
            continue;
        }
        // The first baseline at x = 0 is where the pen starts in the text's own coordinates; the
        // transform takes it to the page.
        const Point start = object.transform.applying({0, text->layoutBaselines().front()});
        char place[64];
        // Objects measure y downwards on a page 100 high, PDF upwards, hence the subtraction. Four
        // significant digits hide rounding noise but still tell 17.22 from 17.2.
        std::snprintf(place, sizeof place, " %.4g %.4g", start.x, 100 - start.y);
        result.push_back(text->string() + place);
    }
    return result;
}

// Most cases show a second string, because its start reveals how far the first one advanced.
TEST(PDFImportText, standsWhereTheOperatorsPutIt) {
    // At size 10, H advances 7.22, so i follows at 17.22. Character spacing 2 makes that 19.22,
    // and scaling to 50 percent halves the advance to 3.61. A space of 2.78 with word spacing 3
    // leads to 15.78, and -1000 in TJ adds a full 10. For the double quote operator, two letters
    // of 5.56 and a space of 2.78 plus 3 * 2 + 3 make 22.9, so i stands at 32.9, one leading of 9
    // lower. TD 0 -14 also sets the leading to 14, which T* and the single quote then use.
    const struct {
        const char* content;
        Strings texts;
    } cases[] = {
        {"10 50 Td(Hello)Tj", {"Hello 10 50"}},
        {"10 50 Td(H)Tj(i)Tj", {"H 10 50", "i 17.22 50"}},
        {"10 50 Td 2 Tc(H)Tj(i)Tj", {"H 10 50", "i 19.22 50"}},
        {"10 50 Td 50 Tz(H)Tj(i)Tj", {"H 10 50", "i 13.61 50"}},
        {"10 50 Td 3 Tw( )Tj(i)Tj", {"  10 50", "i 15.78 50"}},
        {"10 50 Td[(H)-1000]TJ(i)Tj", {"H 10 50", "i 27.22 50"}},
        {"10 50 Td 4 Ts(i)Tj", {"i 10 54"}},
        {"1 0 0 1 10 50 Tm(H)Tj 0 -12 Td(i)Tj", {"H 10 50", "i 10 38"}},
        {"10 50 TD 0 -14 TD(a)Tj T*(b)Tj(c)'", {"a 10 36", "b 10 22", "c 10 8"}},
        {"10 50 Td 9 TL 3 2(a a)\"(i)Tj", {"outlines", "i 32.9 41"}},
        {"10 50 Td()Tj[]TJ(i)Tj", {"i 10 50"}},
        {"0 2 -2 0 50 10 Tm(i)Tj", {"i 50 10"}},
        {"10 50 Td(H)Tj q 20 0 0 20 0 0 cm Q(i)Tj", {"H 10 50", "i 17.22 50"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        EXPECT_EQ(placedTexts(scanText("BT/F 10 Tf " + std::string(c.content) + " ET")), c.texts);
    }
}

// Whether two shapes cover the same points of the page.
bool coverTheSame(const Path& a, const Path& b) {
    // Samples the whole page of 200 by 100 on a grid. Starting at 0.05 with steps of 0.7 keeps the
    // samples off whole coordinates, where edges often lie and the answer would be arbitrary.
    for (double x = 0.05; x < 200; x += 0.7)
        for (double y = 0.05; y < 100; y += 0.7)
            if (a.contains({x, y}, FillRule::nonZero) != b.contains({x, y}, FillRule::evenOdd))
                return false;
    return true;
}

// Imports each content twice, as text and as outlines, and compares the shapes. This catches a
// native transform, spacing or rise that differs from what the PDF glyphs show.
TEST(PDFImportText, looksLikeItsOutlines) {
    // The matrices turn, mirror and slant the text. The last case has font size 1 and leaves the
    // real size of 30, and a flip, to the matrix.
    for (const std::string content : {
             "/F 40 Tf 10 50 Td(Rg)Tj",
             "/F 20 Tf 2 1 -1 2 50 20 Tm(Rg)Tj",
             "/F 20 Tf -2 0 .5 3 150 20 Tm 80 Tz 3 Tc 5 Ts(Rg)Tj",
             "/F 1 Tf 30 0 0 -30 20 50 Tm(Rg)Tj",
         }) {
        SCOPED_TRACE(content);
        // ActualText makes importText choose outlines for content that would otherwise stay text,
        // so both scans differ in nothing else.
        const PageScan text = scanText("BT " + content + " ET"),
                       outlines = scanText("/Span<</ActualText(x)>>BDC BT " + content + " ET EMC");
        // Asserted, not just expected, because the lines below read the first object of each scan.
        ASSERT_EQ(text.objects.size(), 1);
        ASSERT_EQ(outlines.objects.size(), 1);
        EXPECT_TRUE(text.objects[0].geometry.is<NativeText>());
        ASSERT_TRUE(outlines.objects[0].geometry.is<CompoundPath>());
        // Two empty paths would also cover the same points, so the comparison needs a shape that
        // is really there.
        EXPECT_FALSE(outlines.objects[0].path().isEmpty());
        EXPECT_TRUE(coverTheSame(text.objects[0].path(), outlines.objects[0].path()));
    }
}

// Checks the reports of a plain import first, then those of each way to lose editable text.
TEST(PDFImportText, reportsWhatItDid) {
    const PageScan text = scanText("1 0 0 rg BT/F 10 Tf 9 9 Td(Hello)Tj ET");
    // appendText does leave a note about paragraph structure, but a note is not an issue.
    EXPECT_THAT(text.issues, IsEmpty());
    for (const char* feature : {"text", "fonts", "font-selection"})
        EXPECT_THAT(text.coverage, Contains(Pair(feature, true)));
    ASSERT_EQ(text.outcomes.size(), 1);
    EXPECT_EQ(text.outcomes[0].feature, "editable text");
    EXPECT_EQ(text.outcomes[0].status, CoverageStatus::supported);
    EXPECT_EQ(text.outcomes[0].editability, "Editable native text with character/caret mapping");
    // The fill set before BT must reach the text object.
    EXPECT_EQ(text.objects.at(0).appearance.fill, Paint(SourceColor::rgb(1, 0, 0)));

    // Outlines report themselves and then each paint: mode 2 fills and strokes, so it lists solid
    // color twice. Text at x = -1 crosses the page edge and is clipped. In AVAVA native kerning
    // moves the second glyph away from its PDF position. The last two cases throw before anything
    // is painted, so they have a single outcome.
    const struct {
        const char *content, *reason;
        Strings features;
    } cases[] = {
        {"BT/F 10 Tf 9 9 Td 1 Tr(H)Tj ET",
         "Stroked PDF text is converted to source glyph outlines; editable text stroke metrics are "
         "not reconstructed.",
         {"text outlines", "solid color"}},
        {"BT/F 10 Tf 9 9 Td 2 Tr(H)Tj ET",
         "Stroked PDF text is converted to source glyph outlines; editable text stroke metrics are "
         "not reconstructed.",
         {"text outlines", "solid color", "solid color"}},
        {"BT/F 10 Tf -1 9 Td(H)Tj ET",
         "Partially clipped text is converted to clipped source glyph outlines.",
         {"text outlines", "solid color"}},
        {"BT/F 10 Tf 9 9 Td(AVAVA)Tj ET",
         "Validated source glyphs were converted to outlines: Native glyph position differs by "
         "more than 0.05 text points at glyph 2.",
         {"text outlines", "solid color"}},
        {"BT/F 10 Tf 9 9 Td 3 Tr(H)Tj ET",
         "Text import: Text depends on unsupported compositing/clipping or invisible rendering; "
         "use preserved PDF appearance.",
         {"unsupported text"}},
        {"/Pattern cs BT/F 10 Tf 9 9 Td(H)Tj ET",
         "Text import: Text fill depends on color space /Pattern (including unsupported "
         "pattern/spot/calibrated colors).",
         {"unsupported text"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        const PageScan scan = scanText(c.content);
        // Issues begin with the position of the operator, so just the ending is compared.
        // ElementsAre also demands that there is no second issue.
        EXPECT_THAT(scan.issues, ElementsAre(EndsWith(": " + std::string(c.reason))));
        EXPECT_EQ(scan.outcomeFeatures(), c.features);
        EXPECT_THAT(scan.coverage, Contains(Pair("text", false)));
    }
}

// Each content is broken in one way, and a rectangle painted afterwards shows how far the damage
// reaches.
TEST(PDFImportText, survivesBadOperators) {
    // Reported for a show that follows a failed one without a new position in between.
    constexpr const char* lost = "Text position depends on an earlier undecodable show operation.";
    std::string numbers = "[";
    // More items than a text-positioning array may have.
    for (int i = 0; i < 4097; ++i) numbers += "1 ";
    const struct {
        std::string content;
        Strings failures;         // after "Text import: "
        // With 0 the state became unusable, so even the rectangle is dropped. With 1 a show failed
        // but the rectangle survived. The last case has 2: the A after the new Td, and the
        // rectangle.
        std::size_t objects = 0;  // with the rectangle that follows, if paint is still possible
    } cases[] = {
        {"BT BT", {"Nested PDF text objects are unsupported."}},
        {"ET", {"Unbalanced PDF text object end."}},
        {"BT 2.5 Tr", {"Invalid PDF text rendering mode."}},
        {"BT 10000001 Tc", {"Invalid/excessive PDF text-state operand."}},
        {"BT/F 9 Tf 9 9 Td 7 Tr(A)Tj ET",
         {"Text depends on unsupported compositing/clipping or invisible rendering; use preserved "
          "PDF appearance."}},
        {"/F 9 Tf(A)Tj", {"PDF text paint occurs outside BT/ET."}, 1},
        {"BT(A)Tj", {"No text font was selected."}, 1},
        {"BT/No 9 Tf(A)Tj", {"Unresolved PDF text font resource."}, 1},
        {"BT/F 9 Tf 1 Tj", {"Missing PDF text glyph string."}, 1},
        {"BT/F 9 Tf[/A]TJ", {"Unsupported PDF text-positioning array item."}, 1},
        {"BT/F 9 Tf " + numbers + "]TJ", {"Invalid/excessive PDF text-positioning array."}, 1},
        {"BT/F 9 Tf(" + std::string(100'001, 'i') + ")Tj",
         {"Encoded PDF text exceeds supported limits."},
         1},
        {"BT/F 9 Tf(" + std::string(4097, 'i') + ")Tj", {"PDF text glyph budget exceeded."}, 1},
        {"BT/F .5 Tf(A)Tj", {"Degenerate or excessive PDF text size/transform."}, 1},
        {"BT/F 9 Tf 9 9 Td(\x81)Tj(A)Tj 0 9 Td(A)Tj",
         {"The encoded character has no validated source glyph.", lost},
         2},
    };
    for (const auto& c : cases) {
        // Shortened because two of the contents are thousands of characters long.
        SCOPED_TRACE(c.content.substr(0, 60));
        // Follows directly, often with the text object still open, so it depends on the state that
        // the failure left behind.
        const PageScan scan = scanText(c.content + " 0 0 9 9 re f");
        EXPECT_EQ(scan.objects.size(), c.objects);
        // The rectangle and imported text have outcomes of their own, which are left out. The
        // comparison then fixes the number and order of failures.
        Strings failures;
        for (const auto& outcome : scan.outcomes)
            if (outcome.feature == "unsupported text") failures.push_back(outcome.detail);
        EXPECT_EQ(failures, c.failures);
        // reportTextFailure writes the same text to the outcome and, with a prefix, to the issue.
        for (const auto& failure : c.failures)
            EXPECT_THAT(scan.issues, Contains(EndsWith("Text import: " + failure)));
    }
}

// A composite font with the whole program of an installed one, and a text in its codes.
struct EmbeddedFont {
    // The shown text is a whole TJ operation whose codes are glyph numbers. The further objects
    // must stay in the order descendant font, font program, ToUnicode map, to become objects 6, 7
    // and 8.
    std::string dictionary, shown;
    std::vector<std::string> further;

    // Leaves the font program as it is when unitsPerEm is 0. The text must not repeat a character:
    // its width entry would then occur twice, and the importer refuses overlapping widths.
    EmbeddedFont(const char* installedName, const std::string& baseFont, std::string_view text,
                 int unitsPerEm = 0) {
        // At size 1000 the advances are already in thousandths of the font size, the unit of PDF
        // widths.
        const Font font = *Font::installed(installedName, 1000);
        std::string widths, map;
        // Writes a two-byte code as four hex digits in angle brackets. With the final zero that
        // takes 7 of the 8 bytes for numbers up to 65535.
        const auto hex = [](int number) {
            char digits[8];
            std::snprintf(digits, sizeof digits, "<%04X>", number);
            return std::string(digits);
        };
        shown = "[";
        int count = 0;
        // Goes by UTF-16 units and shapes each alone, so there is no kerning or ligature, and a
        // character must fit in one unit.
        for (const char16_t character : utf16(text)) {
            const GlyphID glyph =
                shapeLine({&character, 1}, TextAttributes{font}).runs[0].glyphs[0].glyph;
            // Identity-H passes codes through as they are, so a glyph number can serve directly as
            // the code.
            shown += hex(glyph);
            // The form is first code, then a list of widths, here with one width per glyph.
            widths += std::to_string(glyph) + "[" + std::to_string(font.advance(glyph)) + "]";
            // Pairs the glyph's code with its character. Without this map the importer could not
            // tell what the text says.
            map += hex(glyph) + hex(character);
            ++count;
        }
        shown += "]TJ";
        // A copy, so the change below does not touch the installed font's data.
        std::string program(font.file()->data.view());
        if (unitsPerEm) {
            // The first occurrence of the tag is taken as its entry in the table directory. The
            // table's offset comes after 4 bytes of tag and 4 of checksum.
            const auto entry = program.find("head") + 8;
            std::size_t head = 0;
            // Font files store numbers with the highest byte first. The cast keeps bytes above 127
            // from turning negative.
            for (int i = 0; i < 4; ++i)
                head = head << 8 | static_cast<unsigned char>(program[entry + i]);
            // Bytes 18 and 19 of this table hold the units per em: 2040 is written as 7 and 248,
            // since 7 * 256 + 248 = 2040.
            program[head + 18] = static_cast<char>(unitsPerEm >> 8);
            program[head + 19] = static_cast<char>(unitsPerEm);
        }
        dictionary =
            "<</Subtype/Type0/Encoding/Identity-H/DescendantFonts[6 0 R]/ToUnicode 8 0 "
            "R/BaseFont/" +
            baseFont + ">>";
        further = {"<</Subtype/CIDFontType2/FontDescriptor<</FontFile2 7 0 R>>/W[" + widths + "]>>",
                   pdfStream(program),
                   pdfStream("1 begincodespacerange <0000><FFFF> endcodespacerange " +
                             std::to_string(count) + " beginbfchar " + map + "endbfchar")};
    }

    PageScan scan() const {
        // Begins at 10 50, the position that the expected strings below carry.
        return scanText("BT/F 20 Tf 10 50 Td" + shown + " ET", dictionary, further);
    }
};

TEST(PDFImportText, comparesEmbeddedFontsWithInstalledOnes) {
    // The six letters and plus sign mark a subset and do not count as part of the name, so the
    // installed font is found and matches.
    const PageScan same = EmbeddedFont("LiberationSans", "ABCDEF+LiberationSans", "Größe").scan();
    EXPECT_EQ(placedTexts(same), Strings{"Größe 10 50"});
    EXPECT_THAT(same.issues, IsEmpty());

    // The same program under a name that is not installed: the embedded glyphs are still good for
    // outlines, but no text can be kept.
    const PageScan missing = EmbeddedFont("LiberationSans", "ABCDEF+Unheard-Of", "Größe").scan();
    EXPECT_EQ(placedTexts(missing), Strings{"outlines"});
    EXPECT_THAT(missing.issues,
                ElementsAre(EndsWith("The requested font is not installed; validated embedded "
                                     "glyphs were converted to outlines.")));
    EXPECT_THAT(missing.coverage, Contains(Pair("fonts", false)));

    // A bold program under the regular name. The name is found, so just the comparison of the
    // shapes can tell them apart.
    const PageScan other = EmbeddedFont("LiberationSans-Bold", "ABCDEF+LiberationSans", "M").scan();
    EXPECT_EQ(placedTexts(other), Strings{"outlines"});
    EXPECT_THAT(
        other.issues,
        ElementsAre(EndsWith(
            "Installed/source outlines differ beyond the validated tolerance at glyph 1.")));

    // Drawn a little larger than the installed one, as another version of a font may be.
    const PageScan similar = EmbeddedFont("LiberationMono", "LiberationMono", "█", 2040).scan();
    // With 2040 units per em in place of 2048 the block is about 0.4 percent larger. That is
    // within the tolerance, so it stays text but is reported as an approximation.
    EXPECT_EQ(placedTexts(similar), Strings{"█ 10 50"});
    EXPECT_THAT(similar.issues, ElementsAre(testing::HasSubstr("font-version appearance")));
    EXPECT_EQ(similar.outcomes.at(0).status, CoverageStatus::partial);
}

// Each font selects characters in its own way, and the text that comes out must be what a reader
// sees, not the raw bytes.
TEST(PDFImportFont, readsEncodings) {
    // Without an encoding, the standard one turns the straight quote and the backtick into curly
    // quotes; WinAnsi keeps the straight one. Differences count upwards from each number: 65 is
    // eacute and 66 is B, then 1 is Euro, while C comes from the base encoding. Doubled
    // backslashes leave octal escapes for the PDF parser to read.
    const struct {
        const char* font;
        const char* shown;
        const char* text;
    } cases[] = {
        {"/BaseFont/Courier", "(it's`)", "it’s‘"},
        {"/BaseFont/ABCDEF+Helvetica/Encoding/WinAnsiEncoding", "(\\200\\255\\334')", "€-Ü'"},
        {"/BaseFont/Helvetica/Encoding/MacRomanEncoding", "(\\212\\333)", "ä€"},
        {"/BaseFont/Helvetica/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[65/eacute/B "
         "1/Euro]>>",
         "(AB\\001C)", "éB€C"},
        {"/BaseFont/Courier/FirstChar 65/LastChar 66/Widths[600 600]", "(AB)", "AB"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.font);
        const PageScan scan = scanText("BT/F 20 Tf 10 50 Td" + std::string(c.shown) + "Tj ET",
                                       "<</Subtype/Type1" + std::string(c.font) + ">>");
        // One native text at the expected place proves more than the mapping: an installed font
        // was found and its spacing agreed with the PDF widths.
        EXPECT_EQ(placedTexts(scan), Strings{std::string(c.text) + " 10 50"});
        EXPECT_THAT(scan.issues, IsEmpty());
    }
}

// Each font has one defect, and the show that uses it must fail with exactly that message.
TEST(PDFImportFont, refusesWhatItCannotTrust) {
    const std::string standard = "/Subtype/Type1/BaseFont/Helvetica",
                      composite = "/Subtype/Type0/BaseFont/X/Encoding/Identity-H";
    // Its objects are lent to the cases below: 6 is the descendant font, 7 the font program and 8
    // the character map.
    const EmbeddedFont sound("LiberationSans", "LiberationSans", "A");
    // Writes the descendant font in place, so each case can add its own widths or mapping without
    // changing object 6.
    const auto descendant = [&](const std::string& entries) {
        return composite + "/DescendantFonts[<</Subtype/CIDFontType2" + entries + ">>]";
    };
    const std::string embedded = "/FontDescriptor<</FontFile2 7 0 R>>";
    // Some cases misuse a sound object on purpose: 8 0 R is a character map, so it is no font
    // program, and it is too short to map the glyph in question. In the width lists, 1 5 300 gives
    // codes 1 to 5 one width, so 4 6 200 overlaps it, and 65535[1 1] runs past the last two-byte
    // code.
    const struct {
        std::string font, failure;
    } cases[] = {
        {"/Subtype/Type3/BaseFont/X",
         "Unsupported font type or missing font identity (including Type 3)."},
        {"/Subtype/TrueType/BaseFont/LiberationSans",
         "A nonstandard built-in font encoding is not a reliable character mapping."},
        {standard + "/Encoding<</Differences[/A]>>", "Invalid font encoding differences."},
        {standard + "/Encoding<</Differences[65/A 65/B]>>", "Invalid font encoding differences."},
        {standard + "/Encoding<</Differences[255/A/B]>>", "Invalid font encoding differences."},
        {standard + "/Encoding<</Differences 1>>", "Invalid/excessive font encoding differences."},
        {standard + "/Encoding/Other",
         "Symbolic/custom font encoding has no supported character mapping."},
        {standard + "/FontDescriptor<</Flags 4>>",
         "Symbolic TrueType/Type 1 font mapping is unsupported."},
        {standard + "/FontDescriptor<</FontFile 7 0 R/FontFile3 7 0 R>>",
         "Ambiguous embedded font programs."},
        {standard + "/FontDescriptor<</FontFile 8 0 R>>",
         "The embedded font program cannot be validated by this Mac."},
        {standard + "/FontDescriptor<</FontFile 1>>",
         "Font program/mapping is invalid or exceeds supported limits."},
        {"/Subtype/Type1/BaseFont/Unheard-Of/Encoding/WinAnsiEncoding",
         "The requested font is missing and has no usable embedded outline program."},
        {"/Subtype/Type1/BaseFont/LiberationSans/Encoding/WinAnsiEncoding",
         "A nonstandard font has no explicit PDF width table."},
        {standard + "/Widths[1]/FirstChar 65/LastChar 66", "Invalid simple-font width table."},
        {standard + "/Widths[-1]/FirstChar 65/LastChar 65", "Invalid PDF glyph width."},
        {standard + "/Widths[1]/FirstChar 65/LastChar 65/FontDescriptor<</MissingWidth -1>>",
         "Invalid PDF font metric."},
        {standard + "/ToUnicode 7 0 R",
         "The ToUnicode map exceeds the supported byte/syntax limits."},
        {"/Subtype/Type0/BaseFont/X/Encoding/Identity-V",
         "Only horizontal Identity-H composite encoding is supported; custom/vertical CMaps need "
         "preserved appearance."},
        {composite + "/DescendantFonts[<</Subtype/CIDFontType0>>]",
         "Only embedded TrueType CIDFontType2 composite fonts are supported."},
        {descendant(embedded), "Composite text has no ToUnicode character mapping."},
        {descendant(embedded + "/W[1[5]1[5]]"), "Invalid/overlapping CID widths."},
        {descendant(embedded + "/W[1 5 300 4 6 200]"), "Overlapping CID widths."},
        {descendant(embedded + "/W[5 1 300]"), "Invalid CID width range."},
        {descendant(embedded + "/W[/A]"), "Invalid CID width entry."},
        {descendant(embedded + "/W[65535[1 1]]"), "Excessive CID width range."},
        {descendant(embedded + "/CIDToGIDMap 8 0 R") + "/ToUnicode 8 0 R",
         "CIDToGID mapping is incomplete."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.font);
        auto further = sound.further;
        // That case points ToUnicode at object 7, which is the font program elsewhere. A single
        // byte that is no map syntax takes its place.
        if (c.failure.starts_with("The ToUnicode")) further[1] = pdfStream("\x80");
        const PageScan scan = scanText("BT/F 9 Tf 9 9 Td(AA)Tj ET", "<<" + c.font + ">>", further);
        // BT, Tf and Td are operators 1 to 3, so the failure belongs to the show and not to the
        // selection of the font. Two glyphs still give one issue.
        EXPECT_THAT(scan.issues, ElementsAre("op 4: Text import: " + c.failure));
    }
}

}  // namespace
}  // namespace zerafin
