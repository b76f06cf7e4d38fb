/*
 * Writes exported bytes to the paths a user chose without leaving half-written files or touching
 * protected ones. A new file is first written under a random hidden name in the destination's
 * folder and then moved to its real name, provided that name is free. A batch does this for one
 * output after another and removes those already placed if a later one fails. Replacing an
 * existing file takes a separate route, after the same check of the destination.
 */
#include "core/export/ExportFileWriter.h"

#include <algorithm>
#include <system_error>

#include "platform/base/Text.h"
#include "platform/base/UUID.h"
#include "platform/files/Files.h"

namespace zerafin {

namespace fs = std::filesystem;

namespace {

const char* describe(ExportFileError::Reason reason) {
    return reason == ExportFileError::unsafeDestination
               ? "Choose an export destination separate from open native documents and source "
                 "files, with the correct filename extension."
               : "An output with a matching name already exists. Choose another folder. No files "
                 "were changed.";
}

// Ignores the case of the file's extension only: "Out.PNG" gives ".png" and matches "png". A bare
// ".png" counts as a name without extension and does not match.
bool hasExtension(const fs::path& file, std::string_view extension) {
    return asciiLowercased(file.extension().native()) == "." + std::string(extension);
}

// By another path or as another hard link, too.
bool isSameFile(const fs::path& candidate, const fs::path& resolvedDestination) {
    // With an error code, a file that does not exist makes the comparison false instead of
    // throwing. Paths not there yet can still match by their resolved form.
    std::error_code missing;
    return resolvedPath(candidate) == resolvedDestination ||
           fs::equivalent(candidate, resolvedDestination, missing);
}

void writeNew(const Data& bytes, const fs::path& destination) {
    // Staged in the same folder, so the move stays a rename within one file system.
    const fs::path stage =
        destination.parent_path() / (".zerafin-export-" + UUID::random().string());
    // Errors name the file the user asked for, not the hidden stage.
    namingInFailures(destination, [&] {
        createFile(stage, bytes.view());
        try {
            moveToFreeName(stage, destination);
        } catch (...) {
            std::error_code ignored;
            fs::remove(stage, ignored);
            throw;
        }
    });
}

// All of them or none.
void writeNew(const std::vector<ExportFileWriter::Output>& outputs, std::string_view extension,
              const ExportFileWriter::Paths& protecting) {
    // Counts the outputs in place. If the third of five fails, this is 2 and only the first two
    // are removed; a file of someone else that blocked the third stays.
    std::size_t written = 0;
    try {
        for (const auto& [destination, bytes] : outputs) {
            ExportFileWriter::validateDestination(destination, extension, protecting);
            writeNew(bytes, destination);
            ++written;
        }
        // Runs once all files have their names, and a failure here still undoes the batch. The
        // path is made absolute because a bare file name has no parent folder.
        for (const auto& output : outputs)
            synchronize(fs::absolute(output.destination).parent_path());
    } catch (...) {
        std::error_code ignored;
        for (std::size_t i = 0; i < written; ++i) fs::remove(outputs[i].destination, ignored);
        throw;
    }
}

}  // namespace

ExportFileError::ExportFileError(Reason reason)
    : std::runtime_error(describe(reason)), reason(reason) {}

void ExportFileWriter::validateDestination(const fs::path& destination, std::string_view extension,
                                           const Paths& protecting) {
    const fs::path resolved = resolvedPath(destination);
    const auto isDestination = [&](const fs::path& file) { return isSameFile(file, resolved); };
    // Both names need the extension: a link "source.png" that leads to "doc.ai" would otherwise
    // let PNG data into the other file.
    if (!hasExtension(destination, extension) || !hasExtension(resolved, extension) ||
        std::ranges::any_of(protecting, isDestination))
        throw ExportFileError(ExportFileError::unsafeDestination);
}

void ExportFileWriter::write(const Data& bytes, const fs::path& destination,
                             std::string_view extension, const Paths& protecting,
                             bool replaceExisting) {
    // A batch of one. Without the check in writeBatch, a taken name shows up as EEXIST from the
    // move.
    if (!replaceExisting) return writeNew({{destination, bytes}}, extension, protecting);
    validateDestination(destination, extension, protecting);
    saveFile(destination, bytes.view());
}

void ExportFileWriter::writeBatch(const std::vector<Output>& outputs, std::string_view extension,
                                  const Paths& protecting) {
    // Looks at all outputs before writing any. The status of the link itself is asked for, so a
    // dangling link also counts as existing.
    for (const auto& output : outputs)
        if (fs::exists(fs::symlink_status(output.destination)))
            throw ExportFileError(ExportFileError::destinationExists);
    writeNew(outputs, extension, protecting);
}

std::string ExportFileWriter::filename(std::string_view name) {
    constexpr std::size_t maximumBytes = 200;
    std::string joined = replacingControlCharacters(name, "-");
    std::ranges::replace_if(
        joined, [](char c) { return c == '/' || c == ':' || c == '\\'; }, '-');
    // The limit is in bytes but cuts between characters: 199 letters and a two-byte "é" make 201
    // bytes, so the "é" goes entirely.
    const std::string_view kept = charactersWithin(joined, maximumBytes);
    // Trimming only decides whether anything visible is left; " x " keeps its blanks.
    return std::string(trimmed(kept).empty() ? "Artboard" : kept);
}

}  // namespace zerafin
