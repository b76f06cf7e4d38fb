/*
 * Keeps each distinct ICC profile once and names it by the SHA-256 digest of its bytes. The
 * constructor fills two maps, profile to identifier and identifier to profile; fromDocument fills
 * only the second, so id() finds nothing in a table that was read.
 */
#include "core/color/ColorProfileTable.h"

#include "core/base/NativeDocumentError.h"
#include "core/color/ICCProfile.h"
#include "platform/base/Digest.h"
#include "platform/json/Coding.h"

namespace zerafin {

ColorProfileTable::ColorProfileTable(std::span<const SourceColor> colors,
                                     std::span<const Data> additionalProfiles) {
    const auto add = [&](const Data& profile) {
        const auto [entry, isNew] = ids.try_emplace(profile);
        // A profile that several colours share is hashed once; the empty identifier from
        // try_emplace is replaced just below.
        if (!isNew) return;
        entry->second = sha256(profile.span());
        byID.emplace(entry->second, profile);
    };
    for (const auto& color : colors)
        if (color.iccProfile) add(*color.iccProfile);
    for (const auto& profile : additionalProfiles) add(profile);
}

ColorProfileTable ColorProfileTable::fromDocument(const json::Value& document) {
    constexpr std::size_t maximumIDBytes = 128;
    const auto require = [](bool condition) {
        if (!condition) throw NativeDocumentError(NativeDocumentError::invalidContent);
    };

    ColorProfileTable table;
    const auto member = document.find("colorProfiles");
    // An absent or null member gives an empty table, not an error.
    if (!member || member->isNull()) return table;
    json::decodeWithin([] { return "colorProfiles"; }, [&] { json::decode(*member, table.byID); });

    // 1024 profiles pass and 1025 throw, before a single profile is parsed.
    require(table.byID.size() <= maximumCount);
    for (const auto& [id, profile] : table.byID) {
        require(!id.empty() && id.size() <= maximumIDBytes);
        const auto entry = ICCProfile::entry(profile);
        // A profile has to be recognised and also have a colour space that ICCProfile knows.
        require(entry && entry->space);
    }
    return table;
}

const Data* ColorProfileTable::profile(const std::string& id) const {
    const auto found = byID.find(id);
    return found == byID.end() ? nullptr : &found->second;
}

const std::string* ColorProfileTable::id(const Data& profile) const {
    const auto found = ids.find(profile);
    return found == ids.end() ? nullptr : &found->second;
}

}  // namespace zerafin
