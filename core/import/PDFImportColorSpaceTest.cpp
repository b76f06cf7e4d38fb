/*
 * Checks colour spaces from the outside: each test builds a one-page PDF, scans it and looks at
 * the artwork, notes and issues that come out. All pages carry the same profile streams, which the
 * test rows refer to by object number. The rows cover spaces kept or refused, the source of the
 * CMYK profile, and the sharing of profile data between objects.
 */
#include "core/import/PDFImportColorSpace.h"

#include <gmock/gmock.h>

#include "core/import/TestScan.h"

namespace zerafin {
namespace {

using test::PageScan;
using test::scanPage;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

using Strings = std::vector<std::string>;

// Wraps the real profile bytes of a colour space in a stream, with the dictionary entries under
// test.
std::string profile(const ColorSpace& space, std::string_view entries) {
    return pdfStream(space.iccProfile().view(), entries);
}

// The streams become objects 5 to 10 in the order listed, so a new one belongs at the end. Objects
// 5 and 7 are usable as ICCBased spaces; 6 lacks N, 8 has the wrong N, 9 has an unusual Range and
// 10 is no profile.
PageScan scanColors(std::string_view content, const std::string& spaces,
                    std::string_view catalog = "") {
    return scanPage(onePagePDF(
        content, "/ColorSpace<<" + spaces + ">>",
        {profile(ColorSpace::sRGB(), "/N 3"), profile(ColorSpace::genericCMYK(), ""),
         profile(ColorSpace::genericGray(), "/N 1/Range[0 1]"), profile(ColorSpace::sRGB(), "/N 4"),
         profile(ColorSpace::sRGB(), "/N 3/Range[0 1 0 1 0 2]"), pdfStream("no profile", "/N 3")},
        "", catalog));
}

TEST(PDFImportColorSpace, keepsSpacesAsTheyAre) {
    // A row that only sets the space expects its initial colour: 0 for each component, or the
    // nearest value in range, as with 5 for a Lab range of 5 to 127.
    const struct {
        const char *spaces, *content, *color;  // none when the space cannot be kept
    } cases[] = {
        {"/C[/ICCBased 5 0 R]", "/C cs 1 0 .5 sc", "ICC RGB 1 0 0.5"},
        {"/C[/ICCBased 5 0 R]", "/C cs", "ICC RGB 0 0 0"},
        {"/C[/ICCBased 7 0 R]", "/C cs .5 scn", "ICC Gray 0.5"},
        {"/C[/ICCBased 6 0 R]", "/C cs", ""},  // says nothing of its components
        {"/C[/ICCBased 8 0 R]", "/C cs", ""},
        {"/C[/ICCBased 9 0 R]", "/C cs", ""},
        {"/C[/ICCBased 10 0 R]", "/C cs", ""},
        {"/C[/ICCBased 5 0 R/Extra]", "/C cs", ""},
        {"/C[/Separation/Spot/DeviceRGB 5 0 R]", "/C cs", ""},
        {"/C[/Lab<</WhitePoint[.9642 1 .8249]>>]", "/C cs 50 -200 20 sc", "Lab · D50 50 -100 20"},
        {"/C[/Lab<</WhitePoint[.9642 1 .8249]/Range[-128 127 5 127]>>]", "/C cs",
         "Lab · D50 0 -128 5"},
        {"/C[/Lab<</WhitePoint[.9505 1 1.089]>>]", "/C cs", ""},
        {"/C[/Lab<</WhitePoint[.9642 1 .8249]/Range[0 0 -10 10]>>]", "/C cs", ""},
        {"/C[/Lab<</WhitePoint[.9642 1 .8249]/BlackPoint[0 0 .1]>>]", "/C cs", ""},
        // Resources may stand for others, and for the device spaces.
        {"/DefaultRGB[/ICCBased 5 0 R]", "1 0 .5 rg", "ICC RGB 1 0 0.5"},
        {"/DefaultRGB[/ICCBased 5 0 R]", "/DeviceRGB cs 1 0 .5 sc", "ICC RGB 1 0 0.5"},
        {"/C/DeviceRGB/DefaultRGB[/ICCBased 5 0 R]", "/C cs 1 0 .5 sc", "sRGB 1 0 0.5"},
        {"/C/D/D[/ICCBased 5 0 R]", "/C cs", "ICC RGB 0 0 0"},
        {"/C/D/D/E/E[/ICCBased 5 0 R]", "/C cs", ""},
        {"/C/C", "/C cs", ""},
        {"/DefaultGray/Pattern", ".5 g", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.spaces) + c.content);
        // The rectangle is added to each row, so a usable colour gives exactly one object.
        const PageScan scan = scanColors(std::string(c.content) + " 0 0 9 9 re f", c.spaces);
        // Drawn from y 0 with height 9, the rectangle is reported at 91, as y is counted from the
        // top there.
        EXPECT_EQ(scan.artwork(),
                  *c.color ? Strings{"0 91 9 9 " + std::string(c.color)} : Strings());
        // A refused space must leave an issue, and a kept one must leave none.
        EXPECT_EQ(scan.issues.empty(), *c.color != 0);
    }
}

// Object 6 works as an output intent although it has no N, which only ICCBased spaces must state.
// Object 5 is a valid profile, but for RGB.
TEST(PDFImportColorSpace, asksTheDocumentWhatCMYKMeans) {
    const struct {
        const char *intents, *note;
        bool isKept;
    } cases[] = {
        {"", "Unprofiled DeviceCMYK adopts this Mac's generic CMYK profile.", true},
        {"/OutputIntents[]", "Unprofiled DeviceCMYK adopts this Mac's generic", true},
        {"/OutputIntents[<</DestOutputProfile 6 0 R>>]",
         "DeviceCMYK uses the embedded PDF output-intent profile;", true},
        {"/OutputIntents[<</DestOutputProfile 5 0 R>>]",
         "The PDF output intent does not supply a valid CMYK profile.", false},
        {"/OutputIntents[<</DestOutputProfile 6 0 R>><<>>]",
         "Multiple PDF output intents cannot establish one DeviceCMYK profile.", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.intents);
        // The fill is the third operator, after k and re, hence "op 3" in the expected issue.
        const PageScan scan = scanColors("0 0 0 1 k 0 0 9 9 re f", "", c.intents);
        EXPECT_EQ(scan.objects.size(), c.isKept);
        if (c.isKept)
            EXPECT_THAT(scan.notes, ElementsAre(HasSubstr(c.note)));
        else
            EXPECT_THAT(scan.issues,
                        ElementsAre("op 3: Fill using unsupported or invalid DeviceCMYK: " +
                                    std::string(c.note) + " was omitted."));
    }
}

// Of thousands of objects, each would have a megabyte of its own.
TEST(PDFImportColorSpace, sharesProfiles) {
    // Two resource names lead to the same stream, object 5.
    const PageScan scan = scanColors("/C cs 0 0 9 9 re f/D cs 0 0 9 9 re f",
                                     "/C[/ICCBased 5 0 R]/D[/ICCBased 5 0 R]");
    // Stops the test here if an object is missing, since both are indexed below.
    ASSERT_EQ(scan.objects.size(), 2);
    const auto& profileOf = [&](int i) {
        return *scan.objects[i].appearance.fill.solid()->color.iccProfile;
    };
    // Equal bytes would not be enough: both colours must refer to the same storage, which comes
    // from the cache in DocumentColors.
    EXPECT_TRUE(profileOf(0).sharesStorage(profileOf(1)));
}

}  // namespace
}  // namespace zerafin
