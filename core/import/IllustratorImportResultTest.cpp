/*
 * Checks the wording of issues in warnings and summary, and what is given up when the JSON for the
 * host grows too large.
 */
#include "core/import/IllustratorImportResult.h"

#include <gmock/gmock.h>

namespace zerafin {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(IllustratorImportResult, wordsIssuesForPeople) {
    IllustratorImportResult result{
        .pages = {{1,
                   3,
                   {"op 1: Inline image content requires preserved PDF appearance.",
                    "op 22: Inline image content requires preserved PDF appearance.",
                    "op 3: It has a font-version appearance approximation of 2%.",
                    "op x: Masks; use preserved PDF appearance",
                    "Additional import issues were encountered."},
                   {{"A note."}}}}};
    // Five issues give four warnings: the first two differ only in their operation number. "op x"
    // keeps its start because no digits follow "op ".
    EXPECT_THAT(result.importWarnings(),
                ElementsAre("Inline image content could not be imported.",
                            "Some text may look slightly different because the installed font "
                            "differs from the original.",
                            "op x: Masks and was not imported",
                            "Additional import issues were encountered."));
    // The summary, unlike the warnings, keeps the operation number.
    EXPECT_THAT(result.summary(),
                HasSubstr("whole pixels.\n\nPage 1: 3 editable objects (paths or text).\n"
                          "Note: A note.\n• op 1: Inline image"));

    // With a second page the warnings get a page prefix, which a lone page goes without.
    result.pages.push_back({2, 0, {"op 1: Inline image content requires preserved appearance."}});
    EXPECT_THAT(result.importWarnings(),
                testing::Contains("Page 2: Inline image content could not be imported."));
    result.failure = "It failed.";
    EXPECT_THAT(result.summary(), HasSubstr("\n\nIt failed.\n\nImport creates an unsaved"));
}

TEST(IllustratorImportResult, leavesOutWhatIsTooMuchForTheHost) {
    const Data large(std::vector<std::uint8_t>(20 << 20));
    IllustratorImportResult result{.pages = {{1}},
                                   .editableDocument = large,
                                   .preservedDocument = Data(std::string_view("x"))};
    // Reads the JSON back, so the expectations see what a host would. It refers to result, so
    // later changes to it count in the next call.
    const auto received = [&] {
        const std::string text = result.textForHost();
        EXPECT_LE(text.size(), IllustratorImportResult::maximumBytes);
        return json::read<IllustratorImportResult>(Data(text).span());
    };
    EXPECT_EQ(received(), result);

    // Two times 20 MiB is only 40 MiB of bytes, under the limit of 48 MiB; the case relies on data
    // being longer as JSON text.
    result.preservedDocument = large;
    const auto smaller = received();
    EXPECT_EQ(smaller.editableDocument, large);
    EXPECT_FALSE(smaller.preservedDocument);
    EXPECT_THAT(*smaller.pages[0].notes,
                ElementsAre(HasSubstr("Preserve PDF Pages is unavailable")));

    // The warning of 40 MiB and the editable document of 20 MiB exceed the limit even without
    // preserved pages, so only the failure is left.
    result.report.warnings = {std::string(40 << 20, 'x')};
    EXPECT_EQ(received().failure, "Import preparation exceeded its result-size limit.");
}

}  // namespace
}  // namespace zerafin
