/*
 * Checks the writer against real files in a temporary folder, made anew for each test. Two helpers
 * turn the kinds of failure into values, a refusal reason or a system error code, so that tests
 * can compare them directly. Beyond the errors themselves, the tests look at file contents and the
 * number of files, which shows that failed writes changed nothing and left no stage files behind.
 */
#include "core/export/ExportFileWriter.h"

#include <gmock/gmock.h>

#include <cerrno>
#include <functional>
#include <optional>

#include "platform/files/TestFolder.h"

namespace zerafin {

namespace fs = std::filesystem;

using Paths = ExportFileWriter::Paths;

namespace {

const Data drawing(std::string_view("new"));

// Empty when the action succeeds. Other exceptions pass through and fail the test, so a system
// error is not mistaken for a refusal.
std::optional<ExportFileError::Reason> refusal(const std::function<void()>& action) {
    try {
        action();
        return {};
    } catch (const ExportFileError& error) {
        return error.reason;
    }
}

// Gives 0 for success. A refusal is not a system error and passes through.
int systemFailure(const std::function<void()>& action) {
    try {
        action();
        return 0;
    } catch (const std::system_error& error) {
        return errorCode(error);
    }
}

std::string content(const fs::path& file) {
    return std::string(readFile(file, 100).view());
}

// Without the folder for temporary files.
std::ptrdiff_t fileCount(const TestFolder& folder) {
    return std::distance(fs::directory_iterator(folder.path()), {}) - 1;
}

}  // namespace

TEST(ExportFileWriter, refusesWhatMustNotBeWritten) {
    const TestFolder folder;
    const auto at = [&](const char* name) { return folder.path() / name; };
    const fs::path document = folder.write("doc.png", "old");
    folder.write("doc.ai", "old");
    // The link has the right extension but its target has not; the next one does the same with a
    // target that does not exist.
    fs::create_symlink("doc.ai", at("source.png"));
    fs::create_symlink("missing.ai", at("dangling.png"));
    // A link to the folder itself gives each file a second path. It also makes "here/.." mean the
    // folder above the test folder, not the test folder.
    fs::create_symlink(".", at("here"));
    // A hard link has a path of its own that resolves to itself, so only comparing the files can
    // reveal it.
    fs::create_hard_link(document, at("twin.png"));

    // Checked for the extension "png". The last case can match only by resolved path, as neither
    // name exists and there are no files to compare.
    const struct {
        const char* destination;
        Paths protecting;
        bool allowed;
    } cases[] = {
        {"Out.PNG", {document}, true},
        {"out.svg", {}, false},
        {"out", {}, false},
        {".png", {}, false},
        {"source.png", {}, false},
        {"dangling.png", {}, false},
        {"doc.png", {at("other.png"), document}, false},
        {"here/../doc.png", {document}, true},  // the folder above has none
        {"here/doc.png", {document}, false},
        {"twin.png", {document}, false},
        {"new.png", {at("here/new.png")}, false},  // not there yet
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.destination);
        const auto result = refusal(
            [&] { ExportFileWriter::validateDestination(at(c.destination), "png", c.protecting); });
        EXPECT_EQ(result == std::nullopt, c.allowed);
    }
    // Permission to replace does not lift the protection.
    EXPECT_EQ(refusal([&] { ExportFileWriter::write(drawing, document, "png", {document}, true); }),
              ExportFileError::unsafeDestination);
    EXPECT_EQ(content(document), "old");
}

TEST(ExportFileWriter, replacesOnlyWhenTold) {
    const TestFolder folder;
    const fs::path existing = folder.write("a.svg", "old"), fresh = folder.path() / "b.svg";
    EXPECT_EQ(systemFailure([&] { ExportFileWriter::write(drawing, existing, "svg", {}); }),
              EEXIST);
    EXPECT_EQ(content(existing), "old");

    ExportFileWriter::write(drawing, existing, "svg", {}, true);
    ExportFileWriter::write(drawing, fresh, "svg", {});
    EXPECT_EQ(content(existing), "new");
    EXPECT_EQ(content(fresh), "new");
    // Just the two drawings: the refused write and the successful ones left no stage file.
    EXPECT_EQ(fileCount(folder), 2);
}

TEST(ExportFileWriter, writesABatchWholeOrNotAtAll) {
    const TestFolder folder;
    const auto output = [&](const char* name) {
        return ExportFileWriter::Output{folder.path() / name, drawing};
    };
    const auto write = [](const std::vector<ExportFileWriter::Output>& outputs) {
        return [=] { ExportFileWriter::writeBatch(outputs, "png", {}); };
    };
    folder.write("old.png", "old");
    // Refused before anything is written, although the existing file comes second.
    EXPECT_EQ(refusal(write({output("1.png"), output("old.png")})),
              ExportFileError::destinationExists);
    // The wrong extension is noticed only when its turn comes, after 1.png and 2.png are in place,
    // so this also tests their removal.
    EXPECT_EQ(refusal(write({output("1.png"), output("2.png"), output("3.gif")})),
              ExportFileError::unsafeDestination);
    // Neither name exists at first, so the check up front passes and the second move collides with
    // the first file.
    EXPECT_EQ(systemFailure(write({output("1.png"), output("1.png")})), EEXIST);
    EXPECT_EQ(systemFailure(write({output("1.png"), output("no/2.png")})), ENOENT);
    // Only old.png is left after four failed batches.
    EXPECT_EQ(fileCount(folder), 1);

    write({output("1.png"), output("2.png")})();
    // An empty batch succeeds and writes nothing.
    write({})();
    EXPECT_EQ(content(folder.path() / "2.png"), "new");
    EXPECT_EQ(fileCount(folder), 3);
}

TEST(ExportFileWriter, namesTheUsersFileWhenItFails) {
    const TestFolder folder;
    const fs::path file = folder.path() / "missing" / "a.svg";
    // Both routes, the staged one and the replacing one, must put the user's path in the message.
    for (const bool replaceExisting : {false, true})
        EXPECT_THAT([&] { ExportFileWriter::write(drawing, file, "svg", {}, replaceExisting); },
                    testing::ThrowsMessage<std::system_error>(file.native() +
                                                              ": No such file or directory"));
}

TEST(ExportFileWriter, makesFileNamesOfAnyName) {
    // One byte short of the limit of 200. Of "xyz" only the "x" still fits, and "é" with its two
    // bytes does not fit at all.
    const std::string letters(199, 'x');
    const struct {
        std::string name, file;
    } cases[] = {
        {"a/b:c\\d", "a-b-c-d"},
        {"../..", "..-.."},
        {"two\nwords", "two-words"},
        {"a//b", "a--b"},
        {"   ", "Artboard"},
        {"", "Artboard"},
        {" x ", " x "},
        {letters + "xyz", letters + "x"},
        {letters + "é", letters},
    };
    for (const auto& c : cases) EXPECT_EQ(ExportFileWriter::filename(c.name), c.file);
}

}  // namespace zerafin
