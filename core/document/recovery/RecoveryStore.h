#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <mutex>
#include <string_view>
#include <unordered_map>

#include "core/document/recovery/RecoveryRecord.h"
#include "platform/files/Lease.h"

namespace zerafin {

// Keeps the documents of one editing session safe from a crash, and finds those that crashed
// sessions left behind.
//
//     root/                     shared by all sessions of the user
//       SESSION/                a folder for each, named by its id
//         lease                 locked while the session lives
//         DOCUMENT.recovery     the last record of each document
//         .stage-ID             a record that is being written
//
// Calls may come from any thread and wait for one another. Failures are RecoveryError, those of
// RecoveryRecord::validate(), json::DecodingError, and std::system_error from the file system.
class RecoveryStore {
  public:
    static constexpr std::size_t maximumRecordBytes = 44'804'778;

    // Writes exactly these bytes to a new file, or throws. It must not call the store.
    using StageWriter =
        std::function<void(std::string_view bytes, const std::filesystem::path& stage)>;

    RecoveryStore(const std::filesystem::path& root, StageWriter);
    ~RecoveryStore() { shutdown(); }
    RecoveryStore(const RecoveryStore&) = delete;

    const std::filesystem::path root;
    const UUID sessionID = UUID::random();

    // True once the record is on the disk in place of the document's last one. False, and nothing
    // done, when that one or a cleared one is of the same generation or newer.
    bool checkpoint(const RecoveryRecord&);
    // The document needs no record up to this generation: it was saved, or closed for good.
    void clear(const UUID& id, std::uint64_t generation);

    // What ended sessions left behind. They belong to this store from then on.
    RecoveryInventory inventory();
    RecoveryRecord load(const RecoveryCandidate&);
    void discard(const RecoveryCandidate&);

    // Records that were not cleared stay for a later session.
    void shutdown() noexcept;

  private:
    std::filesystem::path sessionFolder(const UUID& session) const;
    std::filesystem::path recordFile(const UUID& session, const UUID& document) const;
    void requireOpen() const;
    void startSession();
    void listSession(const UUID& session, RecoveryInventory&);
    void removeEmptiedSession(const UUID& session);
    RecoveryRecord recordOf(const RecoveryCandidate&) const;

    const StageWriter writeStage;
    std::mutex mutex;
    std::unordered_map<UUID, Lease> leases;  // by session: our own and those taken over
    std::unordered_map<UUID, std::uint64_t> generations;  // by document: the last that counts
    bool isClosed = false;
};

}  // namespace zerafin
