/*
 * Tests Process with real programs, mostly short shell scripts whose exit status or fatal signal
 * carries the result back through finish(). The others check that a child is gone after a breach
 * or with its owner, and that cancelling a Task from another thread ends its wait.
 */
#include "platform/files/Process.h"

#include <gtest/gtest.h>
#include <signal.h>

#include <cerrno>
#include <system_error>
#include <thread>

namespace zerafin {

using namespace std::chrono_literals;

namespace {

std::vector<std::string> shell(std::string script) {
    return {"-c", std::move(script)};
}

// Signal 0 only checks for the process. One that ended but wasn't waited for still counts, so
// false also means that it was reaped.
bool exists(pid_t id) {
    return ::kill(id, 0) == 0;
}

}  // namespace

TEST(Process, tellsHowItsProgramEnded) {
    EXPECT_EQ(Process("/bin/sh", shell("exit 7")).finish()->status, 7);
    EXPECT_EQ(Process("/bin/sh", shell("kill -KILL $$")).finish()->status, SIGKILL);
    EXPECT_GT(Process("/bin/sh", shell("exit 0")).finish()->peakResidentBytes, 0u);
}

// The first program is missing; the second exists but isn't executable.
TEST(Process, failsToLaunchRatherThanRunningNothing) {
    const struct {
        const char* program;
        int failure;
    } cases[] = {{"/no/such/program", ENOENT}, {"/etc/passwd", EACCES}};
    for (const auto& c : cases) {
        try {
            Process process(c.program, {});
            ADD_FAILURE() << c.program;
        } catch (const std::system_error& error) {
            EXPECT_EQ(error.code().value(), c.failure);
        }
    }
}

TEST(Process, inheritsNoneOfOurFiles) {
    // dup2() leaves close-on-exec unset, so the child would inherit 57 if nothing closed it.
    const Descriptor open(::dup2(STDIN_FILENO, 57));
    EXPECT_EQ(Process("/bin/sh", shell("test ! -e /proc/$$/fd/57")).finish()->status, 0);
}

// Ignored and blocked signals are inherited through exec. If the child kept either setting, its
// script would survive the signal and exit with 0.
TEST(Process, hearsSignalsThatItsHostIgnoresOrBlocks) {
    sigset_t blocked, before;
    ::sigemptyset(&blocked);
    ::sigaddset(&blocked, SIGXCPU);
    ::pthread_sigmask(SIG_BLOCK, &blocked, &before);
    const auto handler = ::signal(SIGTERM, SIG_IGN);
    EXPECT_EQ(Process("/bin/sh", shell("kill -XCPU $$")).finish()->status, SIGXCPU);
    EXPECT_EQ(Process("/bin/sh", shell("kill -TERM $$")).finish()->status, SIGTERM);
    ::signal(SIGTERM, handler);
    ::pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

TEST(Process, aBreachEndsEvenAStubbornOne) {
    const auto start = std::chrono::steady_clock::now();
    // An ignored signal stays ignored after exec, so `sleep` doesn't react to SIGTERM and only
    // SIGKILL ends it early.
    Process process("/bin/sh", shell("trap '' TERM; exec sleep 60"));
    const pid_t id = process.identifier();
    const char* reason = process.supervise(Task(), [&]() -> const char* {
        return std::chrono::steady_clock::now() - start > 50ms ? "too long" : nullptr;
    });
    EXPECT_STREQ(reason, "too long");
    EXPECT_FALSE(exists(id));
}

TEST(Process, endsWithItsOwner) {
    pid_t id;
    {
        const Process process("/bin/sleep", {"60"});
        id = process.identifier();
        EXPECT_TRUE(exists(id));
    }
    EXPECT_FALSE(exists(id));
}

TEST(Task, cancellationEndsAWait) {
    Task task;
    std::thread owner([&] {
        std::this_thread::sleep_for(20ms);
        task.cancel();
    });
    int ends[2];
    ASSERT_EQ(::pipe(ends), 0);
    const Descriptor silent(ends[0]), writer(ends[1]);
    // The writing end stays open and unused, so the pipe never becomes readable; only the
    // cancellation can end this wait before its 50 seconds.
    EXPECT_FALSE(task.wait(silent, 50s));
    owner.join();
    EXPECT_THROW(task.check(), Cancelled);
}

}  // namespace zerafin
