#include "platform/files/Process.h"

#include <fcntl.h>
#include <poll.h>
#include <sched.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include <cerrno>
#include <climits>

#include "platform/files/Files.h"

namespace zerafin {

namespace {

constexpr std::chrono::milliseconds pollInterval{20};
constexpr std::chrono::milliseconds graceTime{100};

struct Launch {
    const char* executable;
    char* const* words;
    int silence;    // an open /dev/null
    int error = 0;  // why the program can't be started
};

// The child until it is the other program. It still shares our memory, so it only makes system
// calls. It gets a group of its own, no output, none of our other files, and signals as they are by
// default: a host may ignore or block those that are to end the child.
int runProgram(void* argument) {
    Launch& launch = *static_cast<Launch*>(argument);
    ::setpgid(0, 0);
    for (const int output : {STDOUT_FILENO, STDERR_FILENO}) {
        ::dup2(launch.silence, output);
        ::fcntl(output, F_SETFD, 0);  // where it was that number already
    }
    ::close_range(STDERR_FILENO + 1, UINT_MAX, 0);
    for (int signal = 1; signal < NSIG; ++signal) ::signal(signal, SIG_DFL);
    sigset_t none;
    ::sigemptyset(&none);
    ::sigprocmask(SIG_SETMASK, &none, nullptr);
    ::execve(launch.executable, launch.words, environ);
    launch.error = errno;
    return 1;
}

}  // namespace

// Not by posix_spawn(), which only gives an identifier. A host may wait for all children, or ignore
// their ends, and then somebody else can have that identifier before we use it.
Process::Process(const std::filesystem::path& executable,
                 const std::vector<std::string>& arguments) {
    std::vector<char*> words{const_cast<char*>(executable.c_str())};
    for (const auto& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    const Descriptor silence(::open("/dev/null", O_WRONLY | O_CLOEXEC));
    if (!silence.isOpen()) throwLastError("/dev/null");
    Launch launch{executable.c_str(), words.data(), silence.get()};

    alignas(16) std::byte stack[32 << 10];
    int pidfd = -1;
    sigset_t all, before;
    ::sigfillset(&all);
    ::pthread_sigmask(SIG_SETMASK, &all, &before);  // our handlers are not for the child
    id = ::clone(runProgram, std::end(stack), CLONE_VM | CLONE_VFORK | CLONE_PIDFD | SIGCHLD,
                 &launch, &pidfd);
    const int cloneError = errno;
    ::pthread_sigmask(SIG_SETMASK, &before, nullptr);
    if (id < 0) throwError(cloneError, executable);

    handle = Descriptor(pidfd);
    if (launch.error == 0) return;
    finish();
    throwError(launch.error, executable);
}

Process::~Process() {
    signal(SIGKILL);
    finish();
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
