/*
 * Runs small shell scripts as workers and checks the result or the error that comes back. The same
 * cases run in a plain process, with SIGCHLD ignored, and beside a thread that reaps children,
 * since the outcome must not depend on who gets the exit status.
 */
#include "core/worker/IsolatedWorker.h"

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>

#include <system_error>
#include <thread>

#include "platform/files/TestFolder.h"

namespace zerafin {

namespace {

// These workers are scripts: $2 is the source, $4 the result.
void expectResultOrReason() {
    const TestFolder folder;
    const auto source = folder.write("my file.ai", "[1,2]");
    const auto run = [&](std::string_view script, double wallSeconds = 60) {
        return runIsolatedWorker<std::vector<int>>(source,
                                                   {.workerExecutable = folder.writeScript(script),
                                                    .flag = "--import-worker",
                                                    .maximumResultBytes = 5,
                                                    .wallSeconds = wallSeconds,
                                                    .extraArguments = {"--pad-artboards"}},
                                                   Task());
    };
    // The source holds exactly 5 bytes, the most that is allowed here, so its copy just passes.
    EXPECT_EQ(run("test \"$1 $3 $5 $#\" = '--import-worker --result --pad-artboards 5' && "
                  "cp \"$2\" $4"),
              (std::vector{1, 2}));

    // A limit of 0 seconds is exceeded at once, and `echo` adds a newline that makes 6 bytes where
    // 5 are allowed.
    const struct {
        const char* script;
        double wallSeconds;
        const char* message;
    } cases[] = {
        {"kill -SEGV $$", 60,
         "The isolated Illustrator importer stopped. The file may be malformed or exceed a "
         "resource "
         "limit."},
        {"exit 70", 60,
         "The isolated Illustrator importer stopped. The file may be malformed or exceed a "
         "resource "
         "limit."},
        {"exec sleep 60", 0, "Illustrator import exceeded its wall-time limit."},
        {"echo '[1,2]' > $4", 60, "Import preparation exceeded its result-size limit."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        try {
            run(c.script, c.wallSeconds);
            ADD_FAILURE();
        } catch (const ImportServiceError& error) {
            EXPECT_STREQ(error.what(), c.message);
        }
    }
    // Valid JSON and within the size, 3 bytes with the newline, but not a list of numbers.
    EXPECT_THROW(run("echo '{}' > $4"), json::DecodingError);
    EXPECT_FALSE(folder.hasLeftovers());
}

}  // namespace

TEST(IsolatedWorker, returnsTheResultOrSaysWhatWentWrong) {
    expectResultOrReason();
    const TestFolder folder;
    const IsolatedWorkerOptions options{.workerExecutable = folder.writeScript("exit 0"),
                                        .wallSeconds = 60};
    // Status 0 without a result file gets past the check of the worker, so the reading fails
    // instead.
    EXPECT_THROW(isolatedWorkerResult(folder.path(), options, Task()), std::system_error);
}

TEST(IsolatedWorker, worksInHostsThatTakeTheEndsOfAllChildren) {
    // The system then drops the status of ended children, so the result file has to tell whether a
    // worker succeeded.
    const auto handler = ::signal(SIGCHLD, SIG_IGN);
    expectResultOrReason();
    ::signal(SIGCHLD, handler);

    // Competes for the status of each worker, and whoever waits first gets it; the rounds below
    // give both orders a chance. Leaving the test stops and joins the thread.
    std::jthread reaper([](const std::stop_token& end) {
        while (!end.stop_requested()) ::waitpid(-1, nullptr, WNOHANG);
    });
    for (int i = 0; i < 5; ++i) expectResultOrReason();
}

TEST(IsolatedWorker, aCancelledTaskNeverGetsAResult) {
    const TestFolder folder;
    Task task;
    task.cancel();
    const IsolatedWorkerOptions options{.workerExecutable = folder.writeScript("touch $2")};
    // The script would touch its source path, so the absent file shows that no worker ran.
    EXPECT_THROW(isolatedWorkerResult(folder.path() / "started", options, task), Cancelled);
    EXPECT_FALSE(std::filesystem::exists(folder.path() / "started"));
}

}  // namespace zerafin
