/*
 * Writes small PDF files from the text of their objects, opens them and compares what objects,
 * documents and pages report. The texts are numbered in order from 1, so references such as 2 0 R
 * depend on their position in the list. withCatalog() and withPages() supply object 1 themselves
 * and dereference the result of open() unchecked, so they suit only files that do open. Files that
 * may be refused go to open() directly.
 */
#include "platform/pdf/PDFDocument.h"

#include <gmock/gmock.h>

#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using testing::ElementsAre;
using testing::Optional;

// A document whose catalog has these entries.
PDFDocument withCatalog(const std::string& entries, const std::vector<std::string>& further = {}) {
    // The empty /Pages gives the file a page tree, as a document without one may be refused.
    std::vector<std::string> objects = {"<</Type/Catalog/Pages<<>>" + entries + ">>"};
    objects.insert(objects.end(), further.begin(), further.end());
    return *PDFDocument::open(Data(pdfFile(objects)));
}

// A document with these objects from 2 on, the root of its pages.
PDFDocument withPages(std::vector<std::string> objects) {
    // The catalog goes in front, which moves the given objects to the numbers from 2 on.
    objects.insert(objects.begin(), "<</Type/Catalog/Pages 2 0 R>>");
    return *PDFDocument::open(Data(pdfFile(objects)));
}

TEST(PDFObject, readsOnlyTheTypeThatIsThere) {
    const auto document = withCatalog(
        "/Integer 640/Real 640.0/Reference 2 0 R/Lost 9 0 R/Null null/Array[1 null(x)]/Bool true"
        "/String(a\\)\\101)/Wide<FEFF00E9D83DDE00>/Doc(caf\\351)",
        {"-.5"});
    const PDFObject catalog = document.catalog();

    EXPECT_THAT(catalog["Integer"].integer(), Optional(640));
    EXPECT_THAT(catalog["Integer"].number(), Optional(640.0));
    // The type decides, not the value: 640.0 is whole but no integer. The other way round,
    // number() accepts integers too.
    EXPECT_EQ(catalog["Real"].integer(), std::nullopt);
    EXPECT_THAT(catalog["Real"].number(), Optional(640.0));
    // The reference is followed to object 2, which is -.5.
    EXPECT_THAT(catalog["Reference"].number(), Optional(-0.5));
    EXPECT_THAT(catalog["Bool"].boolean(), Optional(true));
    EXPECT_EQ(catalog["Integer"].boolean(), std::nullopt);
    EXPECT_THAT(catalog["String"].string(), Optional(std::string("a)A")));
    EXPECT_EQ(catalog["String"].name(), std::nullopt);
    // FEFF marks the string as UTF-16, 00E9 is é, and D83D DE00 is a surrogate pair for one
    // character beyond 16 bits.
    EXPECT_THAT(catalog["Wide"].text(), Optional(std::string("é😀")));
    // Without such a mark each byte is a character: octal 351 is é.
    EXPECT_THAT(catalog["Doc"].text(), Optional(std::string("café")));

    EXPECT_EQ(catalog["Array"].size(), 3u);
    EXPECT_TRUE(catalog["Array"][1].isNull());
    // One past the end gives null, like an entry that is missing.
    EXPECT_TRUE(catalog["Array"][3].isNull());
    EXPECT_FALSE(catalog["Array"].isDictionary());
    EXPECT_TRUE(catalog["Lost"].isNull());
    // Looking into something that is no container gives null again, so a chain of lookups needs no
    // checks in between.
    EXPECT_TRUE(catalog["Integer"]["Deeper"][7]["still"].isNull());

    std::vector<std::string> keys;
    // The keys come in sorted order, and the limit of 4 ends the list after Integer.
    for (const auto& [key, value] : catalog.entries(4)) keys.push_back(key);
    EXPECT_THAT(keys, ElementsAre("Array", "Bool", "Doc", "Integer"));  // the null ones don't exist
}

TEST(PDFObject, findsEveryNameByItsText) {
    // The same é is written once as the single byte E9 and once as the UTF-8 pair C3 A9; both must
    // read alike. A # without two hex digits after it stands for itself, and #23 is the escaped
    // form of it.
    const auto document = withCatalog("/Names<</A#20B 1/caf#E9 2/caf#C3#A9s 3/C# 4/#23 5>>");
    const PDFObject names = document.catalog()["Names"];
    std::vector<std::pair<std::string, std::int64_t>> found;
    // Looks each key up again by the text that entries() gave for it, so reading and finding names
    // are checked against each other.
    for (const auto& [key, value] : names.entries()) found.emplace_back(key, *names[key].integer());
    EXPECT_THAT(found, testing::UnorderedElementsAre(std::pair("A B", 1), std::pair("café", 2),
                                                     std::pair("cafés", 3), std::pair("C#", 4),
                                                     std::pair("#", 5)));
}

TEST(PDFObject, isTheSameHoweverItWasReached) {
    const auto document = withCatalog("/A 2 0 R/B[2 0 R]/C<</X 1>>/D<</X 1>>", {"<</X 1>>"});
    const PDFObject catalog = document.catalog();
    EXPECT_EQ(catalog["A"], catalog["B"][0]);
    EXPECT_EQ(catalog["C"], catalog["C"]);
    // Equality means the same object, not the same content: C and D are written alike, but are two
    // objects.
    EXPECT_NE(catalog["C"], catalog["D"]);
    EXPECT_NE(catalog["A"], catalog["C"]);
}

TEST(PDFObject, decodesNoMoreThanAsked) {
    // The length is passed along because the data contains zero bytes, and a string made from the
    // bare literal would end at the first.
    const std::string zeros(  // 10,000 of them
        "\x78\xda\xed\xc1\x01\x0d\x00\x00\x00\xc2\xa0\xf7\x4f\x6d\x0e\x37\xa0\x00\x00\x00\x00\x00"
        "\x00"
        "\x00\x00\x00\xe0\xdf\x00\x27\x10\x00\x01",
        33);
    // A stream longer than the maximum is cut to exactly that size and still counts as read. With
    // a wrong /Length the data up to endstream is recovered, so 12345 comes with its line end and
    // has 6 bytes.
    const struct {
        const char* name;
        std::string stream;
        std::size_t maximum;
        // Nothing means that the stream was refused; 0 is a stream that was read and is empty.
        std::optional<std::size_t> size;
    } cases[] = {
        {"inflated", pdfStream(zeros, "/Filter/FlateDecode"), 20'000, 10'000},
        {"cut", pdfStream(zeros, "/Filter/FlateDecode"), 101, 101},
        {"corrupt", pdfStream("\x78\x9c no deflated data", "/Filter/FlateDecode"), 100,
         std::nullopt},
        {"a picture", pdfStream("JPEG", "/Filter/DCTDecode"), 100, std::nullopt},
        {"unknown filter", pdfStream("?", "/Filter/Wavelet"), 100, std::nullopt},
        {"plain", pdfStream("12345"), 5, 5},
        {"empty", pdfStream(""), 5, 0},
        {"declared too short", "<</Length 3>>stream\n12345\nendstream", 100, 6},
        {"declared too long", "<</Length 900>>stream\n12345\nendstream", 100, 6},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto document = withCatalog("/Data 2 0 R", {c.stream});
        const auto data = document.catalog()["Data"].streamData(c.maximum);
        EXPECT_EQ(data ? std::optional(data->size()) : std::nullopt, c.size);
    }
}

TEST(PDFDocument, refusesWhatIsNoPDFAndKnowsWhatIsEncrypted) {
    const std::string page = onePagePDF("");
    EXPECT_FALSE(PDFDocument::open(Data(std::string_view("%PDF-1.7\nnothing more"))));
    EXPECT_FALSE(PDFDocument::open(Data()));
    EXPECT_FALSE(PDFDocument::open(Data(page))->isEncrypted());

    // The file names a security handler that qpdf doesn't implement, so it can't be unlocked. It
    // must open nevertheless, to be told apart from a file that is no PDF.
    const auto encrypted = PDFDocument::open(
        Data(pdfFile({"<</Type/Catalog>>"}, "/Encrypt<</Filter/Custom.PubSec/V 4>>/ID[(a)(a)]")));
    ASSERT_TRUE(encrypted);
    EXPECT_TRUE(encrypted->isEncrypted());
    EXPECT_EQ(encrypted->pageCount(), 0u);
}

TEST(PDFDocument, findsPagesInDamagedTrees) {
    // Pages are counted by walking /Kids, so /Count plays no part. Object 3 listed twice makes two
    // pages, and so do one missing and one present object. In the circle, 2 leads to 3 and 3 back
    // to 2, which is passed over the second time, leaving the single page 4.
    const struct {
        const char* name;
        std::vector<std::string> objects;  // from 2, the root of the tree
        std::size_t pages;
    } cases[] = {
        {"empty", {"<</Type/Pages/Kids[]/Count 0>>"}, 0},
        {"no kids", {"<</Type/Pages/Count 1>>"}, 0},
        {"wrong count", {"<</Kids[3 0 R 3 0 R]/Count 7>>", "<</Type/Page>>"}, 2},
        {"lost page", {"<</Kids[9 0 R 3 0 R]/Count 2>>", "<</Type/Page>>"}, 2},
        {"a page as the root", {"<</Type/Page>>"}, 1},
        {"branches in a circle",
         {"<</Kids[3 0 R]>>", "<</Kids[4 0 R 2 0 R]>>", "<</Type/Page>>"},
         1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto document = withPages(c.objects);
        EXPECT_EQ(document.pageCount(), c.pages);
        EXPECT_FALSE(document.page(0));
        EXPECT_FALSE(document.page(c.pages + 1));
    }
    // The page object is missing, but its place in the tree is known, so it still inherits the
    // media box.
    const auto lost = withPages({"<</Kids[9 0 R]/MediaBox[0 0 5 6]>>"});
    EXPECT_TRUE(lost.page(1)->dictionary().isNull());
    EXPECT_EQ(lost.page(1)->mediaBox(), (Rect{0, 0, 5, 6}));
    // Newer versions of qpdf don't open a document without a tree.
    const auto treeless = PDFDocument::open(Data(pdfFile({"<</Type/Catalog/Pages(text)>>"})));
    EXPECT_TRUE(!treeless || treeless->pageCount() == 0);
}

TEST(PDFPage, hasBoxesAndRotation) {
    // The rectangles are written as x, y, width and height, unlike the corners in the file: [100
    // 50 0 -50] becomes {0, -50, 100, 100}. In the nonsense case one corner is a string, so the
    // box falls back to the default size, and the angle of 45 to 0.
    const struct {
        const char *name, *branch, *page;
        Rect media, crop, trim;
        int rotation;
    } cases[] = {
        {"nothing", "", "", {0, 0, 612, 792}, {0, 0, 612, 792}, {0, 0, 612, 792}, 0},
        {"inherited",
         "/MediaBox[0 0 90 80]/Rotate 90",
         "",
         {0, 0, 90, 80},
         {0, 0, 90, 80},
         {0, 0, 90, 80},
         90},
        {"own first, corners swapped",
         "/MediaBox[0 0 9 9]/Rotate 90",
         "/MediaBox[100 50 0 -50]/Rotate -90",
         {0, -50, 100, 100},
         {0, -50, 100, 100},
         {0, -50, 100, 100},
         270},
        {"cropped",
         "/MediaBox[0 0 100 100]",
         "/CropBox[10 10 300 90]/TrimBox[20 20 80 80]/Rotate 540",
         {0, 0, 100, 100},
         {10, 10, 90, 80},
         {20, 20, 60, 60},
         180},
        {"crop box elsewhere",
         "/MediaBox[0 0 10 10]",
         "/CropBox[20 20 30 30]",
         {0, 0, 10, 10},
         {0, 0, 10, 10},
         {0, 0, 10, 10},
         0},
        {"nonsense",
         "",
         "/MediaBox[0 0 (x) 9]/Rotate 45",
         {0, 0, 612, 792},
         {0, 0, 612, 792},
         {0, 0, 612, 792},
         0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto document = withPages({"<</Kids[3 0 R]" + std::string(c.branch) + ">>",
                                         "<</Type/Page" + std::string(c.page) + ">>"});
        const PDFPage page = *document.page(1);
        EXPECT_EQ(page.mediaBox(), c.media);
        EXPECT_EQ(page.cropBox(), c.crop);
        EXPECT_EQ(page.trimBox(), c.trim);
        EXPECT_EQ(page.rotation(), c.rotation);
    }
}

TEST(PDFPage, isDrawnUprightAndStretched) {
    // The sides differ, so a quarter turn that failed to swap them would show. The scales are 2
    // and 4, which keeps the expected corners free of rounding.
    const Rect box{10, 20, 100, 50}, target{0, 0, 200, 200};
    // At 180 degrees the lower left corner (10, 20) goes to (-10, -20), then to (100, 50) once the
    // box is moved to the origin, and to (200, 200) when stretched. -90 and 630 are both 270 and
    // must agree.
    const struct {
        int rotation;
        Point lowerLeft, lowerRight;  // where these corners of the box arrive
    } cases[] = {
        {0, {0, 0}, {200, 0}},       {90, {0, 200}, {0, 0}},      {180, {200, 200}, {0, 200}},
        {-90, {200, 0}, {200, 200}}, {630, {200, 0}, {200, 200}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.rotation);
        const auto document = PDFDocument::open(
            Data(onePagePDF("", "", {}, "/Rotate " + std::to_string(c.rotation))));
        const AffineTransform transform = document->page(1)->drawingTransform(box, target);
        EXPECT_EQ(transform.apply(Point{10, 20}), c.lowerLeft);
        EXPECT_EQ(transform.apply(Point{110, 20}), c.lowerRight);
    }
}

}  // namespace
}  // namespace zerafin
