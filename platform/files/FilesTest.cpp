#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cerrno>
#include <functional>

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

}  // namespace

TEST(ReadFile, takesOnlyRegularFilesWithinTheLimit) {
    const TestFolder folder;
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
        EXPECT_EQ(failureOf([&] { EXPECT_EQ(readFile(c.path, c.limit, c.links).view(), "12345"); }),
                  c.failure);
    }
    EXPECT_GT(readFile("/proc/self/maps", 1 << 20).size(), 100u);
}

TEST(WriteFileAtomically, replacesTheContentAndNothingElse) {
    const TestFolder folder;
    const fs::path file = folder.path() / "file", link = folder.path() / "link";
    writeFileAtomically(file, "old");
    fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write);
    fs::create_symlink("file", link);
    writeFileAtomically(link, "new");

    EXPECT_EQ(readFile(file, 10).view(), "new");
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);

    EXPECT_EQ(failureOf([] { writeFileAtomically("/dev/null", "x"); }), EINVAL);
    EXPECT_EQ(failureOf([&] { writeFileAtomically(folder.path() / "no" / "file", "x"); }), ENOENT);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}),
              3);  // and the temporary one
}

}  // namespace zerafin
