#pragma once

#include <map>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>

#include "core/color/SourceColor.h"
#include "platform/json/Coding.h"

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

    // The text of a record whose colours refer to the table, with the table.
    template <class Record>
    std::string write(const Record& record, json::Layout layout) const {
        json::Context context;
        context.set(*this);
        json::Writer writer(layout, std::move(context));
        writer.beginObject();
        json::encodeFields(writer, record);
        if (!byID.empty()) json::encodeMember(writer, "colorProfiles", byID);
        writer.endObject();
        return writer.take();
    }

    // What the document stores as "colorProfiles".
    const std::map<std::string, Data>& profiles() const { return byID; }
    const Data* profile(const std::string& id) const;
    const std::string* id(const Data& profile) const;  // only in a table for writing

  private:
    std::map<std::string, Data> byID;
    std::unordered_map<Data, std::string> ids;
};

}  // namespace zerafin
