/*
 * Collects the distinct ICC profiles that a document uses and decides whether an edit keeps their
 * number within what a file can hold. The overloads of addProfiles walk artboards, palette and
 * objects into one set, in which equal profiles count once. The limit check looks at the changed
 * parts first and walks the whole document only if they don't settle it.
 */
#include "core/document/DocumentProfiles.h"

#include <algorithm>

#include "core/color/ColorProfileTable.h"

namespace zerafin {

namespace {

void addProfile(ColorProfiles& profiles, const std::optional<Data>& profile) {
    if (profile) profiles.insert(*profile);
}
void addProfiles(ColorProfiles& profiles, const SharedList<Artboard>& artboards) {
    for (const auto& artboard : artboards) {
        addProfile(profiles, artboard.cmykBlendingProfile);
        addProfile(profiles, artboard.previewColor.source.iccProfile);
    }
}
void addProfiles(ColorProfiles& profiles, const DocumentPalette& palette) {
    for (const auto& swatch : palette.swatches) addProfile(profiles, swatch.color.iccProfile);
    for (const auto& swatch : palette.gradientSwatches)
        for (const auto& stop : swatch.gradient.stops) addProfile(profiles, stop.color.iccProfile);
}
void addProfiles(ColorProfiles& profiles, const DrawingObject& object) {
    for (const auto& color : object.appearance.colors()) addProfile(profiles, color.iccProfile);
}

}  // namespace

ColorProfiles colorProfiles(const NativeDocumentContent& content) {
    ColorProfiles profiles;
    addProfiles(profiles, content.artboards);
    addProfiles(profiles, content.palette);
    for (const auto& object : content.objects) addProfiles(profiles, object);
    return profiles;
}

// Most edits bring no profile that wasn't there; then nothing needs to be counted.
bool profilesStayWithinLimit(const NativeDocumentContent& before,
                             const NativeDocumentContent& after, const ObjectChanges& changes) {
    ColorProfiles known, added;
    // Removed indices refer to the earlier content and added ones to the later; they can't be
    // exchanged.
    for (const auto i : changes.removed) addProfiles(known, before.objects[i]);
    for (const auto i : changes.added) addProfiles(added, after.objects[i]);
    if (before.artboards != after.artboards) {
        addProfiles(known, before.artboards);
        addProfiles(added, after.artboards);
    }
    if (before.palette != after.palette) {
        addProfiles(known, before.palette);
        addProfiles(added, after.palette);
    }
    // If an object with profile A is replaced by another with A, nothing new came in and the
    // earlier count still bounds the later one. A profile used only in unchanged parts isn't in
    // known, which merely leads to the full count.
    return std::ranges::all_of(added, [&](const Data& one) { return known.contains(one); }) ||
           colorProfiles(after).size() <= ColorProfileTable::maximumCount;
}

}  // namespace zerafin
