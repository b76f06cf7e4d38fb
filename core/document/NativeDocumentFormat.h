#pragma once

#include <cstddef>
#include <filesystem>
#include <span>
#include <string_view>

#include "core/base/NativeDocumentError.h"
#include "core/document/NativeDocumentContent.h"
#include "platform/base/Data.h"

// The documents of the drawing application: JSON, with everything in them that they show. Documents
// of all earlier versions are read; what is written has the current one.
namespace zerafin::NativeDocumentFormat {

constexpr std::string_view typeIdentifier = "local.zerafin.document";
constexpr std::size_t maximumBytes = 32 << 20;
constexpr int currentVersion = 46;

// The bytes of a regular file that is no larger than a document. Throws NativeDocumentError, or
// std::system_error when the file can't be read.
Data read(const std::filesystem::path&);

// Throw NativeDocumentError.
NativeDocumentFile decodeFile(std::span<const std::uint8_t>);
NativeDocumentContent decode(std::span<const std::uint8_t>);

// Whatever is accepted here comes back equal from decodeFile. Throw NativeDocumentError.
Data encode(const NativeDocumentFile&);
Data encode(const NativeDocumentContent&);
// Without the state in which the document was last edited when the limits leave no room for it.
Data encodeForSaving(const NativeDocumentFile&);

}  // namespace zerafin::NativeDocumentFormat
