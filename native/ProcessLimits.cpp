#include "native/ProcessLimits.h"

#include <signal.h>
#include <sys/resource.h>
#include <time.h>
#include <unistd.h>

#include <cstdio>
#include <utility>

namespace zerafin {

namespace {

// At the soft limit of processor time the process gets a signal, a second later it is killed.
void limitProcess(rlim_t processorSeconds, rlim_t fileBytes) {
    const rlimit time{processorSeconds, processorSeconds + 1};
    const rlimit size{fileBytes, fileBytes};
    ::setrlimit(RLIMIT_CPU, &time);
    ::setrlimit(RLIMIT_FSIZE, &size);
}

}  // namespace

void zi_limit_worker() {
    limitProcess(8, 1 << 20);
}
void zi_limit_import_worker() {
    limitProcess(15, 48 << 20);
}

// Only the system knows, and asking it takes longer than many a step of drawing. So a thread asks
// when another clock has moved on, which is there to be read.
double zi_processor_seconds() {
    thread_local timespec asked{-1, 0};
    thread_local double seconds;
    timespec now{};
    ::clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
    if (now.tv_sec != asked.tv_sec || now.tv_nsec != asked.tv_nsec) {
        asked = now;
        timespec time{};
        ::clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        seconds = static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
    }
    return seconds;
}

void zi_at_processor_seconds(int seconds, std::function<void()> work) {
    sigevent event{};
    event.sigev_notify = SIGEV_THREAD;
    event.sigev_value.sival_ptr =
        new std::function<void()>(std::move(work));  // for the process's life
    event.sigev_notify_function = [](sigval value) {
        (*static_cast<std::function<void()>*>(value.sival_ptr))();
    };
    timer_t timer;
    itimerspec time{};
    time.it_value.tv_sec = seconds;
    if (::timer_create(CLOCK_PROCESS_CPUTIME_ID, &event, &timer) == 0)
        ::timer_settime(timer, TIMER_ABSTIME, &time, nullptr);
}

std::uint64_t zi_resident_bytes(std::int32_t process) {
    char name[32];
    std::snprintf(name, sizeof name, "/proc/%d/statm", process);
    std::FILE* file = std::fopen(name, "re");
    if (!file) return 0;
    unsigned long long total = 0, resident = 0;
    if (std::fscanf(file, "%llu %llu", &total, &resident) != 2) resident = 0;
    std::fclose(file);
    return resident * static_cast<std::uint64_t>(::sysconf(_SC_PAGESIZE));
}

}  // namespace zerafin
