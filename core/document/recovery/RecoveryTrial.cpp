// Kills sessions at every moment and looks whether what they had confirmed can be recovered, and
// once only.
//
//     RecoveryTrial [ROUNDS [FOLDER]]
//
// The folder is for the recovery root, such as one on a small disk that will be full.

#include <signal.h>
#include <sys/prctl.h>
#include <sys/ptrace.h>
#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "core/document/TestStoredSample.h"
#include "core/document/recovery/RecoveryStore.h"
#include "platform/files/Files.h"
#include "platform/files/Process.h"

namespace zerafin {

namespace {

namespace fs = std::filesystem;

constexpr const char* thisProgram = "/proc/self/exe";
constexpr std::size_t sessionsAtOnce = 8;

// What a session tells about itself. It survives the session's end in a file.
struct Progress {
    std::uint64_t lastGeneration = 0;
    std::uint64_t confirmed = 0;
    std::uint64_t refused = 0;  // how often the disk was full

    static Progress read(const fs::path& file) {
        Progress progress;
        if (!fs::exists(file)) return progress;
        const Data bytes = readFile(file, sizeof progress);
        std::memcpy(&progress, bytes.data(), bytes.size());
        return progress;
    }
    void write(const fs::path& file) const {
        writeFileAtomically(file, {reinterpret_cast<const char*>(this), sizeof *this});
    }
};

// Of another size and content in every generation.
Data document(std::uint64_t generation) {
    constexpr std::uint64_t maximumPadding = 200'000;
    return Data(StoredSample(46).text() + std::string(generation * 7919 % maximumPadding, ' '));
}

// --session ROOT DOCUMENT PROGRESS GENERATIONS
int runSession(char** words) {
    const fs::path progressFile = words[2];
    const UUID id = *UUID::parse(words[1]);
    const auto generations = std::strtoull(words[3], nullptr, 10);
    RecoveryStore store(words[0]);
    const auto takeOver = [&] {
        for (const auto& candidate : store.inventory().candidates) store.recover(candidate);
    };
    takeOver();
    Progress progress;
    for (std::uint64_t generation = 1; generation <= generations; ++generation) {
        try {
            store.checkpoint({id, generation, 0, "Trial", document(generation)});
            progress.lastGeneration = generation;
            ++progress.confirmed;
        } catch (const std::system_error&) {
            ++progress.refused;
        }
        progress.write(progressFile);
        if (generation % 16 == 0) takeOver();
    }
    return 0;
}

class Trial {
  public:
    explicit Trial(fs::path root) : root(std::move(root)) {}

    // One session at a time is stopped at each of its system calls, the only moments that matter
    // to a disk.
    void killAtSystemCalls(int step) {
        for (int calls = 0;; calls += step) {
            leaveRecord();
            startSession(2, "--traced-session");
            const bool hasEnded = !runUntilCall(calls);
            endSessions();
            recover();
            fs::remove_all(root);  // or every session would have more remains to look at
            if (hasEnded) return;
        }
    }

    // Several sessions use the same folder and are killed one after the other.
    void killAtRandom(int rounds) {
        for (int round = 0; round < rounds; ++round) {
            for (std::size_t i = 0; i < sessionsAtOnce; ++i) startSession(~0ull, "--session");
            while (!sessions.empty()) {
                std::this_thread::sleep_for(std::chrono::microseconds(random() % 200'000));
                sessions.pop_front();
            }
            endSessions();
            recover();
        }
    }

    // Whether every document came back once.
    bool report() const {
        std::printf(
            "%d sessions killed after %llu confirmed checkpoints (%llu refused): %d lost, "
            "%d offered twice\n",
            killed, confirmed, refused, lost, offeredTwice);
        return lost == 0 && offeredTwice == 0;
    }

  private:
    void leaveRecord() {
        const UUID id = UUID::random();
        RecoveryStore(root).checkpoint({id, 1, 0, "Trial", document(1)});
        Progress{1, 1}.write(progressFolder.path() / id.string());
        expected[id] = {};
    }

    void startSession(std::uint64_t generations, const char* mode) {
        const UUID id = UUID::random();
        sessions.emplace_back(
            thisProgram, std::vector<std::string>{mode, root.native(), id.string(),
                                                  (progressFolder.path() / id.string()).native(),
                                                  std::to_string(generations)});
        expected[id] = {};
    }

    // False when the session ends before.
    bool runUntilCall(int calls) {
        const pid_t id = sessions.front().identifier();
        siginfo_t event;
        // Its end is left for its owner to see.
        const auto wait = [&] { ::waitid(P_PID, id, &event, WSTOPPED | WEXITED | WNOWAIT); };
        wait();
        for (int i = 0; i < calls && event.si_code == CLD_TRAPPED; ++i) {
            ::ptrace(PTRACE_SYSCALL, id, 0, 0);
            wait();
        }
        return event.si_code == CLD_TRAPPED;
    }

    void endSessions() {
        sessions.clear();  // kills them
        for (auto& [id, progress] : expected) {
            progress = Progress::read(progressFolder.path() / id.string());
            ++killed;
            confirmed += progress.confirmed;
            refused += progress.refused;
        }
    }

    void recover() {
        RecoveryStore store(root);
        std::set<UUID> offered;
        for (const auto& candidate : store.inventory().candidates) {
            if (!offered.insert(candidate.id).second) ++offeredTwice;
            const auto known = expected.find(candidate.id);
            if (known == expected.end() || candidate.generation < known->second.lastGeneration)
                continue;
            if (store.recover(candidate).nativeData == document(candidate.generation))
                expected.erase(known);
            store.clear(candidate.id, candidate.generation);
        }
        for (const auto& [id, progress] : expected)
            if (progress.confirmed > 0) ++lost;
        expected.clear();
    }

    const fs::path root;
    const TemporaryFolder progressFolder{"zerafin-trial-"};
    std::deque<Process> sessions;
    std::map<UUID, Progress> expected;
    std::mt19937 random{std::random_device()()};
    int killed = 0, lost = 0, offeredTwice = 0;
    unsigned long long confirmed = 0, refused = 0;
};

int run(int count, char** words) {
    const std::string_view mode = count > 1 ? words[1] : "";
    if (mode == "--session" || mode == "--traced-session") {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL);
        if (mode == "--traced-session") {
            ::ptrace(PTRACE_TRACEME, 0, 0, 0);
            ::raise(SIGSTOP);
        }
        return runSession(words + 2);
    }
    const int rounds = count > 1 ? std::atoi(words[1]) : 1;
    const TemporaryFolder folder("zerafin-recovery-");
    Trial trial((count > 2 ? fs::path(words[2]) : folder.path()) / "recovery");
    trial.killAtSystemCalls(rounds > 1 ? 1 : 20);
    trial.killAtRandom(rounds);
    return trial.report() ? 0 : 1;
}

}  // namespace

}  // namespace zerafin

int main(int count, char** words) {
    return zerafin::run(count, words);
}
