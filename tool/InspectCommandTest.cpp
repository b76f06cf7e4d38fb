// Drives the built program as a user does.

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>

#include <regex>
#include <thread>

#include "core/corpus/CorpusReport.h"
#include "inspection/BatchReport.h"
#include "inspection/InspectionLimits.h"
#include "native/ProcessLimits.h"
#include "platform/files/Process.h"
#include "platform/files/TestFolder.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {

namespace fs = std::filesystem;
using testing::HasSubstr;

namespace {

struct Outcome {
    int status;
    std::string output, errors;
};

// `line` is for the shell, in the test's folder; "inspect" stands for the program.
Outcome run(const TestFolder& folder, const std::string& line) {
    // The shell changes into the test's folder first, so relative names and both captured streams
    // end up there, and $OLDPWD is the folder where the test was started. Braces instead of
    // parentheses keep the line in the same shell, where the function and $program are known.
    const std::string script = "program=" ZERAFIN_INSPECT "; inspect() { $program \"$@\"; }; cd " +
                               folder.path().native() + "; { " + line +
                               "; } >output 2>errors </dev/null";
    const int status = std::system(script.c_str());
    const auto text = [&](const char* name) {
        return std::string(readFile(folder.path() / name, 1 << 24).view());
    };
    // What `system` returns is a wait status, from which the exit code of the line's last command
    // has to be taken.
    return {WEXITSTATUS(status), text("output"), text("errors")};
}

// Works after a run that was given `--output out`.
CorpusReport corpusReport(const TestFolder& folder) {
    return json::read<CorpusReport>(readFile(folder.path() / "out/corpus.json", 1 << 24).span());
}

// Waits for the tool to start another worker than the previous one.
pid_t nextWorker(pid_t tool, pid_t previous = 0) {
    const std::string id = std::to_string(tool);
    // Bounds the polling, so a tool that starts no worker fails the test instead of hanging it.
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (std::chrono::steady_clock::now() < deadline) {
        // The kernel lists the children by the thread that started them; this is the list of the
        // tool's main thread.
        std::ifstream children("/proc/" + id + "/task/" + id + "/children");
        for (pid_t child; children >> child;) {
            std::string words;
            // The words are separated by null bytes, not line breaks, so one getline fetches them
            // all. If the child has ended meanwhile, the string stays empty and doesn't match.
            std::getline(std::ifstream("/proc/" + std::to_string(child) + "/cmdline"), words);
            // A child that was forked but hasn't yet loaded its program still shows the words of
            // the tool. Looking for the mode keeps it from being taken too early.
            if (child != previous && words.find("--corpus-worker") != words.npos) return child;
        }
    }
    throw std::runtime_error("No worker was started.");
}

}  // namespace

TEST(InspectCommand, understandsItsWords) {
    const TestFolder folder;
    folder.write("limits.json", json::write(InspectionLimits()));
    fs::copy_file("samples/badge.pdf", folder.path() / "a.pdf");
    // Trailing spaces leave the JSON valid, so only the size differs: the file of 8191 bytes is
    // accepted, the one of 8192 is refused with status 64.
    const std::string spaces(8191 - json::write(InspectionLimits()).size(), ' ');
    folder.write("longest.json", json::write(InspectionLimits()) + spaces);
    folder.write("too long.json", json::write(InspectionLimits()) + spaces + " ");

    const std::string usage = "Usage: zerafin-inspect [--output DIRECTORY]";
    // The lines run in this order in one folder, so what one makes, such as link.pdf or r, is
    // there for the next. A number in parentheses is the system's error number: 2 for a missing
    // file, 20 for a path that leads through a file, 28 for a full device.
    const struct {
        const char* line;
        int status;
        std::string output, errors;
    } cases[] = {
        {"inspect", 0, usage, ""},
        {"inspect a.pdf --bogus --help", 0, usage, ""},
        {"inspect --output", 64, "", "Missing output directory.\n"},
        {"inspect a.pdf -", 64, "", "Unknown option. Use --help.\n"},
        {"inspect --deduplicate", 64, "", "Provide a file or folder.\n"},
        {"inspect a.pdf --worker", 64, "", "Unknown option. Use --help.\n"},
        {"inspect a.pdf", 0, "## a.pdf", ""},
        {"PATH=$PATH:${program%/*}; zerafin-inspect a.pdf", 0, "## a.pdf", ""},
        {"inspect a.pdf missing.pdf", 2, "could not be read (2)", ""},
        {"mkdir empty; inspect empty", 2, "No .ai or .pdf files were found", ""},
        {"ln -s a.pdf link.pdf; inspect a.pdf link.pdf", 2, "symbolic-link input was skipped", ""},
        {"inspect a.pdf --output a.pdf/x", 64, "", "Could not write reports (20).\n"},
        {"inspect a.pdf >/dev/full", 64, "", "Could not write reports (28).\n"},
        {"inspect --worker a.pdf --result r --limits longest.json && cat r", 0,
         "pdf-compatible-artwork", ""},
        {"inspect --worker a.pdf --result r2 --limits 'too long.json'", 64, "", ""},
        {"inspect --worker a.pdf --result r2 --limits a.pdf", 70, "", ""},
        {"inspect --worker a.pdf --result r2 --limits missing", 70, "", ""},
        {"inspect --worker a.pdf --result no/r2 --limits limits.json", 70, "", ""},
        {"inspect --worker a.pdf --result r2 --limits limits.json more", 64, "", ""},
        {"inspect --output '' a.pdf", 64, "", "Could not write reports (22).\n"},
        {"inspect --assess-imports", 64, "", "Provide a file or folder.\n"},
        {"inspect --assess-imports a.pdf", 0, "screen passed.", ""},
        {"inspect --assess-imports a.pdf --output a.pdf/x", 64, "",
         "Could not write corpus reports (20).\n"},
        {"inspect --corpus-worker a.pdf --result r3 && cat r3", 0, "\"state\":\"assessed\"", ""},
        {"inspect --corpus-worker a.pdf --result no/r2", 70, "", ""},
        {"inspect --corpus-worker a.pdf --result r2 more", 64, "", ""},
        {"inspect --import-worker a.pdf --result r4 --pad-artboards && cat r4", 0,
         "\"editableDocument\":", ""},
        {"inspect --import-worker a.pdf --result r2 --pad", 64, "", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.line);
        const Outcome outcome = run(folder, c.line);
        EXPECT_EQ(outcome.status, c.status);
        EXPECT_THAT(outcome.output, HasSubstr(c.output));
        // Any text contains the empty string, so the line above proves nothing for cases that
        // should print nothing.
        EXPECT_EQ(outcome.output.empty(), c.output.empty());
        EXPECT_EQ(outcome.errors, c.errors);
    }
    // The cases in which a worker has to refuse or fail name r2 as their result. It must not
    // appear, not even empty.
    EXPECT_FALSE(fs::exists(folder.path() / "r2"));
    EXPECT_FALSE(folder.hasLeftovers());
}

TEST(InspectCommand, printsWhatTheReadmeShows) {
    // Further decimals of a difference depend on the versions of the libraries.
    const auto shortened = [](const std::string& text) {
        // Cuts without rounding: 0.12987 becomes 0.12, and 0.5 stays.
        return std::regex_replace(text, std::regex("(\\.\\d\\d)\\d+"), "$1");
    };
    // Both reports go into one text. The comparison below asks only whether a line occurs
    // somewhere in it, not in which order.
    const std::string output = shortened(
        run(TestFolder(), "inspect $OLDPWD/samples; inspect --assess-imports $OLDPWD/samples")
            .output);
    std::istringstream readme(shortened(std::string(readFile("README.md", 1 << 20).view())));
    int compared = 0;
    bool isReport = false;
    for (std::string line; std::getline(readme, line);) {
        if (line.starts_with("```")) {
            // Another fence, with or without a language, ends the block. A line of three dots
            // stands for what the readme leaves out.
            isReport = line == "```markdown";
        } else if (isReport && line != "...") {
            EXPECT_THAT(output, HasSubstr(line + "\n"));
            ++compared;
        }
    }
    // If the blocks were renamed or removed, the loop would compare nothing and pass.
    EXPECT_GT(compared, 20);
}

TEST(InspectCommand, survivesEveryKindOfInput) {
    const TestFolder folder;
    const std::string badge(readFile("samples/badge.pdf", 1 << 20).view());
    folder.write("in/good.pdf", badge);
    // The cut takes away the end of the file, where a reader starts. What the file is then called
    // is left open below; it only has to be listed.
    folder.write("in/half.pdf", badge.substr(0, badge.size() / 2));
    // The first two bytes aren't valid UTF-8, and the bar has a meaning in Markdown. The reports
    // have to show a replacement character for each byte and, in report.md, a backslash before the
    // bar.
    folder.write("in/\xff\xfe|.pdf", "no header");
    folder.write("in/old.ai", "%!PS-Adobe-3.0 " + badge);
    folder.write("in/empty.pdf", "");
    // Reading the pipe would wait for a writer that never comes, and /dev/zero has no end, so both
    // must be turned down without being read through. The huge file is one byte larger than 32
    // MiB.
    const Outcome outcome =
        run(folder,
            "qpdf --encrypt u o 256 -- in/good.pdf in/locked.pdf; mkfifo pipe.pdf;"
            "truncate -s 33554433 in/huge.pdf; inspect --output out in pipe.pdf /dev/zero");
    EXPECT_EQ(outcome.status, 2);
    // Seven files in the folder, the locked and the huge one among them, plus the pipe and the
    // device.
    EXPECT_THAT(outcome.output, HasSubstr("Inspected 9 file(s); "));

    const auto report =
        json::read<BatchReport>(readFile(folder.path() / "out/report.json", 1 << 24).span());
    std::map<std::string, std::string> classes;
    for (const auto& file : report.files) classes[file.file] = file.classification;
    EXPECT_THAT(classes,
                testing::UnorderedElementsAre(testing::Pair("good.pdf", "pdf-compatible-artwork"),
                                              testing::Pair("half.pdf", testing::_),
                                              testing::Pair("\uFFFD\uFFFD|.pdf", "unknown"),
                                              testing::Pair("old.ai", "legacy-postscript"),
                                              testing::Pair("empty.pdf", "unknown"),
                                              testing::Pair("locked.pdf", "encrypted-pdf"),
                                              testing::Pair("huge.pdf", "inspection-failed"),
                                              testing::Pair("pipe.pdf", "inspection-failed"),
                                              testing::Pair("zero", "inspection-failed")));
    EXPECT_THAT(std::string(readFile(folder.path() / "out/report.md", 1 << 24).view()),
                HasSubstr("## \uFFFD\uFFFD\\|.pdf"));
}

// At whatever moment the signal arrives: nothing runs on and nothing stays in the temporary folder.
TEST(InspectCommand, leavesNothingBehindWhenInterrupted) {
    const TestFolder folder;
    // Writing x creates the folder and returns its path, whose last part is then replaced. The
    // folder ends up with 0.pdf to 19.pdf and an empty x.
    for (int i = 0; i < 20; ++i)
        fs::copy_file("samples/badge.pdf",
                      folder.write("in/x", "").replace_filename(std::to_string(i) + ".pdf"));
    // Orphans become our children, where they can be counted.
    ::prctl(PR_SET_CHILD_SUBREAPER, 1);
    // An instrumented program looks for leaks in a child of its own, which outlives it when killed.
    ::setenv("ASAN_OPTIONS", "detect_leaks=0", 1);
    for (int i = 0; i < 60; ++i) {
        SCOPED_TRACE(i);
        Process tool(ZERAFIN_INSPECT, {(folder.path() / "in").native()});
        // From 0 to about 100 milliseconds in steps of 1.7, so that the signal meets the tool
        // while it starts as well as later on. Odd rounds send SIGINT, even ones SIGTERM.
        std::this_thread::sleep_for(std::chrono::microseconds(i * 1700));
        ::kill(tool.identifier(), i % 2 ? SIGINT : SIGTERM);
        // The tool has to be reaped before children are counted below, or it would be counted
        // itself.
        tool.finish();
        EXPECT_FALSE(folder.hasLeftovers());
        // With WNOHANG, -1 means that there is no child at all. A process left running would give
        // 0, one that has ended its identifier.
        EXPECT_EQ(::waitpid(-1, nullptr, WNOHANG), -1);
    }
    ::unsetenv("ASAN_OPTIONS");
    ::prctl(PR_SET_CHILD_SUBREAPER, 0);
}

TEST(InspectCommand, assessesEachContentOnceAndNoneThatChangesMeanwhile) {
    const TestFolder folder;
    // Files 1, 2 and 4 start as the same content, but a loop in the background keeps appending to
    // 4 during the assessment. The tool's status is saved before the loop is killed and handed on
    // by the subshell, since `kill` would replace it.
    const Outcome outcome =
        run(folder,
            "mkdir in; for i in 1 2 4; do cp $OLDPWD/samples/badge.pdf in/$i.pdf; done;"
            "cp $OLDPWD/samples/leaflet.ai in/3.ai;"
            "while echo >>in/4.pdf; do :; done & inspect --assess-imports --deduplicate "
            "--output out in; status=$?; kill $!; (exit $status)");
    EXPECT_EQ(outcome.status, 2);
    const CorpusReport report = corpusReport(folder);
    // Four inputs without F002, the copy of F001. The numbers were given before it was left out,
    // so the second record is F003 and the third one is the file that kept growing.
    ASSERT_EQ(report.files.size(), 3u);
    EXPECT_EQ(report.files[0].id, "F001");
    EXPECT_EQ(report.files[1].id, "F003");
    EXPECT_EQ(report.files[1].failure, std::nullopt);
    EXPECT_EQ(report.files[2].sourceUnchanged, false);
    EXPECT_EQ(report.files[2].failure,
              "Source changed during assessment or could not be rechecked.");
    EXPECT_THAT(report.warnings,
                testing::ElementsAre("Duplicate content omitted after assessment (F002); hashes "
                                     "count unique files only."));
}

// An ordinary drawing, of which there is much to tell.
TEST(InspectCommand, assessesPagesFullOfShapes) {
    const TestFolder folder;
    std::string shapes;
    // The remainder keeps the squares on the page: the last one starts at 189 and ends at 198 of
    // 200.
    for (int i = 0; i < 1500; i++) shapes += std::to_string(i % 190) + " 9 9 9 re f ";
    // All three pages share object 6, the last in the list below, so 1,500 squares in the file
    // become 4,500 in the drawing.
    const std::string page = "<</Type/Page/Parent 2 0 R/Contents 6 0 R>>";
    folder.write("a.pdf", pdfFile({"<</Type/Catalog/Pages 2 0 R>>",
                                   "<</Type/Pages/MediaBox[0 0 200 100]/Kids[3 0 R 4 0 R 5 0 R]"
                                   "/Count 3>>",
                                   page, page, page, pdfStream(shapes)}));
    EXPECT_EQ(run(folder, "inspect --assess-imports --output out a.pdf").status, 0);
    EXPECT_EQ(corpusReport(folder).files.at(0).failure, std::nullopt);
}

#ifndef __SANITIZE_ADDRESS__  // which has its own idea of memory
// Each page is decoded twice, as it is and as it was preserved. A small gray picture takes three
// times its memory once it was drawn.
TEST(InspectCommand, keepsFewPicturesInAWorker) {
    const TestFolder folder;
    constexpr int pageCount = 44;
    const std::string picture = pdfStream(
        "", "/Subtype/Image/Width 900/Height 900/BitsPerComponent 8/ColorSpace/DeviceGray");
    // The page list has to be object 2, but its text is known only after the pages were added, so
    // its place is kept empty until then.
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", ""};
    std::string pages;
    // Returns a reference to the object just added; its number is its place in the list, beginning
    // with 1.
    const auto add = [&](std::string object) {
        objects.push_back(std::move(object));
        return std::to_string(objects.size()) + " 0 R ";
    };
    for (int i = 0; i < pageCount; i++) {
        // A percent sign begins a comment in page content. The number makes each page's bytes
        // differ without changing what is drawn.
        const auto content = add(pdfStream("500 0 0 500 0 0 cm /I Do %" + std::to_string(i)));
        // The inner `add` runs first, so the first page has its content in 3, its picture in 4 and
        // itself in 5. Each page gets a picture object of its own, although the bytes are the
        // same.
        pages += add("<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 500]/Contents " + content +
                     "/Resources<</XObject<</I " + add(picture) + ">>>>>>");
    }
    objects[1] = "<</Type/Pages/Kids[" + pages + "]/Count " + std::to_string(pageCount) + ">>";
    const auto scan = folder.write("a.pdf", pdfFile(objects));

    for (const char* mode : {"--import-worker", "--corpus-worker"}) {
        SCOPED_TRACE(mode);
        Process worker(ZERAFIN_INSPECT,
                       {mode, scan.native(), "--result", (folder.path() / "result").native()});
        std::uint64_t peak = 0;
        // Samples the worker's memory while it runs and keeps the highest value.
        worker.supervise(Task(), [&]() -> const char* {
            peak = std::max(peak, zi_resident_bytes(worker.identifier()));
            return nullptr;
        });
        EXPECT_EQ(worker.finish()->status, 0);
        // The shift turns bytes into MiB.
        EXPECT_LT(peak >> 20, 360);
    }
}
#endif

// One worker crashes, the next one hangs until the user gives up.
TEST(InspectCommand, recordsEveryFileOfACancelledAssessment) {
    const TestFolder folder;
    for (const char* name : {"in/1.pdf", "in/2.pdf", "in/3.pdf", "in/4.pdf", "in/5.pdf"})
        folder.write(name, readFile("samples/badge.pdf", 1 << 20).view());
    // Runs beside the test instead of through the shell, because the test needs its identifier to
    // find the workers and to send signals.
    Process tool(ZERAFIN_INSPECT, {"--assess-imports", "--output", (folder.path() / "out").native(),
                                   (folder.path() / "in").native()});
    const pid_t crashing = nextWorker(tool.identifier());
    EXPECT_TRUE(fs::exists(folder.path() / "out"));  // made first, in case it can't be
    ::kill(crashing, SIGKILL);
    // The first worker is passed along because it may still be listed after it was killed. A
    // stopped process doesn't act on SIGINT or SIGTERM until it is continued, so the tool can't
    // get rid of the second one by asking.
    const pid_t hanging = nextWorker(tool.identifier(), crashing);
    ::kill(hanging, SIGSTOP);
    ::kill(tool.identifier(), SIGINT);
    EXPECT_EQ(tool.finish()->status, 2);
    // Signal 0 is not delivered and only asks whether the process exists. Failure means that the
    // worker has ended and was reaped, too.
    EXPECT_EQ(::kill(hanging, 0), -1);
    EXPECT_FALSE(folder.hasLeftovers());

    std::vector<std::string> failures;
    for (const auto& file : corpusReport(folder).files)
        failures.push_back(file.id + ": " + file.failure.value_or(""));
    // The killed worker had the first file and the stopped one the second. The other three were
    // never begun, but each still gets a record with a reason.
    EXPECT_THAT(failures,
                testing::ElementsAre(
                    testing::StartsWith("F001: Isolated assessment failed"),
                    "F002: Assessment cancelled.", "F003: Cancelled before assessment.",
                    "F004: Cancelled before assessment.", "F005: Cancelled before assessment."));
}

// Each library costs every worker of a batch its loading time.
TEST(InspectCommand, loadsNoLibraryForDrawing) {
    const Outcome outcome = run(TestFolder(), "ldd " ZERAFIN_INSPECT);
    // Proves that ldd did list the libraries; from an empty output the checks below would learn
    // nothing.
    EXPECT_THAT(outcome.output, HasSubstr("libqpdf"));
    for (const char* library : {"poppler", "cairo", "fontconfig", "harfbuzz", "glib"})
        EXPECT_THAT(outcome.output, testing::Not(HasSubstr(library)));
}

}  // namespace zerafin
