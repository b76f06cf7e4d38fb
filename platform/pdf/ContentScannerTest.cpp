/*
 * Runs a scanner over short PDF content texts and checks the operators it reports, the operands it
 * hands out and how it copes with broken input. Each call of next() moves to an operator, and the
 * operands written before it can then be popped, last one first. So the tests call next() before
 * popping, and ask isComplete() only when the content is used up. The last two tests turn to
 * ContentStream itself: how it joins the parts of a page and looks resources up.
 */
#include "platform/pdf/ContentScanner.h"

#include <gmock/gmock.h>

#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using testing::ElementsAre;
using testing::Optional;

ContentStream contentOf(std::string_view text) {
    return {Data(text), {}};
}

// Runs the scanner to its end, so isComplete() can be asked afterwards.
std::vector<std::string> operatorsOf(ContentScanner& scanner) {
    std::vector<std::string> names;
    while (const auto name = scanner.next()) names.emplace_back(*name);
    return names;
}

TEST(ContentScanner, findsTheOperators) {
    // Brackets inside strings close nothing: in (a]\)) neither the ] nor the escaped parenthesis
    // ends the string. In <AB>>>BDC the first > ends the hex string and the next two the
    // dictionary. In the inline image, EI counts only as a word of its own, so \1EI\2 and EIEI are
    // data.
    const struct {
        std::string_view content;
        std::vector<std::string> operators;
        // False where the text ends inside a string, array, dictionary or inline image; the
        // operators before that point are still reported.
        bool isComplete;
    } cases[] = {
        {"", {}, true},
        {" 1 0 0 1 5 5 cm\n0 0 m/F1 12 Tf[(a]\\))-5(b)]TJ", {"cm", "m", "Tf", "TJ"}, true},
        {"/P<</M<</A[1(>>)]>>/B<AB>>>BDC (a(b)c)' EMC", {"BDC", "'", "EMC"}, true},
        {"% a comment (\rf% to the end", {"f"}, true},
        {"f* T* \" true null false foo", {"f*", "T*", "\"", "foo"}, true},
        {") } ] >> > f", {"f"}, true},
        {"q BI /W 2 /H 1 ID \1EI\2 EIEI )( EI Q", {"q", "BI", "ID", "EI", "Q"}, true},
        {"q BI ID without an end", {"q", "BI", "ID"}, false},
        {"f (open", {"f"}, false},
        {"f (escaped\\)", {"f"}, false},
        {"f [1 2 S", {"f"}, false},
        {"f <</A 1 S", {"f"}, false},
        {"f <AB", {"f"}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        const ContentStream content = contentOf(c.content);
        ContentScanner scanner(content);
        EXPECT_EQ(operatorsOf(scanner), c.operators);
        EXPECT_EQ(scanner.isComplete(), c.isComplete);
    }
}

TEST(ContentScanner, popsNumbers) {
    const struct {
        std::string_view text;
        std::optional<double> value;
    } cases[] = {
        {"12", 12},  {"-.5", -0.5}, {"4.", 4},     {"+3.25", 3.25},
        {"-0", 0.0}, {".", {}},     {"1.5.2", {}}, {"--1", {}},
        {"(1)", {}}, {"/1", {}},    {"[1]", {}},   {"123456789012", 123456789012.0},
        {"", {}},    {"true", {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        // The w is the operator that next() stops at, which makes the text its operand. With the
        // empty text there is no operand at all.
        const ContentStream content = contentOf(std::string(c.text) + " w");
        ContentScanner scanner(content);
        scanner.next();
        EXPECT_EQ(scanner.popNumber(), c.value);
        // There was one operand at most, so nothing is left; for [1] this also shows that the
        // number inside isn't handed out by itself.
        EXPECT_EQ(scanner.popNumber(), std::nullopt);
    }
}

TEST(ContentScanner, popsStringsAndNames) {
    // An octal escape takes up to three digits: \1018 is A followed by 8, and \53 is a plus sign.
    // A backslash before a line end removes both, while other line ends become \n. In hex strings
    // white space is skipped and a missing last digit is 0, so 41 4 2 5 reads as 41 42 50.
    const struct {
        std::string_view text;
        std::string value;
    } cases[] = {
        {"(a(b)\\)\\\\)", "a(b))\\"},
        {"(\\n\\t\\q)", "\n\tq"},
        {"(\\1018\\53)", "A8+"},
        {"(a\\\r\nb\r\nc\rd)", "ab\nc\nd"},
        {"<41 4 2 5>", "ABP"},
        {"()", ""},
        {"<>", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        // The name lies below the string and is popped second. Its #20 is a space, but #4z is no
        // pair of hex digits and stays as written.
        const ContentStream content = contentOf("/A#20#4z " + std::string(c.text) + " x");
        ContentScanner scanner(content);
        scanner.next();
        EXPECT_THAT(scanner.popString(), Optional(c.value));
        EXPECT_THAT(scanner.popName(), Optional(std::string("A #4z")));
    }
}

TEST(ContentScanner, popsObjectsLastFirstAndForgetsTheRest) {
    const ContentStream content = contentOf("1 /OC <</Type/OCG/N[1 -2.5 null(s)]>> BDC 7 EMC S");
    ContentScanner scanner(content);
    scanner.next();
    const PDFObject group = scanner.popObject();
    EXPECT_THAT(group["Type"].name(), Optional(std::string("OCG")));
    EXPECT_THAT(group["N"][0].integer(), Optional(1));
    EXPECT_THAT(group["N"][1].number(), Optional(-2.5));
    // The null takes up a place in the array, so the string has index 3.
    EXPECT_THAT(group["N"][3].string(), Optional(std::string("s")));
    EXPECT_TRUE(scanner.popArray().isNull());  // taken nevertheless

    // The 1 in front of BDC has not been popped yet. next() drops it, which is why nothing follows
    // the 7.
    scanner.next();
    EXPECT_THAT(scanner.popNumber(), Optional(7.0));
    EXPECT_THAT(scanner.popNumber(), std::nullopt);
    scanner.next();
    EXPECT_TRUE(scanner.popObject().isNull());
}

TEST(ContentScanner, survivesDeepNestingAndLongRows) {
    const std::string deep(300'000, '[');
    const ContentStream nested = contentOf(deep + std::string(deep.size(), ']') + " TJ");
    ContentScanner nestedScanner(nested);
    nestedScanner.next();
    // Only the outermost array is examined: it must end at its own bracket and hold one element.
    EXPECT_EQ(nestedScanner.popArray().size(), 1u);

    std::string row;
    for (int i = 0; i < 5'000; ++i) row += std::to_string(i) + " ";
    const ContentStream wide = contentOf(row + "scn");
    ContentScanner wideScanner(wide);
    wideScanner.next();
    // Pops 4999 down to 4901, so this asks nothing about how many of the earlier numbers are kept.
    for (int i = 4'999; i > 4'900; --i) EXPECT_THAT(wideScanner.popNumber(), Optional(double(i)));
}

TEST(ContentStream, joinsThePartsOfAPage) {
    // Objects are numbered from 1, so 3 to 5 are the pages and 6 to 8 the streams, while 9 does
    // not exist.
    const auto document = PDFDocument::open(Data(pdfFile(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[3 0 R 4 0 R 5 0 R]>>",
         "<</Type/Page/Contents[6 0 R 9 0 R 7 0 R]>>", "<</Type/Page/Contents[6 0 R 8 0 R 7 0 R]>>",
         "<</Type/Page>>", pdfStream("0 0 m"), pdfStream("S"), pdfStream("?", "/Filter/Lost")})));
    const auto scan = [&](std::size_t page, std::size_t maximum) {
        const ContentStream content = ContentStream::ofPage(*document->page(page), maximum);
        ContentScanner scanner(content);
        // Kept in a local because the arguments of std::pair may be evaluated in either order, and
        // the scanner must reach the end before isComplete() is asked.
        const auto operators = operatorsOf(scanner);
        return std::pair(operators, scanner.isComplete());
    };
    using Operators = std::vector<std::string>;
    EXPECT_EQ(scan(1, 100), std::pair(Operators({"m", "S"}), true));
    // The parts have 5 and 1 bytes, yet 7 are needed: one more keeps them apart, as "0 0 mS" would
    // be read as a single operator mS.
    EXPECT_EQ(scan(1, 7), std::pair(Operators({"m", "S"}), true));
    EXPECT_EQ(scan(1, 6), std::pair(Operators({"m"}), false));
    // A part that can't be decoded makes the content incomplete, but the S after it is still
    // found. The missing object 9 on page 1 doesn't count as a loss.
    EXPECT_EQ(scan(2, 100), std::pair(Operators({"m", "S"}), false));
    EXPECT_EQ(scan(3, 100), std::pair(Operators(), true));
}

TEST(ContentStream, looksResourcesUpOutwards) {
    const auto document = PDFDocument::open(
        Data(onePagePDF("", "/Font<</F1 1/F2 2>>", {"<</Font<</F1 3>>/XObject 7>>"})));
    const PDFObject form = document->page(1)->resources();
    const ContentStream page(Data(), document->page(1)->resources());
    // Has no resources of its own, so a lookup goes on to the page given as the outer stream.
    const ContentStream inner(Data(), PDFObject(), &page);
    EXPECT_THAT(inner.resource("Font", "F2").integer(), Optional(2));
    EXPECT_TRUE(inner.resource("Font", "F3").isNull());
}

}  // namespace
}  // namespace zerafin
