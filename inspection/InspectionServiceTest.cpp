/*
 * Runs discovery, single workers and whole batches against real files in a test folder. Shell
 * scripts take the place of the inspecting program: they get the same arguments and leave a result
 * file, fail or hang, so that each ending can be produced at will. Some of the inspected files
 * hold a ready report as JSON, which a script only has to copy.
 */
#include "inspection/InspectionService.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <thread>

#include "platform/files/TestFolder.h"

namespace zerafin {

namespace fs = std::filesystem;

TEST(Discovery, findsWhatTheUserMeant) {
    const TestFolder folder;
    // The letter case of an extension doesn't matter, but .pdfx doesn't match, and hidden files
    // and folders are passed over.
    for (const char* name : {"in/b.Ai", "in/A.PDF", "in/c.pdfx", "in/deep/er/d.pdf", "in/.x/h.pdf",
                             "in/.h.pdf", "notes.txt", "full/1.pdf", "full/2.pdf", "full/3.pdf"})
        folder.write(name, "");
    fs::create_directory_symlink("in", folder.path() / "link");
    // Inside a folder, a link or a pipe is left out without a warning; a link named as an input
    // gets one.
    fs::create_symlink("b.Ai", folder.path() / "in/s.pdf");
    ::mkfifo((folder.path() / "in/pipe.pdf").c_str(), 0600);

    const std::string link = "A symbolic-link input was skipped; its target was not inspected.";
    const std::string full = "File count limit reached; additional inputs remain uninspected.";
    const std::string limited =
        "Folder discovery was limited; additional files remain uninspected.";
    using Texts = std::vector<std::string>;
    // Three files fit into a limit of 3, while a limit of 2 stops at the third input, before the
    // link behind it can add its warning. A file named directly and met again in a folder is
    // listed once, in the spelling of the input.
    const struct {
        const char* name;
        Texts inputs;
        int limit;
        Texts files, warnings;
    } cases[] = {
        {"folder", {"in"}, 9, {"in/A.PDF", "in/b.Ai", "in/deep/er/d.pdf"}, {}},
        {"named directly", {"no.pdf", "notes.txt"}, 9, {"no.pdf", "notes.txt"}, {}},
        {"the same again",
         {"in/../in/b.Ai", "in"},
         9,
         {"in/A.PDF", "in/../in/b.Ai", "in/deep/er/d.pdf"},
         {}},
        {"links", {"link", "link/", "in/b.Ai"}, 9, {"in/b.Ai"}, {link, link}},
        {"just enough room", {"full"}, 3, {"full/1.pdf", "full/2.pdf", "full/3.pdf"}, {}},
        {"one too many",
         {"full/1.pdf", "full/2.pdf", "full/3.pdf", "link"},
         2,
         {"full/1.pdf", "full/2.pdf"},
         {full}},
        {"full before the folder", {"full/1.pdf", "in"}, 1, {"full/1.pdf"}, {limited}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<fs::path> inputs, files;
        for (const auto& input : c.inputs) inputs.push_back(folder.path() / input);
        for (const auto& file : c.files) files.push_back(folder.path() / file);
        const auto found = InspectionService::discover(inputs, {.maximumFiles = c.limit});
        EXPECT_EQ(found.files, files);
        EXPECT_EQ(found.warnings, c.warnings);
    }
}

// These workers are scripts: $2 is the file, $4 the result.
TEST(RunWorker, turnsEveryEndIntoAReport) {
    const TestFolder folder;
    const FileReport whole{.file = "x.pdf", .classification = "fine", .inspectionComplete = true};
    // The name has a shell character in it, and the content is a report that the last script
    // copies as its result.
    const fs::path file = folder.write("a|b.pdf", json::write(whole));

    // The numbers in brackets are error codes: 2 for a result that isn't there, 74 for one that
    // isn't a valid report. 1,048,577 is one byte more than the report limit, and exec makes the
    // sleep itself the watched process.
    const struct {
        const char* script;
        InspectionLimits limits;
        const char* failure;
    } cases[] = {
        {"exit 70",
         {},
         "The isolated parser stopped (status 70); a resource limit or malformed input may have "
         "triggered it."},
        {"kill -XCPU $$",
         {},
         "The isolated parser stopped (status 24); a resource limit or malformed input may have "
         "triggered it."},
        {"exit 0",
         {},
         "The isolated inspection helper could not run or return a valid report (2)."},
        {"echo {} > $4",
         {},
         "The isolated inspection helper could not run or return a valid report (74)."},
        {"head -c 1048577 /dev/zero > $4", {}, "Worker report exceeded its output-size limit."},
        {"exec sleep 60", {.wallSeconds = 0.05}, "Inspection exceeded its wall-time limit."},
        {"exec sleep 60",
         {.maximumResidentBytes = 4096},
         "Inspection exceeded its resident-memory limit."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        const auto report =
            InspectionService::runWorker(file, folder.writeScript(c.script), c.limits, Task());
        EXPECT_EQ(report, FileReport::failed("a|b.pdf", c.failure));
        EXPECT_FALSE(folder.hasLeftovers());
    }
    EXPECT_EQ(InspectionService::runWorker(file, "/no/program", {}, Task()).failure,
              "The isolated inspection helper could not run or return a valid report (2).");

    // The script copies only if the three option names arrive in their places. The report then
    // keeps the worker's file name, x.pdf, and not a|b.pdf.
    auto report = InspectionService::runWorker(
        file, folder.writeScript("test $1$3$5 = --worker--result--limits && cp \"$2\" $4"), {},
        Task());
    report.elapsedMilliseconds = 0;
    EXPECT_EQ(report, whole);
    EXPECT_FALSE(folder.hasLeftovers());
}

TEST(Inspect, omitsDuplicatesOnlyOnRequest) {
    const TestFolder folder;
    const std::string report = json::write(FileReport{.sha256 = "same"});
    for (const char* name : {"in/1.pdf", "in/2.pdf"}) folder.write(name, report);
    // Its empty result is no valid report, so this file fails, has no hash and is kept in both
    // runs: 3 reports, or 2 once the second "same" is dropped.
    folder.write("in/3.pdf", "");
    const fs::path worker = folder.writeScript("cp $2 $4");

    const auto inspect = [&](bool deduplicate) {
        return InspectionService::inspect({folder.path() / "in"}, worker, {}, deduplicate, Task());
    };
    EXPECT_EQ(inspect(false).files.size(), 3u);
    EXPECT_EQ(inspect(true).files.size(), 2u);
    EXPECT_THAT(inspect(true).warnings,
                testing::ElementsAre("A duplicate file was omitted by content hash."));
}

TEST(Inspect, cancellationEndsTheWorkerAndTheBatch) {
    const TestFolder folder;
    for (const char* name : {"in/1.pdf", "in/2.pdf"}) folder.write(name, "");
    Task task;
    // Waits for the script's mark, so that the cancellation hits a running worker and not the time
    // before it.
    std::thread user([&] {
        while (!fs::exists(folder.path() / "started")) std::this_thread::yield();
        task.cancel();
    });
    const auto report = InspectionService::inspect(
        {folder.path() / "in"}, folder.writeScript("touch ${0%/*}/started; exec sleep 60"), {},
        false, task);
    // Joined before the assertions, since ASSERT_EQ may return early and a thread destroyed
    // unjoined ends the program.
    user.join();
    ASSERT_EQ(report.files.size(), 1u);
    EXPECT_EQ(report.files[0].failure, "Inspection cancelled.");
    EXPECT_THAT(report.warnings,
                testing::ElementsAre("Inspection cancelled; remaining files were not inspected."));
    EXPECT_FALSE(folder.hasLeftovers());
}

}  // namespace zerafin
