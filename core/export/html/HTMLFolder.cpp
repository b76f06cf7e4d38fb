/*
 * Puts a finished page on disk as one folder, which appears complete under its name or not at all.
 * The destination, the protected files and the list of files are all checked before anything is
 * created. After that the files go into a temporary folder beside the destination, which takes the
 * final name as the last step. Refusals are thrown as HTMLExportError, while other file system
 * errors pass through.
 */
#include <algorithm>
#include <system_error>

#include "core/export/html/HTMLExporter.h"
#include "platform/files/Files.h"

namespace zerafin {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view pageFiles[] = {"index.html", "styles.css", "export-report.txt"};
constexpr std::string_view assets = "assets/";

void require(bool condition, HTMLExportError::Reason reason) {
    if (!condition) throw HTMLExportError(reason);
}

bool isAsset(std::string_view path) {
    constexpr std::size_t maximumLength = 100;
    const auto isPlain = [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
               c == '-' || c == '.';
    };
    // The limit counts the whole path: "assets/" and the extension take 11 of the 100 characters,
    // so 89 are left for the name. A slash isn't plain, which rules out subfolders.
    return path.starts_with(assets) && (path.ends_with(".svg") || path.ends_with(".png")) &&
           path.size() <= maximumLength && path.find("..") == path.npos &&
           std::ranges::all_of(path.substr(assets.size()), isPlain);
}

// Nothing else gets onto the disk, whoever made the result.
void check(const std::map<std::string, Data>& files) {
    const auto isPresent = [&](std::string_view name) { return files.contains(std::string(name)); };
    const auto isKnown = [](const auto& file) {
        return isAsset(file.first) || std::ranges::count(pageFiles, file.first) > 0;
    };
    require(std::ranges::all_of(pageFiles, isPresent) && std::ranges::all_of(files, isKnown),
            HTMLExportError::unsafeDestination);
    std::size_t bytes = 0;
    for (const auto& [path, data] : files) bytes += data.size();
    require(files.size() <= HTMLExporter::maximumFiles && bytes <= HTMLExporter::maximumBytes,
            HTMLExportError::tooLarge);
}

// Whether a file is the folder or would lie in it.
bool contains(const fs::path& folder, const fs::path& file) {
    // Compares whole path components, so "new" doesn't contain "news", but a folder does contain
    // itself.
    return std::ranges::mismatch(folder, file).in1 == folder.end();
}

}  // namespace

void HTMLExporter::write(const HTMLExportResult& result, const fs::path& folder,
                         const std::vector<fs::path>& protecting, const Task& task) {
    task.check();
    // "page/" means the folder itself.
    const fs::path destination = folder.has_filename() ? folder : folder.parent_path();
    const fs::path name = destination.filename();
    require(!name.empty() && name != "." && name != "..", HTMLExportError::unsafeDestination);
    const fs::path resolved = resolvedPath(destination);
    for (const fs::path& file : protecting)
        require(!contains(resolved, resolvedPath(file)), HTMLExportError::unsafeDestination);
    check(result.files);
    // The status of a link itself is asked for, so even a link that leads nowhere counts as
    // existing.
    require(!fs::exists(fs::symlink_status(destination)), HTMLExportError::destinationExists);

    try {
        namingInFailures(destination, [&] {
            const TemporaryFolder stage(".zerafin-html-", destination.parent_path());
            // The check above made sure of the three page files, so a higher count means that
            // there are assets.
            if (result.files.size() > std::size(pageFiles))
                fs::create_directory(stage.path() / assets);
            for (const auto& [path, data] : result.files) {
                task.check();
                writeFileAtomically(stage.path() / path, data.view());
            }
            synchronizeFileSystem(stage.path());
            task.check();
            moveToFreeName(stage.path(), destination);
        });
    } catch (const std::system_error& error) {
        // A name that was taken since the check above gets the same reason as there.
        require(error.code() != std::errc::file_exists, HTMLExportError::destinationExists);
        throw;
    }
}

}  // namespace zerafin
