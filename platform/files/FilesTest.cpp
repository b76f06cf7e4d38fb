/*
 * Tests reading, saving, moving and resolving on real files in a fresh TestFolder. failureOf()
 * turns an exception into its number, so that one comparison covers success (0) as well as an
 * expected errno. Two helpers change what the system allows: OrdinaryUser gives up root's rights
 * for a scope, and runWithoutRenameat2() makes one system call fail for a thread. They let the
 * tests show the same behaviour for root and for file systems that do support that call.
 */
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>

#include <cerrno>
#include <functional>
#include <thread>

#include "platform/files/TestFolder.h"

namespace zerafin {

namespace fs = std::filesystem;

namespace {

int failureOf(const std::function<void()>& action) {
    try {
        action();
        return 0;
    } catch (const std::exception& error) {
        return errorCode(error);
    }
}

// Root may write everything, so for a while this is somebody else.
class OrdinaryUser {
  public:
    // The folder is handed over too, so that its own permissions don't stand in the way and those
    // of the file decide.
    explicit OrdinaryUser(const fs::path& ownFolder) {
        if (before != 0) return;
        EXPECT_EQ(::chown(ownFolder.c_str(), nobody, nobody), 0);
        // The group goes first, because without user 0 the process may no longer change it. For
        // the same reason the destructor takes back the user first.
        EXPECT_EQ(::setegid(nobody), 0);
        EXPECT_EQ(::seteuid(nobody), 0);
    }
    ~OrdinaryUser() {
        if (before != 0) return;
        EXPECT_EQ(::seteuid(0), 0);
        EXPECT_EQ(::setegid(0), 0);
    }

  private:
    static constexpr int nobody = 65534;
    // Set before the constructor's body runs. Unless it is 0, constructor and destructor change
    // nothing.
    const uid_t before = ::geteuid();
};

// As on a file system that knows no renaming but the one that replaces.
void runWithoutRenameat2(const std::function<void()>& action) {
    // Loads the number of the system call. For renameat2 the jump skips nothing and the call fails
    // with EINVAL; for others it skips one instruction and reaches the one that allows the call.
    sock_filter program[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_renameat2, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EINVAL),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter{std::size(program), program};
    // The filter lasts as long as its thread.
    std::jthread([&] {
        // Without this flag, installing a filter takes privileges. A failed assertion leaves the
        // thread's function, so the action doesn't run unfiltered. The temporary thread is joined
        // at the end of its statement, which keeps the captured references valid.
        ASSERT_EQ(::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
        ASSERT_EQ(::prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter), 0);
        action();
    });
}

}  // namespace

TEST(ReadFile, takesOnlyRegularFilesWithinTheLimit) {
    const TestFolder folder;
    // A file name is just bytes: 0xff occurs in no valid UTF-8, yet the path must work.
    const fs::path file = folder.write("\xff.pdf", "12345");
    fs::create_symlink(file, folder.path() / "link");
    ::mkfifo((folder.path() / "pipe").c_str(), 0600);

    const struct {
        fs::path path;
        std::size_t limit;
        Links links;
        int failure;
    } cases[] = {
        {file, 5, Links::refuse, 0},
        {file, 4, Links::follow, EFBIG},
        {folder.path() / "link", 5, Links::follow, 0},
        {folder.path() / "link", 5, Links::refuse, ELOOP},
        {folder.path() / "missing", 5, Links::follow, ENOENT},
        {folder.path() / "pipe", 5, Links::follow, EINVAL},
        {folder.path(), 5, Links::follow, EISDIR},
        {"/dev/zero", 5, Links::follow, EINVAL},
        {"/proc/self/maps", 100, Links::follow, EFBIG},  // announces no size
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path);
        // Where reading throws, the inner comparison isn't reached; where the expected failure is
        // 0, it checks the content as well.
        EXPECT_EQ(failureOf([&] { EXPECT_EQ(readFile(c.path, c.limit, c.links).view(), "12345"); }),
                  c.failure);
    }
    // Under a higher limit the same file is read whole, though the buffer starts with one byte.
    EXPECT_GT(readFile("/proc/self/maps", 1 << 20).size(), 100u);
}

TEST(SaveFile, replacesNoFileThatTheUserMayNotWrite) {
    const TestFolder folder;
    const fs::path file = folder.write("file", "old");
    // Neither the owner nor others may write. Run by root, the test becomes one of the others
    // below; run by anyone else, it stays the owner.
    fs::permissions(file, fs::perms::owner_read | fs::perms::others_read);
    {
        const OrdinaryUser user(folder.path());
        EXPECT_EQ(failureOf([&] { saveFile(file, "new"); }), EACCES);
    }
    EXPECT_EQ(readFile(file, 10).view(), "old");
}

TEST(SaveFile, keepsTheAccessList) {
    const TestFolder folder;
    const fs::path listed = folder.write("listed", "old"), plain = folder.write("plain", "old");
    constexpr std::string_view name = "system.posix_acl_access";
    // Version 2: owner rw, user 1234 rw, group none, mask rw, others none.
    constexpr std::string_view list(
        "\2\0\0\0\1\0\6\0\xff\xff\xff\xff\2\0\6\0\xd2\4\0\0\4\0\0\0\xff\xff\xff\xff"
        "\x10\0\6\0\xff\xff\xff\xff\x20\0\0\0\xff\xff\xff\xff",
        44);
    // The list contains zero bytes, so its length has to come from the view and can't be found by
    // looking for a terminator.
    const auto set = [&](const fs::path& path, const char* name) {
        return ::setxattr(path.c_str(), name, list.data(), list.size(), 0);
    };
    if (set(listed, name.data()) != 0) GTEST_SKIP() << "This file system has no access lists.";
    // Set only after both files were made: `plain` has no list, but a file created here from now
    // on inherits one.
    ASSERT_EQ(set(folder.path(), "system.posix_acl_default"), 0);  // for new files in it

    const auto listOf = [&](const fs::path& path) {
        char bytes[100];
        // Without a list the result is -1, which becomes an empty string.
        const ssize_t size = ::getxattr(path.c_str(), name.data(), bytes, sizeof bytes);
        return std::string(bytes, std::max<ssize_t>(size, 0));
    };
    saveFile(listed, "new");
    saveFile(plain, "new");
    EXPECT_EQ(listOf(listed), list);
    // A replacement that kept what it inherited from the folder would show a list here.
    EXPECT_EQ(listOf(plain), "");
}

TEST(ResolvedPath, followsLinksToWhatIsNotThereYet) {
    const TestFolder folder;
    // The temporary folder may itself lie behind a link, while the expected paths must contain
    // none.
    const fs::path root = fs::canonical(folder.path());
    fs::create_symlink(".", root / "here");
    fs::create_symlink("here/missing", root / "dangling");
    fs::create_symlink("loop", root / "loop");
    const struct {
        const char *path, *resolved;
    } cases[] = {
        {"here/here/new/../a", "a"}, {"dangling", "missing"}, {"tmp/", "tmp"}, {"loop", "loop"}};
    // "here" leads back to the root, so "here/here/new/../a" becomes "new/../a" and then "a".
    // "dangling" takes two rounds: first to "here/missing", then to "missing". "loop" has no end
    // and comes back as it was.
    for (const auto& c : cases) EXPECT_EQ(resolvedPath(root / c.path), root / c.resolved);
    EXPECT_TRUE(resolvedPath("relative").is_absolute());
}

TEST(MoveToFreeName, replacesNothingOnAnyFileSystem) {
    const auto moveAll = [] {
        const TestFolder folder;
        const fs::path taken = folder.write("taken", "old"), full = folder.path() / "full";
        folder.write("full/file", "old");
        const fs::path file = folder.write("file", "new"), made = folder.path() / "made";
        folder.write("made/file", "new");

        // A plain rename() would silently replace `taken` with `file` and refuse the other three
        // pairs for reasons of its own. Here all four must give the same answer and leave both
        // sides in place for the moves below.
        for (const fs::path& from : {file, made})
            for (const fs::path& to : {taken, full})
                EXPECT_EQ(failureOf([&] { moveToFreeName(from, to); }), EEXIST);
        EXPECT_EQ(readFile(taken, 10).view(), "old");
        EXPECT_EQ(readFile(full / "file", 10).view(), "old");

        moveToFreeName(file, folder.path() / "free");
        moveToFreeName(made, folder.path() / "freeFolder");
        EXPECT_EQ(readFile(folder.path() / "free", 10).view(), "new");
        EXPECT_EQ(readFile(folder.path() / "freeFolder" / "file", 10).view(), "new");
        EXPECT_FALSE(fs::exists(file) || fs::exists(made));
    };
    moveAll();
    // Repeats everything in a new folder; the results must be the same without that system call.
    runWithoutRenameat2(moveAll);
}

TEST(WriteFileAtomically, replacesTheContentAndNothingElse) {
    const TestFolder folder;
    const fs::path file = folder.path() / "file", link = folder.path() / "link";
    writeFileAtomically(file, "old");
    // Differs from what a new file usually gets, so that a replacement with default permissions
    // would be noticed.
    fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write);
    fs::create_symlink("file", link);
    writeFileAtomically(link, "new");

    EXPECT_EQ(readFile(file, 10).view(), "new");
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);

    // For root, renaming over the device could succeed, so it has to be refused for not being a
    // regular file.
    EXPECT_EQ(failureOf([] { writeFileAtomically("/dev/null", "x"); }), EINVAL);
    EXPECT_EQ(failureOf([&] { writeFileAtomically(folder.path() / "no" / "file", "x"); }), ENOENT);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}),
              3);  // and the temporary one
}

}  // namespace zerafin
