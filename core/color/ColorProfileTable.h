#pragma once

#include <map>
#include <span>
#include <string>
#include <unordered_map>

#include "core/color/SourceColor.h"

namespace zerafin {

// The ICC profiles of one document, each stored once; colours refer to them by identifier. Put into
// the context of the reader or writer, it is in force for every colour.
class ColorProfileTable {
  public:
    static constexpr std::size_t maximumCount = 1024;

    ColorProfileTable() = default;
    // For writing. More than maximumCount profiles are the caller's to refuse.
    ColorProfileTable(std::span<const SourceColor> colors,
                      std::span<const Data> additionalProfiles = {});
    // For reading: the member "colorProfiles" of a whole document. Throws
    // NativeDocumentError::invalidContent for a profile that can't be used.
    static ColorProfileTable fromDocument(const json::Value& document);

    // What the document stores as "colorProfiles".
    const std::map<std::string, Data>& profiles() const { return byID; }
    const Data* profile(const std::string& id) const;
    const std::string* id(const Data& profile) const;  // only in a table for writing

  private:
    std::map<std::string, Data> byID;
    std::unordered_map<Data, std::string> ids;
};

}  // namespace zerafin
