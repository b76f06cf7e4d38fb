/*
 * Keeps recovery records on disk, in one folder for each session, and hands those of ended
 * sessions to later ones. A session holds a lease in its folder while it lives; a store that can
 * take the lease of another folder knows that its session has ended. Checkpoints are written to a
 * stage file, read back and then renamed over the record. The inventory takes the leases of ended
 * sessions and keeps them, and recover, load and discard work only on sessions whose lease is
 * held. One mutex guards the own session and one the leases of the others; isClosed is written
 * under both, so either is enough to read it.
 */
#include "core/document/recovery/RecoveryStore.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <ranges>
#include <string>
#include <system_error>
#include <vector>

#include "platform/files/Files.h"

namespace zerafin {

namespace fs = std::filesystem;

namespace {

using enum RecoveryError::Reason;

// Only sessions that gave at least one candidate count towards this.
constexpr std::size_t maximumSessions = 64;
constexpr std::size_t maximumCandidates = 200;
// Looked at between sessions and between records, so one slow file can overrun it.
constexpr std::chrono::seconds inventoryTime{5};
constexpr std::chrono::hours startTime{24};  // more than any session takes to start

constexpr std::string_view leaseName = "lease";
constexpr std::string_view recordExtension = ".recovery";
// For a path, a name whose only dot comes first has no extension, so a stage is not taken for a
// record.
constexpr std::string_view stagePrefix = ".stage-";
// Such a name is no UUID, so a folder in preparation is not taken for a session.
constexpr std::string_view preparationPrefix = ".new-";

// Throws if the folder cannot be read. Sorting makes the result independent of the order in which
// the file system lists its entries.
std::vector<std::string> sortedNames(const fs::path& folder) {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder))
        names.push_back(entry.path().filename().native());
    std::ranges::sort(names);
    return names;
}

// True for an empty folder too. An interrupted stage counts as something, so its folder stays.
bool holdsNothing(const std::vector<std::string>& names) {
    return std::ranges::all_of(names, [](const auto& name) { return name == leaseName; });
}

// Does not follow links: a link to a folder is refused.
bool isRealFolder(const fs::path& path) {
    return fs::is_directory(fs::symlink_status(path));
}

// The name must be spelled just as the UUID is written. Otherwise sessionFolder would lead from
// the UUID to a different folder than the one that was found.
std::optional<UUID> sessionNamed(const std::string& name) {
    const auto id = UUID::parse(name);
    return id && id->string() == name ? id : std::nullopt;
}

void createStage(std::string_view bytes, const fs::path& stage) {
    createFile(stage, bytes);
}

// What is too large, a folder or a link can never be a record and becomes invalid. Other errors,
// such as a missing file, stay system errors.
Data readRecordFile(const fs::path& file) {
    try {
        return readFile(file, RecoveryStore::maximumRecordBytes, Links::refuse);
    } catch (const std::system_error& error) {
        const int code = error.code().value();
        if (code == EFBIG || code == EISDIR || code == EINVAL || code == ELOOP)
            throw RecoveryError(invalid);
        throw;
    }
}

RecoveryRecord readRecord(const fs::path& file) {
    const auto record = json::read<RecoveryRecord>(readRecordFile(file).span());
    record.validate();
    return record;
}

void removeIfPossible(const fs::path& file) noexcept {
    std::error_code ignored;
    fs::remove(file, ignored);
}

// Of a session, unless it holds anything else. Its lease must be given back before: some file
// systems keep a removed file in its folder for as long as it is open.
void removeEmptied(const fs::path& folder) noexcept {
    removeIfPossible(folder / leaseName);
    removeIfPossible(folder);
}

// A folder of ours that somebody closed, or made read-only.
void makeAccessible(const fs::path& folder) noexcept {
    std::error_code ignored;  // whoever needs the folder finds out
    fs::permissions(folder, fs::perms::owner_all,
                    fs::perm_options::replace | fs::perm_options::nofollow, ignored);
}

// What sessions left that were killed while they started.
void removeHalfMadeSessions(const fs::path& root) {
    for (const auto& name : sortedNames(root)) {
        if (!name.starts_with(preparationPrefix)) continue;
        std::error_code vanished;
        const auto made = fs::last_write_time(root / name, vanished);
        // A young folder may belong to a store that is starting right now. One last changed 23
        // hours ago is left alone, one of 25 hours ago is removed.
        if (!vanished && made < fs::file_time_type::clock::now() - startTime)
            removeEmptied(root / name);
    }
}

}  // namespace

// Appending an empty name and taking the parent removes a trailing slash after normalizing:
// /a/b/../c and /a/c/ both become /a/c. With the slash, a link at the root would be followed and
// not be recognized as one.
RecoveryStore::RecoveryStore(const fs::path& root, StageWriter writeStage)
    : root(fs::absolute(root / "").lexically_normal().parent_path()),
      writeStage(writeStage ? std::move(writeStage) : createStage) {
    startSession();
}

// The folder gets its name only when it is locked: until then, other stores would take it for one
// of an ended session.
void RecoveryStore::startSession() {
    createPrivateFolder(root);
    // Something may have been at this path before, such as a link to elsewhere.
    if (!isRealFolder(root)) throw RecoveryError(unavailable);
    fs::permissions(root, fs::perms::owner_all);
    const UUID id = UUID::random();
    const fs::path preparation = root / (std::string(preparationPrefix) + id.string());
    createPrivateFolder(preparation);
    try {
        auto lease = Lease::take(preparation / leaseName);
        if (!lease) throw RecoveryError(unavailable);
        moveToFreeName(preparation, sessionFolder(id));
        synchronize(root);
        // The members change only after everything else worked, so a failed start leaves the
        // previous session in place. Replacing the old lease also gives it back, which holdSession
        // needs before it removes the old folder.
        ownLease.emplace(std::move(*lease));
        ownID = id;
    } catch (const std::exception&) {
        // The local lease was released when the exception left the try block, so the folder can be
        // removed now.
        removeEmptied(preparation);
        throw RecoveryError(unavailable);
    }
}

// Programs that clean up may have removed the folder, or only its lease. Then another store may
// have taken the session for an ended one, so it goes on in a new folder, with its records.
void RecoveryStore::holdSession() {
    // Must be taken before startSession, which changes ownID.
    const fs::path folder = sessionFolder(ownID);
    makeAccessible(root);
    makeAccessible(folder);
    if (ownLease->isStillAt(folder / leaseName)) return ownLease->renew();
    startSession();
    // If the old folder is gone there is nothing to move.
    if (!isRealFolder(folder)) return;
    for (const auto& name : sortedNames(folder)) {
        std::error_code taken;  // by the other store
        // A record that cannot be moved is skipped, and the others still are.
        if (fs::path(name).extension() == recordExtension)
            fs::rename(folder / name, sessionFolder(ownID) / name, taken);
    }
    removeEmptied(folder);
}

// Returns false for a generation that is not newer than the last one written or cleared. After 5,
// another 5 is ignored and 6 is written, so a checkpoint that arrives late cannot bring back a
// cleared document.
bool RecoveryStore::checkpoint(const RecoveryRecord& record) {
    const auto lock = locked(ownSession);
    requireOpen();
    const auto last = generations.find(record.id);
    if (record.generation <= (last == generations.end() ? 0 : last->second)) return false;
    write(record);
    return true;
}

// Replaces the record of the same document. The caller must hold ownSession and decide about the
// order of generations, which is not checked here.
void RecoveryStore::write(const RecoveryRecord& record) {
    record.validate();
    const std::string bytes = json::write(record);
    if (bytes.size() > maximumRecordBytes) throw RecoveryError(invalid);
    // Comes after the checks, so that a bad record leaves the disk alone, and before any path is
    // built, since the session may move to a new folder.
    holdSession();

    const fs::path folder = sessionFolder(ownID);
    const fs::path stage = folder / (std::string(stagePrefix) + UUID::random().string());
    try {
        writeStage(bytes, stage);
        // Reads the stage back, so that a short or altered write is found while the previous
        // record is still in place.
        if (readRecordFile(stage).view() != bytes) throw RecoveryError(invalid);
        fs::permissions(stage, fs::perms::owner_read | fs::perms::owner_write);
        synchronize(stage);
        // Renaming within one folder swaps the record in one step: a crash leaves either the old
        // or the new one, not a part.
        if (std::rename(stage.c_str(), recordFile(ownID, record.id).c_str()) != 0)
            throw RecoveryError(unavailable);
    } catch (...) {
        removeIfPossible(stage);
        throw;
    }
    synchronize(folder);
    // Noted only after success, so a failed generation can be tried again.
    generations[record.id] = record.generation;
}

// Does nothing in a forked child or after shutdown, where checkpoint throws.
void RecoveryStore::clear(const UUID& id, std::uint64_t generation) {
    if (isForked()) return;
    const auto lock = locked(ownSession);
    if (isClosed) return;
    // An unknown document gets an entry here, starting at 0. Earlier checkpoints of it are then
    // refused, and recover treats its id as used.
    auto& last = generations[id];
    // A newer checkpoint outlives the clearing of an older state: with 7 written, clearing 6 does
    // nothing and clearing 7 removes the file.
    if (generation < last) return;
    last = generation;
    holdSession();
    fs::remove(recordFile(ownID, id));
}

RecoveryInventory RecoveryStore::inventory() {
    // Takes and releases ownSession before the other lock is requested, so checkpoints need not
    // wait while the inventory reads files.
    const UUID own = sessionID();
    const auto lock = locked(endedSessions);
    requireOpen();
    makeAccessible(root);
    removeHalfMadeSessions(root);
    const auto end = std::chrono::steady_clock::now() + inventoryTime;
    RecoveryInventory found;
    std::size_t sessions = 0;
    for (const UUID& session : sessionsExcept(own)) {
        if (sessions == maximumSessions || found.candidates.size() == maximumCandidates ||
            std::chrono::steady_clock::now() >= end) {
            found.warnings.emplace_back(
                "Recovery discovery reached its limit; additional copies have been kept in the "
                "recovery folder.");
            break;
        }
        const std::size_t before = found.candidates.size();
        try {
            // One folder that fails gives a warning and does not end the search.
            listSession(session, found, end);
        } catch (const std::system_error&) {
            found.warnings.emplace_back("An unsafe recovery folder was skipped and kept.");
        }
        // Only sessions that left something to recover count and stay ours. Remains of others must
        // not hide them, nor use up the files that this process may open.
        if (found.candidates.size() > before)
            ++sessions;
        else
            leases.erase(session);
    }
    std::ranges::stable_sort(found.candidates, std::greater(), &RecoveryCandidate::date);
    return found;
}

// The last active first: a limit of the inventory shall not hide the crash of a moment ago.
std::vector<UUID> RecoveryStore::sessionsExcept(const UUID& own) const {
    std::vector<std::pair<fs::file_time_type, UUID>> found;
    for (const auto& name : sortedNames(root)) {
        const auto session = sessionNamed(name);
        std::error_code vanished;
        // If the folder vanished meanwhile, its time is the smallest there is, and it is sorted to
        // the end.
        if (session && *session != own)
            found.emplace_back(fs::last_write_time(root / name, vanished), *session);
    }
    std::ranges::stable_sort(found, std::greater(), [](const auto& entry) { return entry.first; });
    const auto sessions = found | std::views::values;
    return {sessions.begin(), sessions.end()};
}

void RecoveryStore::listSession(const UUID& session, RecoveryInventory& found,
                                std::chrono::steady_clock::time_point end) {
    const fs::path folder = sessionFolder(session);
    // Thrown as a system error so that the inventory turns it into its warning about the folder.
    if (!isRealFolder(folder)) throw std::system_error(ENOTDIR, std::generic_category());
    // A session listed before is still ours, and its lease need not be taken again.
    if (!leases.contains(session)) {
        makeAccessible(folder);
        auto lease = Lease::take(folder / leaseName);
        if (!lease) return;  // the session lives
        leases.emplace(session, std::move(*lease));
    }

    const auto names = sortedNames(folder);
    if (holdsNothing(names)) {
        // The lease goes first, for the reason given at removeEmptied.
        leases.erase(session);
        return removeEmptied(folder);
    }
    if (std::ranges::any_of(names, [](const auto& name) { return name.starts_with(stagePrefix); }))
        found.warnings.emplace_back(
            "An interrupted recovery write was kept. Only completed, validated checkpoints can be "
            "recovered.");
    for (const auto& name : names) {
        if (fs::path(name).extension() != recordExtension) continue;
        if (found.candidates.size() == maximumCandidates ||
            std::chrono::steady_clock::now() >= end) {
            found.warnings.emplace_back("Additional recovery copies were kept but not listed.");
            break;
        }
        try {
            const RecoveryRecord record = readRecord(folder / name);
            // The name must match the id inside, because recover and discard find the file by that
            // id.
            if (recordFile(session, record.id) != folder / name) throw RecoveryError(invalid);
            found.candidates.push_back(
                {.sessionID = session,
                 .id = record.id,
                 .title = record.title,
                 .date = record.checkpointDate,
                 .source = record.source,
                 .generation = record.generation,
                 .diskState = record.source ? record.source->currentState()
                                            : "This Zerafin Document had not been saved."});
        } catch (const std::exception&) {
            // A bad copy does not keep the others of its session from being listed.
            found.warnings.push_back("An unreadable recovery copy was kept: " + name);
        }
    }
}

// Takes the record over into this session and returns it. Callers must go on with the returned id,
// which may differ from the candidate's.
RecoveryRecord RecoveryStore::recover(const RecoveryCandidate& candidate) {
    const auto lock = locked(ownSession, endedSessions);
    RecoveryRecord record = recordOf(candidate);
    const fs::path left = recordFile(candidate.sessionID, record.id);
    if (generations.contains(record.id)) {
        // This session had a document of that id already.
        record.id = UUID::random();
        // The new copy is complete before the old one is removed, so a crash in between leaves two
        // and not none.
        write(record);
        fs::remove(left);
    } else {
        // At once, so that a crash neither loses nor doubles it.
        holdSession();
        // A rename is enough here, since the id and therefore the content stay the same.
        fs::rename(left, recordFile(ownID, record.id));
        generations[record.id] = record.generation;
    }
    return record;
}

RecoveryRecord RecoveryStore::load(const RecoveryCandidate& candidate) {
    const auto lock = locked(endedSessions);
    return recordOf(candidate);
}

void RecoveryStore::discard(const RecoveryCandidate& candidate) {
    const auto lock = locked(endedSessions);
    // Called for its checks alone: it throws before anything is removed if the lease is not held
    // or the record is another one by now.
    recordOf(candidate);
    fs::remove(recordFile(candidate.sessionID, candidate.id));
}

// Reads the file again, because it may have changed since it was listed. The caller must hold
// endedSessions. A missing lease or another generation means that the list is out of date.
RecoveryRecord RecoveryStore::recordOf(const RecoveryCandidate& candidate) const {
    if (!leases.contains(candidate.sessionID)) throw RecoveryError(stale);
    RecoveryRecord record = readRecord(recordFile(candidate.sessionID, candidate.id));
    if (record.id != candidate.id || record.generation != candidate.generation)
        throw RecoveryError(stale);
    return record;
}

void RecoveryStore::shutdown() noexcept {
    if (isForked()) return;
    const auto lock = locked(ownSession, endedSessions);
    isClosed = true;
    // The own folder joins the others, so that one loop deals with all of them. Folders with
    // records stay for a later session to find.
    if (ownLease) leases.emplace(ownID, std::move(*ownLease));
    ownLease.reset();
    std::vector<fs::path> emptied;
    for (const auto& [session, lease] : leases) {
        try {
            const fs::path folder = sessionFolder(session);
            if (holdsNothing(sortedNames(folder))) emptied.push_back(folder);
        } catch (const std::exception&) {
            // A later session will look at the folder again.
        }
    }
    // The folders were examined while their leases were held, but can be removed only after these
    // are given back.
    leases.clear();
    std::ranges::for_each(emptied, removeEmptied);
}

// A lock that another thread held during a fork stays closed in the child, for ever.
template <class... Mutexes>
std::scoped_lock<Mutexes...> RecoveryStore::locked(Mutexes&... mutexes) const {
    // Checked before a mutex is touched, since waiting for one could block the child for good.
    if (isForked()) throw RecoveryError(closed);
    // Several mutexes are locked together without risk of deadlock, whatever their order. The lock
    // cannot be moved, so it has to be made in the return statement itself.
    return std::scoped_lock<Mutexes...>(mutexes...);
}

// The caller must hold one of the two mutexes.
void RecoveryStore::requireOpen() const {
    if (isClosed) throw RecoveryError(closed);
}

// Returns a copy, because holdSession can change the id later.
UUID RecoveryStore::sessionID() const {
    const auto lock = locked(ownSession);
    return ownID;
}

fs::path RecoveryStore::sessionFolder(const UUID& session) const {
    return root / session.string();
}

fs::path RecoveryStore::recordFile(const UUID& session, const UUID& document) const {
    return sessionFolder(session) / (document.string() + std::string(recordExtension));
}

}  // namespace zerafin
