/*
 * Reads the layers of a PDF catalog, with their names and whether they show in the default view.
 * Faults in the configuration or in its lists of groups refuse the whole result, so the loop at
 * the end can rely on ON and OFF being disjoint subsets of OCGs. After that a bad group costs only
 * itself: a malformed intent drops it, and an unusable name is replaced.
 */
#include "core/import/PDFOptionalContent.h"

#include <algorithm>
#include <unordered_set>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumGroups = 4096;
constexpr std::size_t maximumIntents = 64;
constexpr std::size_t maximumNameBytes = 8192;  // as stored
constexpr std::size_t maximumLayerName = 4096;  // bytes of the name that a layer may have

using GroupSet = std::unordered_set<PDFObject>;

// One bad entry refuses the whole list, while a repeated one is merged by the set. A null is no
// array and so is refused too; lists that may be missing go through readSwitches.
std::optional<GroupSet> readGroups(const PDFObject& list) {
    if (!list.isArray() || list.size() > maximumGroups) return std::nullopt;
    GroupSet groups;
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (!list[i].isDictionary() || list[i]["Type"].name() != "OCG") return std::nullopt;
        groups.insert(list[i]);
    }
    return groups;
}

// The lists of a configuration may be missing.
std::optional<GroupSet> readSwitches(const PDFObject& list) {
    return list.isNull() ? GroupSet() : readGroups(list);
}

enum class Intent { view, other, malformed };

Intent readIntent(const PDFObject& intent) {
    if (intent.isNull()) return Intent::view;
    if (const auto name = intent.name()) return name == "View" ? Intent::view : Intent::other;
    if (!intent.isArray() || intent.size() > maximumIntents) return Intent::malformed;
    // An empty array therefore counts as other. Finding View doesn't end the loop, since a later
    // entry that is no name still makes the intent malformed.
    Intent result = Intent::other;
    for (std::size_t i = 0; i < intent.size(); ++i) {
        const auto name = intent[i].name();
        if (!name) return Intent::malformed;
        if (name == "View") result = Intent::view;
    }
    return result;
}

std::string readName(const PDFObject& name) {
    const auto bytes = name.string();
    // Bounds the stored bytes before they are decoded; the text has its own limit because decoding
    // can change the length.
    if (bytes && bytes->size() <= maximumNameBytes)
        if (const auto text = name.text();
            text && text->size() <= maximumLayerName && !trimmed(*text).empty())
            return *text;
    return "PDF Layer";
}

}  // namespace

std::optional<PDFOptionalContent> PDFOptionalContent::read(const PDFObject& catalog) {
    const PDFObject properties = catalog["OCProperties"], configuration = properties["D"];
    if (!configuration.isDictionary()) return std::nullopt;
    // Visibility that changes with the zoom or on printing can't be kept.
    const PDFObject automatic = configuration["AS"];
    if (!automatic.isNull() && (!automatic.isArray() || automatic.size() > 0)) return std::nullopt;
    const PDFObject intent = configuration["Intent"], baseState = configuration["BaseState"];
    if (!intent.isNull() && intent.name() != "View") return std::nullopt;
    if (!baseState.isNull() && baseState.name() != "ON" && baseState.name() != "OFF")
        return std::nullopt;

    const auto all = readGroups(properties["OCGs"]);
    const auto on = readSwitches(configuration["ON"]), off = readSwitches(configuration["OFF"]);
    if (!all || !on || !off) return std::nullopt;
    const auto isKnown = [&](const PDFObject& group) { return all->contains(group); };
    if (!std::ranges::all_of(*on, isKnown) || !std::ranges::all_of(*off, isKnown))
        return std::nullopt;
    // A group in both lists has no clear state.
    if (std::ranges::any_of(*on, [&](const PDFObject& group) { return off->contains(group); }))
        return std::nullopt;

    PDFOptionalContent content;
    const bool startsHidden = baseState.name() == "OFF";
    for (const PDFObject& group : *all) {
        const Intent groupIntent = readIntent(group["Intent"]);
        if (groupIntent == Intent::malformed) continue;
        // With BaseState OFF a group shows only if ON lists it; otherwise it shows unless OFF
        // lists it. Groups without the View intent ignore both lists and show.
        const bool isVisible = groupIntent == Intent::other || on->contains(group) ||
                               !(startsHidden || off->contains(group));
        content.groups.emplace(group, Group{group, readName(group["Name"]), isVisible});
    }
    return content;
}

}  // namespace zerafin
