/*
 * Checks that records survive being written and read, that validate refuses each kind of damage,
 * and that a source describes its file correctly. The tests start from testRecord and change one
 * thing at a time, so that a failure points to one rule. The last one works with real files in a
 * temporary folder.
 */
#include "core/document/recovery/RecoveryRecord.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "core/document/NativeDocumentFormat.h"
#include "core/document/recovery/TestRecord.h"
#include "platform/base/Digest.h"
#include "platform/files/TestFolder.h"

namespace zerafin {

TEST(RecoveryRecord, comesBackFromItsText) {
    RecoveryRecord record = testRecord();
    // The largest value shows that generations are not passed through a double, which is exact
    // only up to 2 to the power of 53.
    record.generation = std::numeric_limits<std::uint64_t>::max();
    // The file need not exist. The space in its path must survive the way through a URL.
    record.source = RecoverySource("/a b/c.zerafin", record.nativeData.span());
    record.importedSource = std::filesystem::path("/a/b.pdf");
    const std::string text = json::write(record);
    EXPECT_EQ(text.find('\n'), std::string::npos);

    const auto read = json::read<RecoveryRecord>(text);
    read.validate();
    EXPECT_EQ(read.generation, record.generation);
    EXPECT_EQ(read.checkpointDate, record.checkpointDate);
    EXPECT_EQ(read.source, record.source);
    EXPECT_EQ(read.importedSource, record.importedSource);
    EXPECT_EQ(read.nativeData, record.nativeData);
    // Writing again covers the fields that are not compared one by one.
    EXPECT_EQ(json::write(read), text);
}

TEST(RecoveryRecord, keepsTheBeginningOfATitle) {
    // A title of 300 characters is cut to 256, and a byte that is not UTF-8 becomes one
    // replacement character.
    const struct {
        std::string title, kept;
    } cases[] = {{std::string(300, 'x'), std::string(256, 'x')}, {"\xff", "\uFFFD"}};
    for (const auto& c : cases) {
        const RecoveryRecord record = testRecord({}, 1, c.title);
        EXPECT_EQ(record.title, c.kept);
        json::read<RecoveryRecord>(json::write(record)).validate();
    }
}

TEST(RecoveryRecord, isRefusedWhenAnythingIsWrong) {
    const struct {
        const char* name;
        std::function<void(RecoveryRecord&)> change;
        // Cases are refused unless they say otherwise.
        bool isValid = false;
    } cases[] = {
        {"version", [](auto& r) { r.version = 2; }},
        {"generation", [](auto& r) { r.generation = 0; }},
        {"title", [](auto& r) { r.title = std::string(257, 'x'); }},
        {"long characters",
         [](auto& r) {
             // Each family is one character made of seven code points. Two of them and 254 letters
             // give exactly 256 characters, though far more bytes, so this shows that the limit
             // counts characters.
             r.title = "👩‍👩‍👧‍👦👩‍👩‍👧‍👦",
             r.title += std::string(254, 'x');
         },
         true},
        {"date", [](auto& r) { r.checkpointDate = std::numeric_limits<double>::infinity(); }},
        {"epoch", [](auto& r) { r.checkpointDate = 0; }, true},
        {"digest", [](auto& r) { r.sha256[0] = r.sha256[0] == '0' ? '1' : '0'; }},
        {"size",
         [](auto& r) {
             r.nativeData = Data(std::string(NativeDocumentFormat::maximumBytes + 1, ' '));
             // With the digest renewed, only the size can be at fault.
             r.sha256 = sha256(r.nativeData.span());
         }},
        {"source", [](auto& r) { r.source = RecoverySource(); }},
        {"imported source", [](auto& r) { r.importedSource = FileURL(); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        RecoveryRecord record = testRecord();
        c.change(record);
        // An exception of another type is not caught and fails the test, so the damage must be
        // reported as a RecoveryError.
        try {
            record.validate();
            EXPECT_TRUE(c.isValid);
        } catch (const RecoveryError& error) {
            EXPECT_FALSE(c.isValid);
            EXPECT_EQ(error.reason(), RecoveryError::invalid);
        }
    }
    // Everything about this record is right except the document in it, so the error comes from
    // decoding and has the other type.
    const RecoveryRecord empty({}, 1, 0, "", Data(std::string_view("{}")));
    EXPECT_THROW(empty.validate(), NativeDocumentError);
}

TEST(RecoverySource, tellsWhatBecameOfTheFile) {
    const TestFolder folder;
    const Data document(std::string_view("document"));
    // The source is given the content directly, as if each file had held "document" when it was
    // opened.
    const auto stateOf = [&](const char* name) {
        return RecoverySource(folder.path() / name, document.span()).currentState();
    };
    folder.write("same", "document");
    folder.write("other", "Document");
    // The target is relative to the folder of the link, so it leads to the file next to it.
    std::filesystem::create_symlink("same", folder.path() / "link");
    EXPECT_EQ(stateOf("same"), "Saved file still matches the last opened/saved revision.");
    EXPECT_EQ(stateOf("link"), stateOf("same"));
    EXPECT_EQ(stateOf("other"),
              "Saved file has changed since this editing session. Its current contents will be "
              "kept.");
    EXPECT_EQ(stateOf("gone"), "Saved file is missing or moved.");
    // This name gets past the check for existence, but reading it throws.
    EXPECT_EQ(stateOf("tmp"), "Saved file could not be checked.");
}

}  // namespace zerafin
