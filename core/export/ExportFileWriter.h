#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/Data.h"

namespace zerafin {

// Why files were not put in place. `what()` is the sentence for the user.
class ExportFileError : public std::runtime_error {
  public:
    enum Reason { unsafeDestination, destinationExists };

    ExportFileError(Reason);

    const Reason reason;
};

}  // namespace zerafin

// Puts exported files in place: each is there completely or not at all. Failures are
// ExportFileError, and std::system_error from the file system. The extension is given in lower case
// and without its dot; `protecting` names what must never be written, the open documents and the
// sources of the export.
namespace zerafin::ExportFileWriter {

using Paths = std::vector<std::filesystem::path>;

struct Output {
    std::filesystem::path destination;
    Data bytes;
};

void validateDestination(const std::filesystem::path& destination, std::string_view extension,
                         const Paths& protecting);

// An existing file fails with EEXIST unless it may be replaced.
void write(const Data& bytes, const std::filesystem::path& destination, std::string_view extension,
           const Paths& protecting, bool replaceExisting = false);

// All of them or none; nothing that exists is replaced.
void writeBatch(const std::vector<Output>&, std::string_view extension, const Paths& protecting);

// A file name without extension for a thing of this name, such as an artboard.
std::string filename(std::string_view name);

}  // namespace zerafin::ExportFileWriter
