#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/Data.h"
#include "platform/base/UUID.h"
#include "platform/files/FileURL.h"
#include "platform/json/Coding.h"

namespace zerafin {

class RecoveryError : public std::runtime_error {
  public:
    // The last is for hosts: it refuses to save a recovered document over an existing one.
    enum Reason { invalid, unavailable, stale, closed, newDestinationRequired };

    explicit RecoveryError(Reason);

    Reason reason() const { return cause; }

  private:
    Reason cause;
};

// A saved file, and what it contained when a document was opened from it or saved to it.
struct RecoverySource {
    RecoverySource() = default;
    RecoverySource(const std::filesystem::path&, std::span<const std::uint8_t> content);

    FileURL url;
    std::string sha256;

    // What became of the file since, in a sentence for the user.
    std::string currentState() const;

    bool operator==(const RecoverySource&) const = default;
    static constexpr auto fields() {
        return std::tuple{json::field("url", &RecoverySource::url),
                          json::field("sha256", &RecoverySource::sha256)};
    }
};

// A document as it was at one moment, kept for the time after a crash.
struct RecoveryRecord {
    static constexpr std::size_t maximumTitleLength = 256;

    RecoveryRecord() = default;
    // Made now; a long title is cut.
    RecoveryRecord(const UUID& id, std::uint64_t generation, std::uint64_t sessionRevision,
                   std::string_view title, Data nativeData,
                   std::optional<RecoverySource> source = {},
                   std::optional<FileURL> importedSource = {});

    std::int64_t version = 1;
    UUID id;                            // of the document
    std::uint64_t generation = 0;       // from 1, higher in every later record of the document
    std::uint64_t sessionRevision = 0;  // for the host alone
    std::string title;
    double checkpointDate = 0;  // in milliseconds since 1970
    std::optional<RecoverySource> source;
    std::optional<FileURL> importedSource;
    Data nativeData;
    std::string sha256;  // of nativeData

    // Throws RecoveryError, or NativeDocumentError when only the document is wrong.
    void validate() const;

    static constexpr auto fields() {
        using Record = RecoveryRecord;
        return std::tuple{json::field("version", &Record::version),
                          json::field("id", &Record::id),
                          json::field("generation", &Record::generation),
                          json::field("sessionRevision", &Record::sessionRevision),
                          json::field("title", &Record::title),
                          json::field("checkpointDate", &Record::checkpointDate),
                          json::field("source", &Record::source),
                          json::field("importedSource", &Record::importedSource),
                          json::field("nativeData", &Record::nativeData),
                          json::field("sha256", &Record::sha256)};
    }
};

// What is known of a record that an ended session left behind.
struct RecoveryCandidate {
    UUID sessionID;
    UUID id;  // of the document: candidates of two sessions may share it
    std::string title;
    double date = 0;  // in milliseconds since 1970
    std::optional<RecoverySource> source;
    std::uint64_t generation = 0;
    std::string diskState;

    std::string explanation() const;
};

struct RecoveryInventory {
    std::vector<RecoveryCandidate> candidates;  // newest first
    std::vector<std::string> warnings;
};

void encode(json::Writer&, const FileURL&);
void decode(const json::Value&, FileURL&);

}  // namespace zerafin
