#include "platform/files/Process.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include <cerrno>
#include <system_error>

#include "platform/files/Files.h"

namespace zerafin {

namespace {

constexpr std::chrono::milliseconds pollInterval{20};
constexpr std::chrono::milliseconds graceTime{100};

// What the child gets: a group of its own, no output, none of our other files, and signals as they
// are by default: a host may ignore or block those that are to end the child.
class LaunchSettings {
  public:
    LaunchSettings() {
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
        posix_spawn_file_actions_adddup2(&actions, STDOUT_FILENO, STDERR_FILENO);
        posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);

        posix_spawnattr_init(&attributes);
        posix_spawnattr_setflags(
            &attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
        sigset_t signals;
        ::sigfillset(&signals);
        posix_spawnattr_setsigdefault(&attributes, &signals);
        ::sigemptyset(&signals);
        posix_spawnattr_setsigmask(&attributes, &signals);
    }
    ~LaunchSettings() {
        posix_spawnattr_destroy(&attributes);
        posix_spawn_file_actions_destroy(&actions);
    }
    LaunchSettings(const LaunchSettings&) = delete;

    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};

}  // namespace

Process::Process(const std::filesystem::path& executable,
                 const std::vector<std::string>& arguments) {
    std::vector<char*> words{const_cast<char*>(executable.c_str())};
    for (const auto& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    const LaunchSettings settings;
    const int error = ::posix_spawn(&id, executable.c_str(), &settings.actions,
                                    &settings.attributes, words.data(), environ);
    if (error != 0) throwError(error, executable);

    // At once: the host may wait for all children, or ignore their ends, and some thousand
    // processes later somebody else has that identifier.
    handle = Descriptor(static_cast<int>(::syscall(SYS_pidfd_open, id, 0)));
    if (handle.isOpen() || errno == ESRCH) return;
    const int pidfdError = errno;
    ::kill(id, SIGKILL);
    ::waitpid(id, nullptr, 0);
    throw std::system_error(pidfdError, std::generic_category(), "pidfd_open");
}

Process::~Process() {
    signal(SIGKILL);
    finish();
}

bool Process::isRunning() const {
    if (!handle.isOpen()) return false;
    pollfd end{handle.get(), POLLIN, 0};
    return ::poll(&end, 1, 0) <= 0;
}

const char* Process::supervise(const Task& task, const std::function<const char*()>& breach) {
    while (isRunning()) {
        if (const char* reason = breach()) {
            stop(task);
            return reason;
        }
        task.wait(handle, pollInterval);
    }
    return nullptr;
}

void Process::stop(const Task& task) {
    signal(SIGTERM);
    task.wait(handle, graceTime);
    signal(SIGKILL);
    finish();
}

// Reaches nobody once the child has ended.
void Process::signal(int number) {
    ::syscall(SYS_pidfd_send_signal, handle.get(), number, nullptr, 0);
}

std::optional<Process::End> Process::finish() {
    siginfo_t end{};
    rusage usage{};  // which the library's waitid() doesn't tell
    while (::syscall(SYS_waitid, P_PIDFD, handle.get(), &end, WEXITED, &usage) != 0)
        if (errno != EINTR) return std::nullopt;
    return End{.status = end.si_status,
               .peakResidentBytes = static_cast<std::uint64_t>(usage.ru_maxrss) * 1024};
}

}  // namespace zerafin
