#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/Descriptor.h"
#include "platform/files/Task.h"

namespace zerafin {

// A child that runs another program, silent and in a process group of its own, so that Ctrl-C
// reaches only its parent. It never outlives this object. The host may do with its own children and
// with the signal of their end what it likes.
class Process {
  public:
    struct End {
        int status = 0;  // the exit status, or the number of the signal that ended it
        // What it held at most. It may count memory that this process held when it started the
        // child, but never less than the child's own.
        std::uint64_t peakResidentBytes = 0;
    };

    // Throws std::system_error when the program can't be started.
    Process(const std::filesystem::path& executable, const std::vector<std::string>& arguments);
    ~Process();
    Process(const Process&) = delete;

    pid_t identifier() const { return id; }

    // Until it ends. `breach` is asked at once, every 20 ms and when the task is cancelled; its
    // first answer other than null stops the process and is the result. A stopped process gets a
    // moment to end by itself before it is killed, but none when the task is cancelled.
    const char* supervise(const Task&, const std::function<const char*()>& breach);
    // Waits for the end, however long that takes. Nothing when the host didn't leave it to us: it
    // ignores the ends of its children, or has waited for all of them.
    std::optional<End> finish();

  private:
    bool isRunning() const;
    void stop(const Task&);
    void signal(int number);

    pid_t id;
    Descriptor handle;  // readable from its end on; none if it had ended and was waited for at once
};

}  // namespace zerafin
