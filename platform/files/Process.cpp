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

// What the child gets: a group of its own, no output and none of our other files.
class LaunchSettings {
  public:
    LaunchSettings() {
        posix_spawn_file_actions_init(&actions);
        posix_spawnattr_init(&attributes);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);
        posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
        posix_spawn_file_actions_adddup2(&actions, STDOUT_FILENO, STDERR_FILENO);
        posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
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

    // Until it is waited for, nobody else can get its identifier.
    handle = Descriptor(static_cast<int>(::syscall(SYS_pidfd_open, id, 0)));
    if (!handle.isOpen()) {
        const int pidfdError = errno;
        ::kill(id, SIGKILL);
        ::waitpid(id, nullptr, 0);
        throw std::system_error(pidfdError, std::generic_category(), "pidfd_open");
    }
}

Process::~Process() {
    if (id == 0) return;
    ::kill(id, SIGKILL);
    while (::waitpid(id, nullptr, 0) < 0 && errno == EINTR) {
    }
}

bool Process::isRunning() const {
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
    ::kill(id, SIGTERM);
    task.wait(handle, graceTime);
    if (isRunning()) ::kill(id, SIGKILL);
    finish();
}

Process::End Process::finish() {
    int status = 0;
    rusage usage{};
    while (::wait4(id, &status, 0, &usage) < 0)
        if (errno != EINTR) throwLastError("wait4");
    id = 0;
    return {.status = WIFSIGNALED(status) ? WTERMSIG(status) : WEXITSTATUS(status),
            .peakResidentBytes = static_cast<std::uint64_t>(usage.ru_maxrss) * 1024};
}

}  // namespace zerafin
