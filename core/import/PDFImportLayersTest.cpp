/*
 * Scans one-page files with three layers and checks which native layers their content becomes, in
 * what order, and what is left out. scanLayers builds and scans the file, and layersOf turns the
 * result into strings such as "A 1 1", a layer's name followed by its objects' widths. Squares of
 * different widths tell the objects apart, so one that lands in the wrong layer shows up. The
 * lists keep the scan's order and so check the stacking too.
 */
#include "core/import/PDFImportLayers.h"

#include <gmock/gmock.h>

#include "core/import/TestScan.h"

// The source's layers, as its content enters them.
namespace zerafin {
namespace {

using test::PageScan;
using test::scanPage;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;

using Strings = std::vector<std::string>;

// Object 6 is B, so B is the hidden layer unless a test passes another configuration.
constexpr const char* defaultView = "/D<</OFF[6 0 R]>>";

// The groups A (object 5), B (6) and C (7), whose paint is 1, 2 and 3 points wide.
PageScan scanLayers(const std::string& content, std::string_view configuration = defaultView,
                    std::string_view entriesOfA = "/Name(A)") {
    // Object 5 stands twice in /OCGs, which must make no difference. /M is a membership dictionary
    // and /N a plain number, for the cases that expect an omission.
    return scanPage(onePagePDF(
        content, "/Properties<</A 5 0 R/B 6 0 R/C 7 0 R/M<</Type/OCMD/OCGs 5 0 R>>/N 5>>",
        {"<</Type/OCG" + std::string(entriesOfA) + ">>", "<</Type/OCG/Name(B)>>",
         "<</Type/OCG/Name( C )>>"},
        "", "/OCProperties<</OCGs[5 0 R 6 0 R 7 0 R 5 0 R]" + std::string(configuration) + ">>"));
}

// Each with its objects' widths, hidden ones in parentheses.
Strings layersOf(const PageScan& scan) {
    Strings result;
    for (const auto& layer : scan.layers) {
        std::string text = layer.isVisible ? layer.name : "(" + layer.name + ")";
        for (const auto& object : scan.objects)
            if (object.layerID == layer.id)
                text += ' ' + std::to_string(static_cast<int>(object.bounds().width));
        result.push_back(text);
    }
    return result;
}

// In the fifth case C gets a layer without any paint, A inside A stays "A" rather than "A / A",
// and painting A after A / B has to continue it. In the sixth A is entered first but painted after
// A / C, so it ends up above it.
TEST(PDFImportLayers, followTheContent) {
    const std::string paint = " 0 0 9 9 re f ", a = "/OC/A BDC 0 0 1 1 re f EMC ",
                      b = "/OC/B BDC 0 0 2 2 re f EMC ";
    const std::string nested =
        "Nested PDF layers use combined Zerafin layers. Each combined layer has its own visibility "
        "control.";
    const std::string split =
        "Interleaved PDF layers were split to preserve paint order. Toggle each part separately.";
    const struct {
        std::string content;
        Strings layers, issues;
    } cases[] = {
        {paint, {"Imported PDF paths 9"}, {}},
        {paint + a + a + b, {"Imported PDF paths 9", "A 1 1", "(B) 2"}, {}},
        {a + b + a, {"A 1", "(B) 2", "A (continued) 1"}, {split}},
        {paint + a + paint,
         {"Imported PDF paths 9", "A 1", "Imported PDF paths (continued) 9"},
         {split}},
        {"/OC/C BDC EMC " + a + "/OC/A BDC/OC/B BDC 0 0 4 4 re f EMC/OC/A BDC 0 0 5 5 re f EMC EMC",
         {" C ", "A 1", "(A / B) 4", "A (continued) 5"},
         {nested, split}},
        // Entered early, painted late.
        {"/OC/A BDC/OC/C BDC 0 0 3 3 re f EMC 0 0 1 1 re f EMC", {"A /  C  3", "A 1"}, {nested}},
        // State restores don't end layers.
        {"q/OC/A BDC Q 0 0 1 1 re f EMC", {"A 1"}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        const PageScan scan = scanLayers(c.content);
        EXPECT_EQ(layersOf(scan), c.layers);
        // Stops when the counts differ, since the loop indexes both lists.
        ASSERT_EQ(scan.issues.size(), c.issues.size());
        for (std::size_t i = 0; i < c.issues.size(); ++i)
            EXPECT_THAT(scan.issues[i], EndsWith(c.issues[i]));
    }
}

TEST(PDFImportLayers, leaveOutWhatIsUnresolved) {
    const struct {
        const char *begin, *issue;
        // Whether EMC brings painting back. Where false, paint stays off until Q restores the
        // state from before the scope, so the 1-point square is lost as well.
        bool paintsLater;
    } cases[] = {
        {"/OC/No BDC", "Optional content with unresolved properties was omitted.", true},
        {"/OC/N BDC", "Optional content with invalid properties was omitted.", true},
        {"/OC/M BDC", "Optional content with unresolved or conditional visibility was omitted.",
         true},
        {"/OC/M BDC/OC/A BDC EMC",
         "Optional content with unresolved or conditional visibility was omitted.", true},
        {"/Artifact/No BDC",
         "Unresolved marked-content properties prevent reliable text semantics.", false},
        {"/Artifact 5 BDC", "Invalid marked-content properties prevent reliable text semantics.",
         false},
        {"BDC", "Unresolved marked content.", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.begin);
        // The q comes before the faulty scope, so Q leads back to plain A. Where a valid layer
        // opens and closes inside /M, its EMC must not end the omission: the 2-point square that
        // follows is still within /M.
        const std::string inside = std::string("/OC/A BDC q ") + c.begin + " 0 0 2 2 re f EMC ";
        EXPECT_EQ(layersOf(scanLayers(inside + "0 0 1 1 re f Q EMC")),
                  Strings{c.paintsLater ? "A 1" : "A"});
        // Here Q comes before the next paint, so painting must resume in A in each case, also
        // where EMC alone wasn't enough.
        const PageScan scan = scanLayers(inside + "Q 0 0 3 3 re f EMC");
        EXPECT_EQ(layersOf(scan), Strings{"A 3"});
        EXPECT_THAT(scan.issues, ElementsAre(EndsWith(c.issue)));
    }
    EXPECT_THAT(scanLayers("EMC 0 0 1 1 re f").issues,
                Contains("op 1: Unbalanced marked-content scope."));
    EXPECT_THAT(scanLayers("/P BMC").issues, Contains(EndsWith("complete text coverage.")));
}

TEST(PDFImportLayers, areLimited) {
    std::string scopes;
    // 128 open scopes are still accepted. One more ends the scan at its own operator, the 129th.
    for (int i = 0; i < 128; ++i) scopes += "/P<<>>BDC ";
    EXPECT_EQ(scanLayers(scopes + "0 0 1 1 re f").objects.size(), 1);
    const PageScan deep = scanLayers(scopes + "/P<<>>BDC 0 0 1 1 re f");
    EXPECT_FALSE(deep.isComplete);
    EXPECT_EQ(deep.issues.at(0), "op 129: Marked-content nesting exceeds text import limits.");

    std::string content;
    // The page and A take turns, so each round needs two new layers and 128 rounds fill all 256.
    // From then on the page's squares find no layer and are dropped, while A, painted last, takes
    // its three remaining ones: 256 + 3 = 259.
    for (int i = 0; i < 130; ++i) content += "0 0 9 9 re f/OC/A BDC 0 0 1 1 re f EMC ";
    const PageScan many = scanLayers(content + "/OC/A BDC 0 0 1 1 re f EMC");
    EXPECT_EQ(many.layers.size(), 256);
    EXPECT_EQ(many.objects.size(), 259);  // the last layer takes what comes for it
    EXPECT_THAT(many.issues, Contains(EndsWith("per-artboard layer limit and were omitted.")));
}

TEST(PDFOptionalContent, readsTheDefaultView) {
    // A group that is both ON and OFF, or a list that names an object outside /OCGs, refuses the
    // whole configuration. A malformed /Intent on A drops A alone and keeps B. A blank name
    // becomes "PDF Layer", and FEFF marks a name in UTF-16.
    const struct {
        const char* configuration;
        Strings layers;  // empty when the configuration is refused
        const char* entriesOfA = "/Name(A)";
    } cases[] = {
        {"/D<<>>", {"A", "B"}},
        {"/D<</AS[]/Intent/View/BaseState/ON/OFF[5 0 R]>>", {"(A)", "B"}},
        {"/D<</BaseState/OFF/ON[5 0 R]/OFF[6 0 R]>>", {"A", "(B)"}},
        {"", {}},
        {"/D<</AS[1]>>", {}},
        {"/D<</Intent[/View]>>", {}},
        {"/D<</BaseState/Unchanged>>", {}},
        {"/D<</ON[5 0 R]/OFF[5 0 R]>>", {}},
        {"/D<</ON[2 0 R]>>", {}},
        {"/D<</OFF 5 0 R>>", {}},
        // The view doesn't govern groups that are meant for something else.
        {"/D<</OFF[5 0 R]>>", {"A", "B"}, "/Name(A)/Intent/Design"},
        {"/D<</OFF[5 0 R]>>", {"A", "B"}, "/Name(A)/Intent[]"},
        {"/D<</OFF[5 0 R]>>", {"(A)", "B"}, "/Name(A)/Intent[/Design/View]"},
        {"/D<<>>", {"B"}, "/Name(A)/Intent[/View 7]"},
        {"/D<<>>", {"PDF Layer", "B"}, "/Name(   )"},
        {"/D<<>>", {"é", "B"}, "/Name<FEFF00E9>"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.configuration) + c.entriesOfA);
        // Entering a layer creates it even without paint, so the strings hold just names and
        // visibility.
        EXPECT_EQ(layersOf(scanLayers("/OC/A BDC EMC/OC/B BDC EMC", c.configuration, c.entriesOfA)),
                  c.layers);
    }
}

}  // namespace
}  // namespace zerafin
