/*
 * Turns objects into clipboard bytes and back. Encoding writes one JSON list of geometries with
 * parallel lists beside it, in which entry i belongs to object i, and replaces links between
 * objects by indices. Decoding accepts the versions it knows, checks the lists against the version
 * they claim, and builds the objects as a stored document of the matching version would. The
 * pasted objects get new IDs, and content that breaks a rule yields no result at all rather than a
 * part of it.
 */
#include "core/session/clipboard/ClipboardPayload.h"

#include <algorithm>

#include "core/base/NativeDocumentError.h"
#include "core/color/ColorProfileTable.h"
#include "core/document/StoredDocument.h"
#include "core/model/ConcentricCorners.h"
#include "core/model/ObjectGroups.h"
#include "platform/json/Coding.h"

namespace zerafin::ClipboardPayload {

namespace {

constexpr int oldestVersion = 2, maximumDepth = 32;

// Payloads and documents learnt the same things at the same time. For each version of a payload,
// the document version whose objects have what its own may have.
constexpr int documentVersions[] = {6,  6,  6,  6,  7,  8,  9,  12, 13, 14, 16, 17, 18, 20, 21, 22,
                                    24, 25, 28, 29, 30, 32, 33, 35, 36, 37, 39, 40, 41, 42, 45, 46};
// A new payload version needs a new entry here, or this won't compile. Entries are found by
// version - oldestVersion: version 12 takes index 10 and so document version 16.
static_assert(std::size(documentVersions) == currentVersion - oldestVersion + 1);

// The exception doesn't leave decode(), which turns it into nullopt.
void require(bool condition) {
    if (!condition) throw NativeDocumentError(NativeDocumentError::invalidContent);
}

// One entry for each object.
template <class T>
using Column = std::optional<std::vector<T>>;

// The colour profiles are no member: they are read before and written after the others.
struct Payload {
    std::int64_t version = currentVersion;
    std::vector<DrawingGeometry> geometries;
    Column<SharedList<UUID>> groupPaths;
    Column<ObjectTransform> transforms;
    Column<std::optional<ObjectTransform>> frameBases;
    Column<StoredAppearance> appearances;
    Column<std::optional<ObjectPadding>> paddings;
    // An index survives the change of IDs when pasting; an ID would not.
    Column<std::optional<std::int64_t>> concentricOuterIndices;

    static constexpr auto fields() {
        using P = Payload;
        // These names are the format itself. Renaming one would leave payloads written earlier
        // unreadable or missing a list.
        return std::tuple{json::field("version", &P::version),
                          json::field("geometries", &P::geometries),
                          json::field("groupPaths", &P::groupPaths),
                          json::field("transforms", &P::transforms),
                          json::field("frameBases", &P::frameBases),
                          json::field("appearances", &P::appearances),
                          json::field("paddings", &P::paddings),
                          json::field("concentricOuterIndices", &P::concentricOuterIndices)};
    }
};

}  // namespace

// Gives nullopt for no objects, for too many objects or colour profiles, and for text longer than
// maximumBytes, the same limit that decode() applies.
std::optional<Data> encode(const DrawingObjects& objects) {
    if (objects.empty() || objects.size() > NativeDocumentContent::maximumObjects)
        return std::nullopt;
    std::vector<SourceColor> colors;
    for (const auto& object : objects)
        for (auto& color : object.appearance.colors())
            if (color.iccProfile) colors.push_back(std::move(color));
    const ColorProfileTable profiles(colors);
    if (profiles.profiles().size() > ColorProfileTable::maximumCount) return std::nullopt;

    Payload payload;
    const auto positions = positionsByID(objects);
    const auto any = [&](auto has) { return std::ranges::any_of(objects, has); };
    // These two lists are left out unless some object needs them. Once there, a list needs an
    // entry for every object, empty ones included, or checkColumns() refuses it.
    if (any([](const auto& object) { return !object.groupPath.empty(); }))
        payload.groupPaths.emplace();
    if (any([](const auto& object) { return object.frameBasis.has_value(); }))
        payload.frameBases.emplace();
    payload.transforms.emplace();
    payload.appearances.emplace();
    payload.paddings.emplace();
    payload.concentricOuterIndices.emplace();
    for (const auto& object : objects) {
        payload.geometries.push_back(object.geometry);
        if (payload.groupPaths) payload.groupPaths->push_back(object.groupPath);
        payload.transforms->push_back(object.transform);
        if (payload.frameBases) payload.frameBases->push_back(object.frameBasis);
        payload.appearances->push_back(StoredAppearance::from(object.appearance));
        payload.paddings->push_back(object.padding);
        // Stays empty if the outer object wasn't copied along, which drops the link. For A and B
        // with A around B, the list is null, 0.
        auto& outer = payload.concentricOuterIndices->emplace_back();
        if (object.concentricOuterID)
            if (const auto found = positions.find(*object.concentricOuterID)) outer = *found;
    }
    const std::string text = profiles.write(payload, json::Layout::compact);
    if (text.size() > maximumBytes) return std::nullopt;
    return Data(std::string_view(text));
}

namespace {

// A key may appear only from the version that introduced it, and then needs a full list. Leaving
// out a required one is allowed only before that version: version 17 must not have paddings,
// version 18 must.
void checkColumns(const Payload& payload, const json::Value& source) {
    const auto check = [&](std::string_view key, const auto& column, int since, bool isRequired) {
        if (source.find(key))  // null is no list
            require(payload.version >= since && column &&
                    column->size() == payload.geometries.size());
        else
            require(!isRequired || payload.version < since);
    };
    check("transforms", payload.transforms, oldestVersion, false);
    check("appearances", payload.appearances, 6, true);
    check("paddings", payload.paddings, 18, true);
    check("concentricOuterIndices", payload.concentricOuterIndices, 19, true);
    check("frameBases", payload.frameBases, 26, false);
    check("groupPaths", payload.groupPaths, 33, false);
}

// As a document would store it. An empty list counts like one with entries: it has its key.
StoredGeometry stored(const DrawingGeometry& geometry, const json::Value& source) {
    auto result = StoredGeometry::from(geometry);
    const auto compound = source.find("compound");
    if (!compound) return result;
    const json::Value members = compound->member("_0");
    const auto keepEmpty = [&](std::string_view key, auto& list) {
        // Restores the trace of an empty list, so that keepsToItsVersion() can judge a key the
        // payload's version may not have known.
        if (!list && members.find(key)) list.emplace();
    };
    keepEmpty("openContours", result.openContours);
    keepEmpty("lines", result.lines);
    keepEmpty("welds", result.welds);
    return result;
}

DrawingObjects restoredObjects(const Payload& payload, const json::Value& source,
                               int documentVersion) {
    const std::size_t count = payload.geometries.size();
    require(count > 0 && count <= NativeDocumentContent::maximumObjects);
    // All IDs are made before any object, because an object can name an outer one that comes later
    // in the list.
    std::vector<UUID> ids(count);
    std::ranges::generate(ids, UUID::random);
    // Without the list each object gets an empty path, so the index below is valid either way.
    const auto groupPaths =
        remapGroupPaths(payload.groupPaths.value_or(std::vector<SharedList<UUID>>(count)));

    DrawingObjects objects;
    source.member("geometries").forEachElement([&](std::size_t i, const json::Value& geometry) {
        StoredObject entry{.id = ids[i], .geometry = stored(payload.geometries[i], geometry)};
        if (payload.transforms) entry.transform = (*payload.transforms)[i];
        if (payload.frameBases) entry.frameBasis = (*payload.frameBases)[i];
        if (payload.appearances) entry.appearance = (*payload.appearances)[i];
        if (payload.paddings) entry.padding = (*payload.paddings)[i];
        if (!groupPaths[i].empty()) entry.groupPath = groupPaths[i].vector();
        if (payload.concentricOuterIndices)
            if (const auto outer = (*payload.concentricOuterIndices)[i]) {
                // The index comes from the payload, so it is checked before it is used: with 3
                // objects, only 0 to 2 pass.
                require(*outer >= 0 && *outer < static_cast<std::int64_t>(count));
                entry.concentricOuterID = ids[*outer];
            }
        // Judges the entry as it was stored, before the steps below bring it up to the present
        // form.
        require(keepsToItsVersion(entry, documentVersion));

        DrawingObject object = entry.object();
        if (documentVersion < 30) restoreLinePlacement(object);
        require(documentVersion >= 40 || !object.geometry.hasFractionalCoordinates());
        // Pasting the same payload twice must not give two objects the same vertex IDs.
        object.geometry = object.geometry.withFreshVertexIDs();
        require(object.isValid());
        objects.push_back(std::move(object));
    });
    // Groups and concentric links span several objects, so they can be checked only once the list
    // is complete.
    validateGroupPaths(objects, positionsByID(objects));
    resolveConcentricPairs(objects);
    require(documentVersion >= 28 || concentricLinksAreValid(objects));
    return objects;
}

}  // namespace

std::optional<DrawingObjects> decode(std::span<const std::uint8_t> bytes) {
    // Too long an input is turned down before any parsing.
    if (bytes.size() > maximumBytes) return std::nullopt;
    try {
        json::Document document(bytes, maximumDepth);
        const json::Value source = document.root();
        const std::int64_t version = source.member("version").asInteger();
        // Also keeps the index into documentVersions within the table.
        require(version >= oldestVersion && version <= currentVersion);
        const int documentVersion = documentVersions[version - oldestVersion];

        const auto profiles = ColorProfileTable::fromDocument(source);
        require(documentVersion >= 16 || profiles.profiles().empty());
        // The context has to be filled before the payload is decoded, since decoding reads from
        // it.
        document.context.set(profiles);
        document.context.set(AllowsPreviewEncoding{documentVersion >= 41});
        Payload payload;
        json::decode(source, payload);
        // Has to come before restoredObjects(), which indexes every list by the geometry's
        // position and would read past the end of a shorter one.
        checkColumns(payload, source);
        // Malformed JSON, content that breaks a rule and concentric links that can't be resolved
        // all end as nullopt. Other exceptions pass through to the caller.
        return restoredObjects(payload, source, documentVersion);
    } catch (const json::DecodingError&) {
    } catch (const NativeDocumentError&) {
    } catch (const ConcentricFailure&) {
    }
    return std::nullopt;
}

}  // namespace zerafin::ClipboardPayload
