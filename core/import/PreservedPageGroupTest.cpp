/*
 * Checks the recognition of a preserved page's CMYK group, first on small handwritten pages and
 * then on a page that went through preservedPage. The handwritten ones vary the content and the
 * group dictionary independently, so a failing case points to one of the two.
 */
#include "core/import/PreservedPageGroup.h"

#include <gtest/gtest.h>

#include "core/import/PreservedPage.h"
#include "platform/color/Color.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {

namespace {

const Data& profile() {
    return ColorSpace::genericCMYK().iccProfile();
}

// The extra streams are numbered from 5 in the order given: the form is object 5, as /X expects,
// and the profile object 6, as the groups in the cases expect.
PreservedPDF page(std::string_view content, std::string_view group) {
    return {{0, 0, 200, 100},
            Data(onePagePDF(
                content, "/XObject<</X 5 0 R>>",
                {pdfStream("", "/Subtype/Form/BBox[0 0 9 9]/Group<<" + std::string(group) + ">>"),
                 pdfStream(profile().view(), "/N 4")}))};
}

}  // namespace

TEST(PreservedPageGroup, isRecognisedOnlyWhenNothingElseIsDrawn) {
    const std::string group = "/S/Transparency/I true/CS[/ICCBased 6 0 R]";
    // The case padded with 4,092 spaces has 4,097 bytes with its "/X Do", one more than the stored
    // length allows.
    const struct {
        std::string content, group;
        bool matches;
    } cases[] = {
        {"q 1 0 0 1 -2.5 .5 cm 0 0 9 9 re W n /X Do Q", group, true},
        {"/X Do Q Q", group, true},
        {"/X Do Q q", group, false},
        {"/X Do /X Do", group, false},
        {"1 g /X Do", group, false},
        {"X Do", group, false},
        {"Do", group, false},
        {"", group, false},
        {"/Y Do", group, false},
        {"/X Do" + std::string(4092, ' '), group, false},
        {"/X Do", "/S/Transparency/CS[/ICCBased 6 0 R]", false},
        {"/X Do", "/S/Other/I true/CS[/ICCBased 6 0 R]", false},
        {"/X Do", "/S/Transparency/I true/CS/DeviceCMYK", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content.substr(0, 60) + c.group);
        EXPECT_EQ(preservedPageHasMatchingCMYKGroup(page(c.content, c.group), profile()),
                  c.matches);
    }
    std::string other(profile().view());
    // A single flipped bit keeps the length equal, so only a comparison of the contents can tell
    // the profiles apart.
    other.back() ^= 1;
    EXPECT_FALSE(preservedPageHasMatchingCMYKGroup(page("/X Do", group), Data(other)));
}

// What the importer itself makes of such a page.
TEST(PreservedPageGroup, survivesPreserving) {
    const auto document = PDFDocument::open(
        Data(onePagePDF("1 0 0 0 k 0 0 9 9 re f", "", {pdfStream(profile().view(), "/N 4")},
                        "/Group<</S/Transparency/CS[/ICCBased 5 0 R]>>")));
    const auto preserved = preservedPage(*document->page(1), {200, 100});
    ASSERT_TRUE(preserved);
    EXPECT_TRUE(preservedPageHasMatchingCMYKGroup(*preserved, profile()));
}

}  // namespace zerafin
