/*
 * Writes small pages into a real temporary folder and compares the complete list of names there
 * afterwards. One test covers a successful export, the other a table of refusals, each of which
 * must leave the folder exactly as it was. Cancellation, a missing parent folder and a neighbour
 * with a similar name follow at the end of the second test.
 */
#include <gmock/gmock.h>

#include "core/export/html/HTMLExporter.h"
#include "platform/files/TestFolder.h"

namespace zerafin {
namespace {

namespace fs = std::filesystem;
using testing::UnorderedElementsAre;

// The smallest result that can be written: the three required files and, on request, assets, whose
// names get the "assets/" prefix here.
HTMLExportResult page(const std::vector<std::string>& assets = {}) {
    HTMLExportResult result{{{"index.html", Data("<p>")},
                             {"styles.css", Data("p{}")},
                             {"export-report.txt", Data("none")}},
                            {}};
    for (const std::string& name : assets) result.files["assets/" + name] = Data("<svg/>");
    return result;
}

class HTMLFolder : public testing::Test {
  protected:
    // The error's reason, or nothing when all went well.
    std::optional<HTMLExportError::Reason> write(const HTMLExportResult& result, const fs::path& to,
                                                 const std::vector<fs::path>& protecting = {}) {
        // Only HTMLExportError is turned into a value. Cancelled and system errors reach the test
        // as exceptions.
        try {
            HTMLExporter::write(result, to, protecting, Task());
            return std::nullopt;
        } catch (const HTMLExportError& error) {
            return error.reason;
        }
    }
    std::vector<std::string> names() const {
        std::vector<std::string> found;
        // The iterator doesn't follow links to folders by default, so a link to the folder itself
        // is listed once and not entered.
        for (const auto& entry : fs::recursive_directory_iterator(files))
            found.push_back(entry.path().lexically_relative(files));
        return found;
    }

    const TestFolder folder;
    // Initialized from the member above, so the order of the two declarations matters.
    const fs::path files = folder.write("files/document", "source").parent_path();
};

TEST_F(HTMLFolder, appearsWhole) {
    EXPECT_EQ(write(page({"a-1.svg"}), files / "page/"), std::nullopt);
    EXPECT_THAT(names(), UnorderedElementsAre("document", "page", "page/index.html",
                                              "page/styles.css", "page/export-report.txt",
                                              "page/assets", "page/assets/a-1.svg"));
    EXPECT_EQ(readFile(files / "page/assets/a-1.svg", 99).view(), "<svg/>");
    // Nobody but the owner gets access to the new folder.
    EXPECT_EQ(fs::status(files / "page").permissions(), fs::perms::owner_all);
}

TEST_F(HTMLFolder, leavesAllAsItWasWhenRefused) {
    fs::create_symlink("nowhere", files / "link");
    fs::create_symlink(".", files / "here");
    HTMLExportResult incomplete = page(), large = page();
    incomplete.files.erase("export-report.txt");
    // The style sheet alone reaches the limit, and the 7 bytes of the other two files go past it.
    large.files["styles.css"] = Data(std::vector<std::uint8_t>(HTMLExporter::maximumBytes));
    // Two fewer than the limit, plus the three page files, makes one file too many.
    std::vector<std::string> many(HTMLExporter::maximumFiles - 2);
    for (std::size_t i = 0; i < many.size(); i++) many[i] = std::to_string(i) + ".svg";
    // Destinations and protected files are relative to the test's folder. "here/new" is the
    // protected "new" itself once the link is resolved. The long name has 90 + 4 characters, which
    // with "assets/" makes 101, one above the limit.
    const struct {
        const char* name;
        HTMLExportResult result;
        fs::path destination;
        std::vector<fs::path> protecting;
        HTMLExportError::Reason reason;
    } cases[] = {
        {"parent", page(), "page/..", {}, HTMLExportError::unsafeDestination},
        {"existing file", page(), "document", {}, HTMLExportError::destinationExists},
        {"existing link", page(), "link", {}, HTMLExportError::destinationExists},
        {"around a source", page(), "new", {"new/a.zerafin"}, HTMLExportError::unsafeDestination},
        {"by way of a link", page(), "here/new", {"new"}, HTMLExportError::unsafeDestination},
        {"without a report", incomplete, "new", {}, HTMLExportError::unsafeDestination},
        {"too large", large, "new", {}, HTMLExportError::tooLarge},
        {"too many files", page(many), "new", {}, HTMLExportError::tooLarge},
        {"subfolder", page({"a/b.svg"}), "new", {}, HTMLExportError::unsafeDestination},
        {"way out", page({"..svg"}), "new", {}, HTMLExportError::unsafeDestination},
        {"script", page({"a.js"}), "new", {}, HTMLExportError::unsafeDestination},
        {"long name",
         page({std::string(90, 'a') + ".svg"}),
         "new",
         {},
         HTMLExportError::unsafeDestination},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<fs::path> protecting;
        for (const fs::path& file : c.protecting) protecting.push_back(files / file);
        EXPECT_EQ(write(c.result, files / c.destination, protecting), c.reason);
        // Also shows that no temporary folder stays behind.
        EXPECT_THAT(names(), UnorderedElementsAre("document", "link", "here"));
    }
    Task cancelled;
    cancelled.cancel();
    EXPECT_THROW(HTMLExporter::write(page(), files / "new", {}, cancelled), Cancelled);
    // The message has to name the destination that was asked for, not the temporary folder.
    const fs::path lost = files / "missing" / "page";
    EXPECT_THAT([&] { write(page(), lost); }, testing::ThrowsMessage<std::system_error>(
                                                  lost.native() + ": No such file or directory"));
    // "news" only shares its first letters with "new", and "document" lies beside it, so neither
    // stands in the way.
    EXPECT_EQ(write(page(), files / "new", {files / "news", files / "document"}), std::nullopt);
}

}  // namespace
}  // namespace zerafin
