/*
 * Checks prepare() first with a shell script in place of the worker, to control exactly what comes
 * back, and then with real worker programs on sample files.
 */
#include "core/import/IllustratorImportService.h"

#include <gtest/gtest.h>

#include "core/base/NativeDocumentError.h"
#include "platform/files/TestFolder.h"

namespace zerafin {

TEST(IllustratorImportService, returnsOnlyDocumentsThatCanBeOpened) {
    const TestFolder folder;
    const auto source = folder.write("a.ai", "");
    const auto prepare = [&](const std::string& entries) {
        // The default result as JSON loses its closing brace below, so that the entries of a case
        // can be added before a new one.
        const std::string result = json::write(IllustratorImportResult());
        // The script writes its result to the fourth argument, and only if there are five and the
        // last is --pad-artboards. The cases therefore also check how the worker is called.
        const auto worker =
            folder.writeScript("test $# = 5 && test $5 = --pad-artboards && echo '" +
                               result.substr(0, result.size() - 1) + entries + "}' > $4");
        return IllustratorImportService::prepare(
            source, {.workerExecutable = worker, .wallSeconds = 60, .padArtboards = true}, Task());
    };
    EXPECT_EQ(prepare(",\"failure\":\"Why.\"").failure, "Why.");
    EXPECT_THROW(prepare(",\"editableDocument\":\"e30=\""), NativeDocumentError);
    EXPECT_THROW(prepare(",\"preservedDocument\":\"e30=\""), NativeDocumentError);
}

// The samples go through the worker process that users' files go through.
TEST(IllustratorImportService, importsFilesInAWorker) {
    // An empty path makes prepare() look for zerafin-import beside the test program.
    const std::filesystem::path besideThisProgram;
    for (const auto& [sample, program] : {std::pair{"samples/badge.pdf", besideThisProgram},
                                          {"samples/leaflet.ai", ZERAFIN_INSPECT}}) {
        SCOPED_TRACE(sample);
        const auto result = IllustratorImportService::prepare(
            sample, {.workerExecutable = program, .wallSeconds = 60}, Task());
        EXPECT_EQ(result.failure, std::nullopt);
        EXPECT_GT(result.pages.at(0).editableObjects, 0);
        EXPECT_TRUE(result.editableDocument && result.preservedDocument);
    }
}

}  // namespace zerafin
