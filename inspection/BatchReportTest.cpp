/*
 * Checks merging, ranking and both output formats on small reports built by hand. The JSON and
 * Markdown tests compare long stretches of text literally, so a change of wording, order or
 * spacing in the reports has to be repeated here.
 */
#include "inspection/BatchReport.h"

#include <gmock/gmock.h>

#include <limits>

namespace zerafin {

namespace {

using enum CoverageStatus;

// Members not named here keep their defaults, which lets whole findings be compared with ==.
Finding finding(std::string feature, CoverageStatus status, int count, std::string title = "") {
    return {
        .feature = std::move(feature), .title = std::move(title), .status = status, .count = count};
}

// The detail is derived from the location, so a test can tell which outcome a detail came from.
ImportOutcome outcome(std::string feature, CoverageStatus status, std::string location) {
    return {.location = location,
            .feature = std::move(feature),
            .status = status,
            .detail = "detail of " + location};
}

}  // namespace

TEST(FileReport, foldsItsImportOutcomesIntoFindings) {
    // Without import outcomes the old import finding still goes, and the file's own finding stays.
    FileReport report{.findings = {finding("import-old", partial, 1), finding("z", partial, 1)}};
    EXPECT_EQ(report.mergingImportOutcomes().findings, std::vector{finding("z", partial, 1)});

    report.importOutcomes = {outcome("T", supported, "1"), outcome("P", partial, "2")};
    // Adds 17 outcomes to the first one of T, which makes 18. The status of T climbs from
    // supported to partial and at i == 5 to unassessed; the partial ones that follow don't lower
    // it.
    for (int i = 3; i < 20; ++i)
        report.importOutcomes->push_back(outcome("T", i == 5 ? unassessed : partial, "more"));
    const FileReport merged = report.mergingImportOutcomes();
    ASSERT_EQ(merged.findings.size(), 3u);
    EXPECT_EQ(merged.findings[0].feature, "z");
    // P comes before T, though T was reported first: import findings follow the file's own in
    // alphabetical order.
    EXPECT_EQ(merged.findings[1].title, "Import: P");
    const Finding& last = merged.findings[2];
    EXPECT_EQ(last.feature, "import-T");
    EXPECT_EQ(last.status, unassessed);
    EXPECT_EQ(last.count, 18);
    // Locations stop at 12 while the count goes on to 18.
    EXPECT_EQ(last.locations.size(), 12u);
    EXPECT_EQ(last.details[0], "detail of 1");
    // Merging again must not count the outcomes twice.
    EXPECT_EQ(merged.mergingImportOutcomes(), merged);
}

// Feature a adds up to 1 + 4 + 5 = 10 in three files, as the second finding with 100 is not
// counted. Its title is that of the first file and its status the gravest, from the second file.
TEST(BatchReport, ranksFeaturesByTheFilesTheyAffect) {
    const std::vector<FileReport> files{
        {.findings = {finding("a", partial, 1, "First"), finding("c", supported, 2)}},
        {.findings = {finding("b", partial, 3), finding("a", unsupported, 4, "Second"),
                      finding("a", partial, 100)}},
        {.findings = {finding("a", unassessed, 5), finding("b", unassessed, 6)}}};
    EXPECT_THAT(BatchReport::assemble(files, {}).aggregate,
                testing::ElementsAre(AggregateFinding{"a", "First", unsupported, 3, 10},
                                     AggregateFinding{"b", "", unassessed, 2, 9},
                                     AggregateFinding{"c", "", supported, 1, 2}));
}

// The hash and the import outcomes are absent and get no key, while empty lists are written as [].
// Keys come in alphabetical order, not in that of fields().
TEST(BatchReport, jsonLeavesOutWhatIsAbsentAndRefusesWhatIsNoNumber) {
    auto report = BatchReport::assemble({FileReport::failed("a.pdf", "Gone.")}, {});
    // Both differ between runs and machines.
    report.generatedAt = report.environment = "";
    EXPECT_EQ(report.json(), R"({
  "aggregate" : [],
  "environment" : "",
  "files" : [
    {
      "classification" : "inspection-failed",
      "elapsedMilliseconds" : 0,
      "failure" : "Gone.",
      "file" : "a.pdf",
      "findings" : [],
      "inspectionComplete" : false,
      "pages" : [],
      "warnings" : []
    }
  ],
  "generatedAt" : "",
  "importCapability" : "PDF-compatible Illustrator paths, managed appearance and validated text can be imported after per-file review. Unsupported text/appearance is explicit; preserved PDF pages are appearance-only and require a successful fallback check.",
  "inspectorVersion" : "0.5.0",
  "schemaVersion" : 1,
  "warnings" : []
})");
    // JSON has no notation for infinity, so the writer has to throw.
    report.files[0].pages.push_back({.width = std::numeric_limits<double>::infinity()});
    EXPECT_THROW(report.json(), json::EncodingError);
}

TEST(BatchReport, markdownKeepsForeignTextInItsPlace) {
    // The texts hold characters with a meaning in Markdown or HTML, a line break and control
    // characters. A line break would end a table row, so CR, LF, the escape and U+009B each become
    // a space.
    const FileReport file{
        .file = "a|b<i>.pdf",
        .sha256 = "12ab",
        .classification = "some-class",
        .pages = {{1, 595.5, 842, 90}},
        .findings = {{"f",
                      "Fonts `x`",
                      unsupported,
                      2,
                      {"page 1", "page 2"},
                      {"A\r\nB\x1B[1m\u009BC"},
                      "Why."}},
        .warnings = {"one", "two"},
        .importOutcomes = {{{1, "page 1", "text", partial, "same", "none", "d"}}}};
    const std::string text = BatchReport::assemble({file}, {"batch <warning>"}).markdown();
    // Only the end is compared, since the head holds the time and the environment. Both features
    // affect one file, so "f" precedes "import-text" by name.
    EXPECT_THAT(text, testing::EndsWith(R"(not Illustrator object counts.

- batch &lt;warning&gt;

## Gap list

| Feature | Status | Affected files | Occurrences |
|---|---|---:|---:|
| Fonts 'x' | unsupported | 1 | 2 |
| Import: text | partial | 1 | 1 |

## a\|b&lt;i&gt;.pdf

Classification: **some-class**. Inspection: **incomplete**.

SHA-256: 12ab

- Page 1: 595.5 × 842.0 PDF points; rotation 90°. At Illustrator's 1 px = 1 pt convention, these are the same numeric dimensions.

### Validated appearance and editability outcomes

| Location | Feature | Status | Appearance | Editability / action | Detail |
|---|---|---|---|---|---|
| page 1 | text | partial | same | none | d |

### Fonts 'x' — unsupported

2 occurrence(s). Why.

Details: A  B [1m C

Locations: page 1; page 2

### Import: text — partial

1 occurrence(s). Appearance and editability are reported separately in validated import outcomes. Whole-page fallback availability does not imply editable internal artwork.

Details: d

Locations: page 1

Coverage notes:

- one
- two
)"));
}

}  // namespace zerafin
