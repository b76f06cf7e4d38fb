#pragma once

#include <sys/types.h>
#include <unistd.h>

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/document/recovery/RecoveryRecord.h"
#include "platform/files/Lease.h"

namespace zerafin {

// Keeps a host's open documents safe from a crash, and finds those that crashes left behind.
//
// A host makes one store when it starts, in a folder of its own that all its processes share:
//
//     RecoveryStore store(stateFolder / "recovery");
//     for (const auto& candidate : store.inventory().candidates) {
//         // Ask the user, showing candidate.title and candidate.explanation().
//         if (isWanted) openUnsaved(store.recover(candidate));
//         if (isUnwanted) store.discard(candidate);  // otherwise a later start offers it again
//     }
//
// Each open document has an id, made when it is opened, and a generation that the host counts up
// whenever it takes the document, a few seconds after a change. The session's thread only does
// that, which takes no time; another one encodes and writes:
//
//     [&store, id, generation = ++generation, revision = session.revision(), title, source,
//      file = session.documentFile()] {
//         store.checkpoint({id, generation, revision, title,
//                           NativeDocumentFormat::encodeForSaving(file), source});
//     }
//     store.clear(id, generation);  // saved as it is, or closed for good
//
// Any thread may call, and should be one that can wait: a checkpoint waits for the disk, an
// inventory reads for several seconds if there is much to read. No checkpoint waits for that.
//
// Several processes may run at once. What a crash left is offered to one of them: the first that
// asks, until it ends. What belongs to a living one is never offered. In a forked child the store
// is closed, and its end there does nothing.
//
// Failures are RecoveryError, those of RecoveryRecord::validate(), json::DecodingError, and
// std::system_error from the file system, such as a full disk. The last good record stays then.
class RecoveryStore {
  public:
    static constexpr std::size_t maximumRecordBytes = 44'804'778;

    // Writes exactly these bytes to a new file, or throws. It must not call the store.
    using StageWriter =
        std::function<void(std::string_view bytes, const std::filesystem::path& stage)>;

    // Creates the folder, for this user alone. Without a writer, createFile() does it.
    explicit RecoveryStore(const std::filesystem::path& root, StageWriter = {});
    ~RecoveryStore() { shutdown(); }
    RecoveryStore(const RecoveryStore&) = delete;

    const std::filesystem::path root;
    // The name of the session's folder. It gets a new one when somebody has cleaned up there.
    UUID sessionID() const;

    // True once the record is on the disk in place of the document's last one. False, and nothing
    // done, when that one or a cleared one is of the same generation or newer: checkpoints that
    // come late do no harm.
    bool checkpoint(const RecoveryRecord&);
    // The document needs no record up to this generation: it was saved, or closed for good. Only
    // for documents of this session, recovered ones included.
    void clear(const UUID& id, std::uint64_t generation);

    // What ended sessions left behind.
    RecoveryInventory inventory();
    // Makes the record one of this session: after another crash it is offered again, and clear()
    // removes it. The host goes on with its id and generation. It opens the document as an unsaved
    // one and never saves it over an existing file, which may be newer.
    RecoveryRecord recover(const RecoveryCandidate&);
    // Only shows what a candidate contains. It stays, and is offered again.
    RecoveryRecord load(const RecoveryCandidate&);
    void discard(const RecoveryCandidate&);

    // At the end of the process. Records that were not cleared stay for a later session.
    void shutdown() noexcept;

  private:
    //     root/
    //       SESSION/              a folder for each, named by its id
    //         lease               locked while the session lives
    //         DOCUMENT.recovery   the last record of each document
    //         .stage-ID           a record that is being written
    //       .new-SESSION/         a session that is starting
    std::filesystem::path sessionFolder(const UUID& session) const;
    std::filesystem::path recordFile(const UUID& session, const UUID& document) const;
    bool isForked() const { return ::getpid() != process; }
    template <class... Mutexes>
    std::scoped_lock<Mutexes...> locked(Mutexes&...) const;
    void requireOpen() const;
    void startSession();
    void holdSession();
    void write(const RecoveryRecord&);
    std::vector<UUID> sessionsExcept(const UUID& own) const;
    void listSession(const UUID& session, RecoveryInventory&,
                     std::chrono::steady_clock::time_point end);
    RecoveryRecord recordOf(const RecoveryCandidate&) const;

    const pid_t process = ::getpid();
    const StageWriter writeStage;
    // Two locks, so that no checkpoint waits for an inventory. Whoever needs both takes them
    // together.
    mutable std::mutex ownSession;
    UUID ownID;
    std::unordered_map<UUID, std::uint64_t> generations;  // by document: the last that counts
    std::optional<Lease> ownLease;
    std::mutex endedSessions;
    std::unordered_map<UUID, Lease> leases;  // by session: those taken over
    bool isClosed = false;                   // changes under both locks
};

}  // namespace zerafin
