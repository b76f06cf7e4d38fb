/*
 * Runs RecoveryStore against real folders and real processes, and checks what is on the disk as
 * well as what the calls return. The fixture's store usually plays the living session that looks
 * for remains, while further stores on the same root act as sessions that end, compete or fail.
 * What a crash leaves is imitated by folders written by hand, without a lease or with one that
 * nobody holds. Order matters within a test: an inventory takes ended sessions over, so which
 * store asks first decides which one may load, recover or discard.
 */
#include "core/document/recovery/RecoveryStore.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <cerrno>
#include <map>

#include "core/document/recovery/TestRecord.h"
#include "platform/files/TestFolder.h"

namespace zerafin {

namespace fs = std::filesystem;

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr const char* unsafeFolder = "An unsafe recovery folder was skipped and kept.";
constexpr const char* limitReached =
    "Recovery discovery reached its limit; additional copies have been kept in the recovery "
    "folder.";

// Writes the stage correctly, so that a failing writer can use it for a part of its work and spoil
// only the rest.
void writeStage(std::string_view bytes, const fs::path& stage) {
    createFile(stage, bytes);
}

// The folder is declared before the store, so the store is destroyed first and can still end its
// session in a folder that exists.
class RecoveryStoreTest : public testing::Test {
  protected:
    const fs::path& root() const { return store.root; }
    // Asks for the session's id at each call, because a checkpoint can move the session to a new
    // folder. A path kept from before may then be out of date.
    fs::path recordFile(const RecoveryStore& of, const UUID& document) const {
        return root() / of.sessionID().string() / (document.string() + ".recovery");
    }
    // A folder as an ended session leaves it.
    fs::path endedSession(const std::map<std::string, std::string>& files) const {
        // A random id serves as the name, as for a real session. Unless the files include one,
        // there is no lease, and the session counts as ended all the same.
        const std::string session = UUID::random().string();
        // Made even when there are no files, since a test also needs an empty session.
        fs::create_directories(root() / session);
        for (const auto& [name, text] : files)
            folder.write(fs::path("recovery") / session / name, text);
        return root() / session;
    }
    // The file is named by the record's own id; under another name the store reports it as
    // unreadable.
    fs::path endedSession(const RecoveryRecord& record) const {
        return endedSession({{record.id.string() + ".recovery", json::write(record)}});
    }

    const TestFolder folder;
    RecoveryStore store{folder.path() / "recovery"};
};

// Empty when nothing was thrown, so a comparison with a reason fails then too. Exceptions of
// unrelated types pass through and fail the test.
template <class Action>
std::optional<RecoveryError::Reason> refusal(Action action) {
    try {
        action();
        return {};
    } catch (const RecoveryError& error) {
        return error.reason();
    }
}

// Gives 0 when the action succeeds, which no expected error code equals.
template <class Action>
int systemFailure(Action action) {
    try {
        action();
        return 0;
    } catch (const std::system_error& error) {
        return errorCode(error);
    }
}

}  // namespace

TEST_F(RecoveryStoreTest, replacesARecordOnlyByANewerOne) {
    const UUID id = UUID::random();
    // A document without a record behaves as if its last generation were 0, so the first one that
    // can be written is 1.
    EXPECT_FALSE(store.checkpoint(testRecord(id, 0)));
    EXPECT_TRUE(store.checkpoint(testRecord(id, 5)));
    EXPECT_FALSE(store.checkpoint(testRecord(id, 5)));
    EXPECT_TRUE(store.checkpoint(testRecord(id, 6)));
    const fs::path file = recordFile(store, id);
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_EQ(fs::status(file.parent_path()).permissions(), fs::perms::owner_all);

    // The record on the disk is of generation 6, so clearing up to 5 must leave it there.
    store.clear(id, 5);
    EXPECT_TRUE(fs::exists(file));
    store.clear(id, 6);
    EXPECT_FALSE(fs::exists(file));
    // Clearing removes the file but not the memory of its generation: a late 6 would bring back a
    // document that was already saved, while 7 is a new change.
    EXPECT_FALSE(store.checkpoint(testRecord(id, 6)));
    EXPECT_TRUE(store.checkpoint(testRecord(id, 7)));
    // The two entries are the lease and the record; a forgotten stage would be a third.
    EXPECT_EQ(std::distance(fs::directory_iterator(file.parent_path()), {}), 2);
}

TEST_F(RecoveryStoreTest, keepsTheLastRecordWhenTheNextFails) {
    const UUID id = UUID::random();
    // Each writer spoils the stage in its own way. The third leaves a complete record with the
    // expected id and generation, which must fail too: the bytes have to be those handed over.
    const struct {
        const char* name;
        RecoveryStore::StageWriter write;
    } writers[] = {
        {"fails",
         [](auto bytes, const auto& stage) {
             // Leaves a partial file before the error, as a disk does that fills up while writing.
             writeStage(bytes.substr(0, 100), stage);
             throw std::system_error(ENOSPC, std::generic_category());
         }},
        {"writes less",
         [](auto bytes, const auto& stage) { writeStage(bytes.substr(0, 100), stage); }},
        {"writes something else",
         [&](auto, const auto& stage) { writeStage(json::write(testRecord(id, 2)), stage); }},
        {"writes nothing", [](auto, const auto&) {}},
        {"leaves a link",
         [&](auto bytes, const auto& stage) {
             // The link leads to exactly the right bytes, so comparing the content alone would not
             // notice it.
             folder.write("elsewhere", std::string(bytes));
             fs::create_symlink(folder.path() / "elsewhere", stage);
         }},
    };
    for (const auto& c : writers) {
        SCOPED_TRACE(c.name);
        // Captured by reference, so that one store can first write a good record, then fail, then
        // work again.
        bool isBroken = false;
        RecoveryStore other(root(), [&](auto bytes, const auto& stage) {
            isBroken ? c.write(bytes, stage) : writeStage(bytes, stage);
        });
        ASSERT_TRUE(other.checkpoint(testRecord(id, 1)));
        isBroken = true;
        EXPECT_ANY_THROW(other.checkpoint(testRecord(id, 2)));
        const fs::path file = recordFile(other, id);
        // Lease and record only: the failed stage has been removed.
        EXPECT_EQ(std::distance(fs::directory_iterator(file.parent_path()), {}), 2);
        EXPECT_EQ(json::read<RecoveryRecord>(readFile(file, 1 << 20).span()).generation, 1u);
        isBroken = false;
        // Generation 2 is accepted now, so a failed checkpoint must not count as the document's
        // last one.
        EXPECT_TRUE(other.checkpoint(testRecord(id, 2)));
    }
}

TEST_F(RecoveryStoreTest, findsWhatEndedSessionsLeft) {
    const UUID id = UUID::random();
    RecoveryCandidate found;
    {
        RecoveryStore ended(root());
        ended.checkpoint(testRecord(id, 3, "Mine"));
        EXPECT_THAT(store.inventory().candidates, IsEmpty());  // it lives

        // With the destructor, the session is ended three times; only the first may have an
        // effect.
        ended.shutdown();
        ended.shutdown();
        EXPECT_EQ(refusal([&] { ended.checkpoint(testRecord()); }), RecoveryError::closed);
        EXPECT_EQ(refusal([&] { ended.inventory(); }), RecoveryError::closed);
        // After the end this neither throws nor removes anything: the record of generation 3 is
        // found below.
        ended.clear(id, 3);
    }
    // Looking does not use a candidate up. The second round meets a session that this store has
    // already taken over.
    for (int i = 0; i < 2; ++i) {
        const auto inventory = store.inventory();
        ASSERT_EQ(inventory.candidates.size(), 1u);
        EXPECT_THAT(inventory.warnings, IsEmpty());
        found = inventory.candidates[0];
    }
    EXPECT_EQ(found.title, "Mine");
    EXPECT_EQ(found.explanation(),
              "This Zerafin Document had not been saved. Recover opens a separate unsaved copy. "
              "Its first save must use a new filename.");
    EXPECT_EQ(store.load(found).nativeData, testRecord().nativeData);

    // The fixture's store holds the session since its inventory, so a later store is neither
    // offered the record nor allowed to discard it.
    RecoveryStore late(root());
    EXPECT_THAT(late.inventory().candidates, IsEmpty());
    EXPECT_EQ(refusal([&] { late.discard(found); }), RecoveryError::stale);

    // The disk has generation 3. A candidate that says 2 describes something else than what would
    // be loaded, and is refused.
    RecoveryCandidate older = found;
    older.generation = 2;
    EXPECT_EQ(refusal([&] { store.load(older); }), RecoveryError::stale);
    store.discard(found);
    // The session is still held, so only the missing file is reported. The next inventory removes
    // the emptied folder, and from then on the same candidate is stale.
    EXPECT_EQ(systemFailure([&] { store.discard(found); }), ENOENT);
    store.inventory();
    EXPECT_FALSE(fs::exists(root() / found.sessionID.string()));
    EXPECT_EQ(refusal([&] { store.load(found); }), RecoveryError::stale);
}

TEST_F(RecoveryStoreTest, staysOpenWhenAForkedChildEnds) {
    const UUID id = UUID::random();
    // On the heap, so that the child can destroy its copy at a chosen moment.
    auto parents = std::make_unique<RecoveryStore>(root());
    const pid_t child = ::fork();
    if (child == 0) {
        // The child reports through its exit code, because a failed expectation there would not
        // reach the parent's test run.
        const bool isClosed =
            refusal([&] { parents->checkpoint(testRecord(id)); }) == RecoveryError::closed;
        parents.reset();  // as exit() does with a global one
        ::_exit(isClosed ? 0 : 1);
    }
    // Starts as a failure, in case waitpid() doesn't fill it in. Zero means a normal exit with
    // code 0; death by a signal gives another value.
    int status = -1;
    ::waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    // The child's copy has been destroyed by now, and the parent's folder must have survived that.
    EXPECT_TRUE(fs::exists(recordFile(*parents, id).parent_path()));
    EXPECT_TRUE(parents->checkpoint(testRecord(id)));
    EXPECT_THAT(store.inventory().candidates, IsEmpty());  // it lives
}

TEST_F(RecoveryStoreTest, goesOnWhateverIsDoneToItsFolder) {
    const UUID id = UUID::random();
    std::uint64_t generation = 0;
    // From a lost lease to a folder that can't be written to. After each deed the next checkpoint
    // has to succeed, if need be in a new session folder.
    const std::function<void(const fs::path& session)> deeds[] = {
        [](const auto& session) { fs::remove(session / "lease"); },
        [](const auto& session) { fs::remove_all(session); },
        [&](const auto&) { fs::remove_all(root()); },
        [](const auto& session) { fs::permissions(session, fs::perms::owner_read); },
    };
    for (const auto& deed : deeds) {
        SCOPED_TRACE(generation);
        deed(recordFile(store, id).parent_path());
        EXPECT_TRUE(store.checkpoint(testRecord(id, ++generation)));
        // Asked for again after the checkpoint, which may have changed the session's id.
        const fs::path file = recordFile(store, id);
        EXPECT_TRUE(fs::exists(file));
        EXPECT_EQ(fs::status(file.parent_path()).permissions(), fs::perms::owner_all);
        // A record left behind in an abandoned folder would be offered here as well, so this also
        // shows that no old copy remains.
        EXPECT_THAT(RecoveryStore(root()).inventory().candidates, IsEmpty());  // it is locked
    }
}

TEST_F(RecoveryStoreTest, takesItsRecordsBackFromAStoreThatThoughtItEnded) {
    // Only one of the two gets another checkpoint, to show what happens to the one that doesn't.
    const UUID changing = UUID::random(), resting = UUID::random();
    store.checkpoint(testRecord(changing));
    store.checkpoint(testRecord(resting));
    // Without its lease the living session looks ended, and the other store takes it over.
    fs::remove(recordFile(store, changing).replace_filename("lease"));
    RecoveryStore other(root());
    const auto mistaken = other.inventory().candidates;
    EXPECT_EQ(mistaken.size(), 2u);

    // This one checkpoint notices the loss and brings both records back, the resting one included.
    // The other store's candidates therefore point to files that are gone.
    EXPECT_TRUE(store.checkpoint(testRecord(changing, 2)));
    for (const auto& candidate : mistaken)
        EXPECT_EQ(systemFailure([&] { other.recover(candidate); }), ENOENT);
    EXPECT_THAT(other.inventory().candidates, IsEmpty());
    store.shutdown();
    // Two again, not three or four: the mistake has left no second copies.
    EXPECT_EQ(other.inventory().candidates.size(), 2u);
}

TEST_F(RecoveryStoreTest, makesARecoveredRecordItsOwn) {
    const RecoveryRecord record = testRecord(UUID::random(), 5);
    endedSession(record);
    endedSession(record);  // another copy of the same document
    UUID ids[2];
    {
        RecoveryStore next(root());
        const auto found = next.inventory().candidates;
        ASSERT_EQ(found.size(), 2u);
        // Both copies have the same id, and a session has one file for each id. They must come out
        // with different ones, or the second would take the place of the first.
        for (int i = 0; i < 2; ++i) {
            const RecoveryRecord recovered = next.recover(found[i]);
            EXPECT_EQ(recovered.nativeData, record.nativeData);
            // Recovering has already written the record at this generation, so the host has to
            // count on from 5: the next that is accepted is 6.
            EXPECT_FALSE(next.checkpoint(recovered));
            ids[i] = recovered.id;
        }
        EXPECT_NE(ids[0], ids[1]);
        EXPECT_THAT(next.inventory().candidates, IsEmpty());
        // Clears the first copy only. The second stays in the session and is offered once that has
        // ended.
        next.clear(ids[0], 5);
    }
    const auto left = store.inventory().candidates;  // of the one that wasn't saved
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].id, ids[1]);
}

TEST_F(RecoveryStoreTest, keepsWhatItCannotRead) {
    RecoveryRecord old = testRecord(UUID::random(), 1, "Old"), recent = testRecord();
    // The earliest date, so that this record is listed after the recent one.
    old.checkpointDate = 0;
    endedSession(recent);
    // One name for all the unreadable files, which makes their warnings equal.
    const std::string name = UUID::random().string() + ".recovery";
    // About a million arrays inside each other: a decoder that calls itself for each level without
    // a limit would run out of stack.
    const std::string deep =
        "{\"x\":" + std::string(1 << 20, '[') + std::string(1 << 20, ']') + "}";
    const fs::path damaged[] = {
        endedSession({{name, deep}}),
        endedSession({{name, json::write(old)}}),  // under another name
        endedSession({{name, json::write(old).substr(0, 500)}}),
        endedSession({{name, ""}}),
    };
    const fs::path huge = endedSession({{name, ""}});
    // One byte more than a record may have. Growing the file this way needs no such buffer in the
    // test.
    fs::resize_file(huge / name, RecoveryStore::maximumRecordBytes + 1);
    const fs::path pipe = endedSession({{"lease", ""}});
    // Opening a pipe for reading normally waits for a writer, so an inventory that did so would
    // hang here.
    ASSERT_EQ(::mkfifo((pipe / name).c_str(), 0600), 0);
    // Two stages in one session give a single warning, the foreign file gives none, and the good
    // record beside them is still offered.
    const fs::path mixed = endedSession({{old.id.string() + ".recovery", json::write(old)},
                                         {".stage-1", "half"},
                                         {".stage-2", ""},
                                         {"notes.txt", ""}});

    const auto inventory = store.inventory();
    ASSERT_EQ(inventory.candidates.size(), 2u);
    EXPECT_EQ(inventory.candidates[0].id, recent.id);
    EXPECT_EQ(inventory.candidates[1].id, old.id);
    const std::string unreadable = "An unreadable recovery copy was kept: " + name;
    // Six unreadable files: the four damaged ones, the huge one and the pipe. Their folders have
    // random names, so no order is expected.
    EXPECT_THAT(inventory.warnings,
                testing::UnorderedElementsAre(
                    unreadable, unreadable, unreadable, unreadable, unreadable, unreadable,
                    "An interrupted recovery write was kept. Only completed, validated checkpoints "
                    "can be recovered."));
    for (const auto& session : damaged) EXPECT_TRUE(fs::exists(session / name));
}

TEST_F(RecoveryStoreTest, isNotStoppedByOneBadFolder) {
    // Sorted after all the others, so that none of them may end the search.
    const RecoveryRecord record = testRecord();
    fs::rename(endedSession(record), root() / "FFFFFFFF-FFFF-4FFF-8FFF-FFFFFFFFFFFF");
    folder.write("recovery/00000000-0000-4000-8000-000000000000", "a file");
    fs::create_symlink(folder.path(), root() / "00000000-0000-4000-8000-000000000001");
    // The type is spelled out because empty braces would fit both overloads.
    fs::create_symlink("nowhere", endedSession(std::map<std::string, std::string>{}) / "lease");
    // The three warnings below are for the file, the linked folder and the linked lease. This
    // folder and the next cause none.
    fs::create_directory(root() / "notes");
    fs::create_directory(root() / "aaaaaaaa-0000-4000-8000-000000000000");
    const fs::path empty = endedSession({{"lease", ""}});

    const auto inventory = store.inventory();
    EXPECT_EQ(inventory.candidates.size(), 1u);
    EXPECT_THAT(inventory.warnings, ElementsAre(unsafeFolder, unsafeFolder, unsafeFolder));
    // With a lease and nothing else there is nothing to recover, so the inventory removes the
    // folder.
    EXPECT_FALSE(fs::exists(empty));
}

TEST_F(RecoveryStoreTest, remainsOfOldSessionsDoNotHideARecord) {
    // More than the 64 candidates that an inventory lists from as many sessions, so these remains
    // must not count towards that limit.
    for (int i = 0; i < 100; ++i) endedSession({{".stage-1", ""}});
    const std::string last = "FFFFFFFF-FFFF-4FFF-8FFF-FFFFFFFFFFFF";
    fs::rename(endedSession(testRecord()), root() / last);
    EXPECT_EQ(store.inventory().candidates.size(), 1u);
    // They were let go, so that they don't use up the files that a process may open.
    EXPECT_EQ(RecoveryStore(root()).inventory().warnings.size(), 100u);
}

TEST_F(RecoveryStoreTest, removesSessionsThatNeverStarted) {
    const fs::path halfMade = root() / ".new-1", starting = root() / ".new-2";
    folder.write("recovery/.new-1/lease", "");
    fs::create_directory(starting);
    // Set last, because creating the lease inside would have renewed the folder's time. The other
    // folder is fresh and may belong to a session that is just starting, so it must stay.
    fs::last_write_time(halfMade, fs::file_time_type::clock::now() - std::chrono::hours(25));
    store.inventory();
    EXPECT_FALSE(fs::exists(halfMade));
    EXPECT_TRUE(fs::exists(starting));
}

TEST_F(RecoveryStoreTest, listsABoundedNumber) {
    // With the one below there are 66 sessions of one record each: 64 are listed, two are left for
    // later, and one warning covers both.
    for (int i = 0; i < 65; ++i) endedSession(testRecord());
    const RecoveryRecord last = testRecord();
    const fs::path newest = root() / "FFFFFFFF-FFFF-4FFF-8FFF-FFFFFFFFFFFF";
    fs::rename(endedSession(last), newest);
    // A later time brings the folder to the front of the search although its name sorts last;
    // otherwise it could be among those left out.
    fs::last_write_time(newest, fs::file_time_type::clock::now() + std::chrono::hours(1));
    const auto inventory = store.inventory();
    EXPECT_EQ(inventory.candidates.size(), 64u);
    EXPECT_EQ(inventory.candidates[0].id, last.id);
    EXPECT_THAT(inventory.warnings, ElementsAre(limitReached));

    RecoveryStore other(folder.path() / "other");
    std::map<std::string, std::string> files;
    // One more than the 200 that are listed. Counting the map's entries makes sure that there are
    // 201 different files.
    while (files.size() < 201) {
        const RecoveryRecord record = testRecord();
        files[record.id.string() + ".recovery"] = json::write(record);
    }
    fs::rename(endedSession(files), other.root / "00000000-0000-4000-8000-000000000000");
    const fs::path older = other.root / "FFFFFFFF-FFFF-4FFF-8FFF-FFFFFFFFFFFF";
    fs::create_directory(older);
    // Puts this folder behind the full one. The search has its 200 candidates before it gets here,
    // which gives the second warning.
    fs::last_write_time(older, fs::file_time_type::clock::now() - std::chrono::hours(1));
    const auto many = other.inventory();
    EXPECT_EQ(many.candidates.size(), 200u);
    EXPECT_THAT(many.warnings,
                ElementsAre("Additional recovery copies were kept but not listed.", limitReached));
}

TEST_F(RecoveryStoreTest, needsAFolderOfItsOwn) {
    fs::create_symlink(root(), folder.path() / "link");
    folder.write("file", "");
    // With a slash at the end the system follows the link, so a check of the path as given would
    // see an ordinary folder.
    for (const char* name : {"link", "link/", "file"}) {
        SCOPED_TRACE(name);
        EXPECT_EQ(refusal([&] { RecoveryStore(folder.path() / name); }),
                  RecoveryError::unavailable);
    }
    const fs::path open = folder.path() / "open";
    fs::create_directory(open);
    // Set separately, because the process's umask limits what a new folder gets.
    fs::permissions(open, fs::perms::all);
    { RecoveryStore(open / "." / "new" / ".." / ""); }
    // A folder that exists already is closed to others too, not only one that the store creates.
    EXPECT_EQ(fs::status(open).permissions(), fs::perms::owner_all);
    // The roundabout path means the folder itself, so "new" must not have been created. The
    // session's own folder is gone as well, since it ended without records.
    EXPECT_TRUE(fs::is_empty(open));
}

}  // namespace zerafin
