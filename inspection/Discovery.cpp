/*
 * Turns the files and folders a user chose into a list of files to inspect, sorted by full path
 * and without duplicates. discover() makes one Search per call, feeds it the inputs and moves the
 * result out. Folders are searched with their subfolders until the file count, the number of
 * entries or the time runs out; each cut adds a warning, and what was found up to then is kept.
 */
#include <chrono>
#include <map>
#include <system_error>

#include "inspection/InspectionService.h"
#include "platform/base/Text.h"

namespace zerafin::InspectionService {

namespace fs = std::filesystem;

namespace {

// Applies to each chosen folder with all its subfolders, while the time below runs for the whole
// search from its construction.
constexpr int maximumFolderEntries = 10'000;
constexpr std::chrono::seconds maximumTime{3};

// Asked only of files found in folders; a file chosen directly is taken whatever its extension.
bool hasInspectedExtension(const fs::path& file) {
    const std::string extension = asciiLowercased(file.extension().native());
    return extension == ".ai" || extension == ".pdf";
}

class Search {
  public:
    explicit Search(std::size_t maximumFiles) : maximumFiles(maximumFiles) {}

    void add(const std::vector<fs::path>& inputs);
    Discovery result() &&;

  private:
    void addFolder(const fs::path&);
    bool addFile(const fs::path&);  // false when there is no room for it

    bool isOverTime() const { return std::chrono::steady_clock::now() - start > maximumTime; }

    const std::size_t maximumFiles;
    const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
    std::map<std::string, fs::path> files;  // by their full path without "." and ".."
    std::vector<std::string> warnings;
};

void Search::add(const std::vector<fs::path>& inputs) {
    for (const fs::path& input : inputs) {
        // "link/" names what the link leads to, but what the user chose is the link.
        const fs::path path = input.has_filename() ? input : input.parent_path();
        std::error_code ignored;
        // Must come before the test for a directory, which follows links and would let a linked
        // folder in. Errors count as "no", so a path that can't be examined is added as a file.
        if (fs::is_symlink(path, ignored)) {
            warnings.push_back("A symbolic-link input was skipped; its target was not inspected.");
            continue;
        }
        if (fs::is_directory(path, ignored)) {
            addFolder(path);
            continue;
        }
        if (!addFile(path)) {
            warnings.push_back("File count limit reached; additional inputs remain uninspected.");
            return;
        }
    }
}

// A file that is already listed leaves the size as it is and succeeds even when the list is full.
// The entry is taken out again only if it was new and one too many. "/a/./b.pdf" and "/a/b.pdf"
// share one key, and the path given first is kept.
bool Search::addFile(const fs::path& file) {
    std::error_code error;
    const fs::path absolute = fs::absolute(file, error);
    const auto entry =
        files.emplace((error ? file : absolute).lexically_normal().native(), file).first;
    if (files.size() <= maximumFiles) return true;
    files.erase(entry);
    return false;
}

// One folder is open at a time, however deep they are nested.
void Search::addFolder(const fs::path& root) {
    std::vector<fs::path> folders{root};
    int examined = 0;
    while (!folders.empty()) {
        const fs::path folder = std::move(folders.back());
        folders.pop_back();
        std::error_code error;
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
             entry.increment(error)) {
            const bool isHidden = entry->path().filename().native().starts_with('.');
            // Hidden entries are left out of the count and don't trigger the limit, so a full list
            // gives no warning when only hidden ones remain.
            const bool isFull = files.size() >= maximumFiles || examined == maximumFolderEntries;
            if (isOverTime() || (isFull && !isHidden)) {
                warnings.push_back(
                    "Folder discovery was limited; additional files remain uninspected.");
                return;
            }
            if (isHidden) continue;
            ++examined;
            std::error_code ignored;
            // The type of the link itself, not of its target: links are neither followed nor
            // listed, so they can't lead the search in circles.
            const fs::file_type type = entry->symlink_status(ignored).type();
            if (type == fs::file_type::directory) folders.push_back(entry->path());
            if (type == fs::file_type::regular && hasInspectedExtension(entry->path()))
                addFile(entry->path());
        }
        // Set by a failure to open the folder or to advance in it. Files found before stay listed,
        // and the search goes on with the next folder.
        if (error) {
            warnings.push_back(
                folder == root
                    ? "A selected folder could not be enumerated."
                    : "A folder entry could not be read; some inputs remain uninspected.");
        }
    }
}

Discovery Search::result() && {
    Discovery discovery{.warnings = std::move(warnings)};
    for (auto& [key, file] : files) discovery.files.push_back(std::move(file));
    return discovery;
}

}  // namespace

Discovery discover(const std::vector<fs::path>& inputs, const InspectionLimits& limits) {
    Search search(static_cast<std::size_t>(limits.maximumFiles));
    search.add(inputs);
    return std::move(search).result();
}

}  // namespace zerafin::InspectionService
