#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "platform/files/Descriptor.h"
#include "platform/files/Task.h"

namespace zerafin {

// A child that runs another program, silent and in a process group of its own, so that Ctrl-C
// reaches only its parent. It never outlives this object.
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
    bool isRunning() const;

    // Until it ends, the time is over or the task is cancelled.
    void wait(const Task&, std::chrono::milliseconds) const;
    // Waits for the end, however long that takes.
    End finish();
    // Asks it to end, and kills it if it still runs after a moment, or at once when the task is
    // cancelled.
    void stop(const Task&);

  private:
    pid_t id = 0;       // 0 once it has been waited for
    Descriptor handle;  // readable from its end on
};

}  // namespace zerafin
