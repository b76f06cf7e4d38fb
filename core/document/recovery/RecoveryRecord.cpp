/*
 * Makes, checks and words the records that keep a document for the time after a crash. A new
 * record takes its date and digest as it is built, and validate later compares the digest with the
 * data, so that a damaged copy is noticed before it is decoded. A source remembers the digest of a
 * saved file in the same way, and currentState hashes the file again to tell whether it changed.
 * Failures of the record itself are thrown as RecoveryError, whose text is meant for the user.
 */
#include "core/document/recovery/RecoveryRecord.h"

#include <chrono>
#include <cmath>
#include <system_error>

#include "core/document/NativeDocumentFormat.h"
#include "platform/base/Digest.h"
#include "platform/base/Text.h"
#include "platform/files/Files.h"

namespace zerafin {

namespace {

const char* describe(RecoveryError::Reason reason) {
    switch (reason) {
        case RecoveryError::invalid:
            return "This recovery copy is invalid, incomplete or from an unsupported version. It "
                   "has been kept.";
        case RecoveryError::unavailable:
            return "The private recovery location could not be accessed. Save your Zerafin "
                   "Document to keep current work.";
        case RecoveryError::stale:
            return "This recovery copy changed or is being used by another Zerafin process. "
                   "Refresh the recovery list.";
        case RecoveryError::closed:
            return "The recovery session is closed.";
        case RecoveryError::newDestinationRequired:
            return "Save the recovered Zerafin Document with a new filename. Existing documents "
                   "will not be replaced.";
    }
    // Reached only with a value that is none of the enumerators.
    return "";
}

double millisecondsSince1970() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration<double, std::milli>(now).count();
}

}  // namespace

RecoveryError::RecoveryError(Reason reason) : std::runtime_error(describe(reason)), cause(reason) {}

// The digest is of the content handed in, not of what the file holds now; the file is not read
// here.
RecoverySource::RecoverySource(const std::filesystem::path& file,
                               std::span<const std::uint8_t> content)
    : url(resolvedPath(file)), sha256(zerafin::sha256(content)) {}

std::string RecoverySource::currentState() const {
    std::error_code failed;
    // An error while looking is not the same as a missing file. It falls through to the read,
    // whose exception then gives the answer that the file could not be checked.
    if (!std::filesystem::exists(url.path(), failed) && !failed)
        return "Saved file is missing or moved.";
    try {
        if (zerafin::sha256(NativeDocumentFormat::read(url.path()).span()) == sha256)
            return "Saved file still matches the last opened/saved revision.";
        return "Saved file has changed since this editing session. Its current contents will be "
               "kept.";
    } catch (const std::exception&) {
        return "Saved file could not be checked.";
    }
}

// The digest is computed from the member, because the parameter has been moved from by then. This
// relies on the header declaring nativeData before sha256, as members are initialized in that
// order.
RecoveryRecord::RecoveryRecord(const UUID& id, std::uint64_t generation,
                               std::uint64_t sessionRevision, std::string_view title,
                               Data nativeData, std::optional<RecoverySource> source,
                               std::optional<FileURL> importedSource)
    : id(id),
      generation(generation),
      sessionRevision(sessionRevision),
      // File names may be any bytes, and must not keep a document from being recovered.
      title(firstCharacters(repairedUTF8(title), maximumTitleLength)),
      checkpointDate(millisecondsSince1970()),
      source(std::move(source)),
      importedSource(std::move(importedSource)),
      nativeData(std::move(nativeData)),
      sha256(zerafin::sha256(this->nativeData.span())) {}

// The size is compared before the digest is computed, so data over the limit is not hashed.
// Generation 0 is refused because the store uses it for a document without a checkpoint.
void RecoveryRecord::validate() const {
    const bool isValid =
        version == 1 && generation > 0 && characterCount(title) <= maximumTitleLength &&
        std::isfinite(checkpointDate) && nativeData.size() <= NativeDocumentFormat::maximumBytes &&
        sha256 == zerafin::sha256(nativeData.span()) && (!source || !source->url.path().empty()) &&
        (!importedSource || !importedSource->path().empty());
    if (!isValid) throw RecoveryError(RecoveryError::invalid);
    // Decoded only to see that it can be; the result is dropped. An error from here passes to the
    // caller as it is, so that a bad document can be told from a bad record.
    NativeDocumentFormat::decodeFile(nativeData.span());
}

std::string RecoveryCandidate::explanation() const {
    return diskState +
           " Recover opens a separate unsaved copy. Its first save must use a new filename.";
}

void encode(json::Writer& out, const FileURL& url) {
    out.string(url.string());
}

// A text that is no file URL makes the whole record invalid, and url keeps its old value.
void decode(const json::Value& in, FileURL& url) {
    const auto file = FileURL::parse(in.asString());
    if (!file) throw RecoveryError(RecoveryError::invalid);
    url = *file;
}

}  // namespace zerafin
