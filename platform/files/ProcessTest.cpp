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

bool exists(pid_t id) {
    return ::kill(id, 0) == 0;
}

}  // namespace

TEST(Process, tellsHowItsProgramEnded) {
    EXPECT_EQ(Process("/bin/sh", shell("exit 7")).finish().status, 7);
    EXPECT_EQ(Process("/bin/sh", shell("kill -KILL $$")).finish().status, SIGKILL);
    EXPECT_GT(Process("/bin/sh", shell("exit 0")).finish().peakResidentBytes, 0u);
}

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
    const Descriptor open(::dup2(STDIN_FILENO, 57));
    EXPECT_EQ(Process("/bin/sh", shell("test ! -e /proc/$$/fd/57")).finish().status, 0);
}

TEST(Process, endsWhenItIsStoppedOrForgotten) {
    const std::string stubborn = "trap '' TERM; exec sleep 60";
    const Task task;
    Process process("/bin/sh", shell(stubborn));
    const pid_t stopped = process.identifier();
    process.wait(task, 50ms);
    EXPECT_TRUE(process.isRunning());
    process.stop(task);
    EXPECT_FALSE(exists(stopped));

    pid_t forgotten;
    {
        const Process other("/bin/sh", shell(stubborn));
        forgotten = other.identifier();
        EXPECT_TRUE(exists(forgotten));
    }
    EXPECT_FALSE(exists(forgotten));
}

TEST(Task, cancellationEndsTheWaitForAProcess) {
    Task task;
    const Process process("/bin/sleep", {"60"});
    std::thread owner([&] {
        std::this_thread::sleep_for(20ms);
        task.cancel();
    });
    process.wait(task, 50s);
    owner.join();
    EXPECT_TRUE(process.isRunning());
    EXPECT_THROW(task.check(), Cancelled);
}

}  // namespace zerafin
