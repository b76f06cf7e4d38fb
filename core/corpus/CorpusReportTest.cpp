/*
 * Feeds hand-made file records to CorpusReport::assemble and checks the gaps, coverage and text
 * that come out. Each test starts from a record without faults and adds the outcomes, page issues
 * or failure it is about, so whatever the report lists stems from that addition. No file is
 * imported and no worker runs. Order matters in the expectations, since the ranking of gaps is
 * part of what is tested.
 */
#include "core/corpus/CorpusReport.h"

#include <gmock/gmock.h>

namespace zerafin {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// The fallback test below shows that this record alone yields no gap; a field left out here could
// add one to every test.
CorpusFile assessedFile(std::string id) {
    return {.id = std::move(id),
            .report = {.file = "a.pdf",
                       .classification = "pdf-compatible-artwork",
                       .inspectionComplete = true},
            .sourceUnchanged = true,
            .nativeRoundTrip = true};
}

// The second field, such as "page 2/op 7", is the place by which page issues are matched to
// outcomes.
ImportOutcome outcome(int page, std::string operation, std::string feature, CoverageStatus status,
                      std::string detail = "") {
    return {page,
            "page " + std::to_string(page) + "/" + operation,
            std::move(feature),
            status,
            "",
            "",
            std::move(detail)};
}

std::vector<std::string> features(const CorpusReport& report) {
    std::vector<std::string> names;
    for (const auto& gap : report.gaps) names.push_back(gap.feature);
    return names;
}

}  // namespace

TEST(CorpusReport, putsVerificationFirstThenSeverityAndSpread) {
    std::vector<CorpusFile> files;
    for (int i = 0; i < 9; ++i) {
        files.push_back(assessedFile("F00" + std::to_string(i + 1)));
        auto& outcomes = files.back().report.importOutcomes.emplace();
        outcomes.push_back(outcome(1, "op 1", "c", CoverageStatus::partial));
        // "b" is added before "a" on purpose. Both are unsupported in three files, so only the
        // name can put "a" first, while "c" stays last despite its nine files because it is merely
        // partial.
        if (i < 3) outcomes.push_back(outcome(1, "op 2", "b", CoverageStatus::unsupported));
        if (i < 3) outcomes.push_back(outcome(1, "op 3", "a", CoverageStatus::unsupported));
    }
    files[4].state = CorpusFile::State::failed;
    files[4].failure = "It broke.";
    const auto report = CorpusReport::assemble(files, {}, false);
    EXPECT_THAT(features(report), ElementsAre("incomplete assessment", "a", "b", "c"));
    EXPECT_THAT(report.gaps[0].examples, ElementsAre("F005 · file · It broke."));
    // Nine files have "c", but a gap keeps no more than eight examples.
    EXPECT_EQ(report.gaps[3].examples.size(), 8u);
    EXPECT_EQ(report.coverage, (CorpusCoverage{8, 1, 0, 0, 3, 9, 1}));
    EXPECT_TRUE(report.isIncomplete());
}

TEST(CorpusReport, reportsAPageIssueOnlyWhereNothingElseTellsOfIt) {
    CorpusFile file = assessedFile("F001");
    file.report.importOutcomes = {
        {outcome(2, "op 7", "clips", CoverageStatus::unsupported, "op 9: no clip, sorry"),
         outcome(1, "op 3", "fine", CoverageStatus::supported)}};
    file.pages = {{.number = 1, .issues = {"op 3: lost", "op 3: lost too", "op 9: no clip"}},
                  {.number = 2, .issues = {"op 7: same place", "op 9: no clip"}}};
    // On page 2, "op 7" already has a gap at its place and "op 9: no clip" is contained in that
    // outcome's detail, so neither is told again. On page 1 the same "op 9" text counts, as the
    // detail belongs to another page. "op 3" counts too, because a supported outcome explains no
    // loss, but its second issue adds no example.
    const auto report = CorpusReport::assemble({file}, {}, false);
    ASSERT_THAT(features(report), ElementsAre("clips", "page limitations"));
    EXPECT_THAT(report.gaps[1].examples, ElementsAre("F001 · page 1/op 3 · op 3: lost",
                                                     "F001 · page 1/op 9 · op 9: no clip"));
}

TEST(CorpusReport, countsAFallbackOnlyWhenItIsMissing) {
    CorpusFile file = assessedFile("F001");
    file.report.importOutcomes = {{outcome(1, "", "whole-page fallback", CoverageStatus::partial)}};
    EXPECT_THAT(CorpusReport::assemble({file}, {}, false).gaps, testing::IsEmpty());
    EXPECT_FALSE(CorpusReport::assemble({file}, {}, false).isIncomplete());
    (*file.report.importOutcomes)[0].status = CoverageStatus::unsupported;
    // With at(0), a report without gaps throws here instead of reading past the end.
    EXPECT_EQ(CorpusReport::assemble({file}, {}, false).gaps.at(0).severity, "high");
}

TEST(CorpusReport, comesBackFromJSONAndKeepsMarkdownTablesWhole) {
    CorpusFile file = assessedFile("F001");
    file.sourceUnchanged.reset();
    file.previews = {{.page = 1,
                      .mode = "editable",
                      .width = 300,
                      .height = 200,
                      .severeChannelFraction = 0.25}};
    file.report.importOutcomes = {
        {outcome(1, "op 1", "a|b", CoverageStatus::unsupported, "<b>\nx")}};
    const auto report = CorpusReport::assemble({file}, {"a/b\nc"}, false);
    const std::string text = report.json();
    EXPECT_EQ(json::read<CorpusReport>(text), report);
    // An unset sourceUnchanged leaves no key in the JSON, yet the Markdown must still say that it
    // is unverified.
    EXPECT_THAT(text, AllOf(HasSubstr("a/b"), Not(HasSubstr("sourceUnchanged"))));
    EXPECT_THAT(report.markdown(),
                AllOf(HasSubstr("\n- a/b c\n"), HasSubstr("| a\\|b | high | 1 | 1 | 0 | 0 | 1 |\n"),
                      HasSubstr("&lt;b&gt; x"), HasSubstr("Source unchanged: unverified."),
                      HasSubstr("- Page 1 editable, 300×200: mean 0.0, severe fraction 0.25, ink "
                                "mean 0.0; screen FAILED — review required.\n")));
}

}  // namespace zerafin
