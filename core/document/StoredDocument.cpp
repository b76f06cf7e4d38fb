/*
 * Converts between the document in memory and the form that stands in its file. Storing produces
 * the current shape alone, a list of artboards with layers in each, and leaves the older single
 * artboard, the common layer and the session members unset. Restoring takes the older shapes as
 * well, fills absent members with defaults and adjusts some by version. Color profiles are held in
 * the table passed in, and an artboard stores just an ID into it.
 */
#include "core/document/StoredDocument.h"

#include <unordered_map>

#include "core/document/NativeDocumentFormat.h"

namespace zerafin {

namespace {

StoredArtboard store(const Artboard& artboard, const ColorProfileTable& profiles) {
    StoredArtboard stored{.id = artboard.id,
                          .name = artboard.name,
                          .bounds = StoredRect::from(artboard.bounds),
                          .position = StoredPosition{artboard.position.x, artboard.position.y},
                          .previewColor = artboard.previewColor,
                          .layout = artboard.layout,
                          .isVisible = artboard.isVisible,
                          .isLocked = artboard.isLocked,
                          .paletteOnly = artboard.paletteOnly};
    // A profile that the table has no ID for leaves the member unset, so the table must hold the
    // artboards' profiles before they are stored.
    if (artboard.cmykBlendingProfile)
        if (const std::string* id = profiles.id(*artboard.cmykBlendingProfile))
            stored.cmykBlendingProfileID = *id;
    // Set even when the artboard has no layers, so that a stored artboard has the member in any
    // case.
    auto& layers = stored.layers.emplace();
    for (const auto& layer : artboard.layers)
        layers.push_back({layer.id, layer.name, layer.isVisible, layer.isLocked});
    return stored;
}

Artboard restore(const StoredArtboard& stored, const ColorProfileTable& profiles) {
    Artboard artboard{.id = stored.id,
                      .name = stored.name,
                      .bounds = stored.bounds.rect(),
                      .previewColor = stored.previewColor.value_or(PreviewColor::white()),
                      .isVisible = stored.isVisible.value_or(true),
                      .isLocked = stored.isLocked.value_or(false),
                      .paletteOnly = stored.paletteOnly.value_or(false),
                      .layers = {},
                      .layout = stored.layout.value_or(ArtboardLayout{})};
    // Without a stored position the artboard keeps the one that it was constructed with.
    if (stored.position) artboard.position = {stored.position->x, stored.position->y};
    // An ID unknown to the table leaves the artboard without a profile; it doesn't throw.
    if (stored.cmykBlendingProfileID)
        if (const Data* profile = profiles.profile(*stored.cmykBlendingProfileID))
            artboard.cmykBlendingProfile = *profile;
    if (stored.layers)
        for (const auto& layer : *stored.layers)
            artboard.layers.push_back({layer.id, layer.name, layer.isVisible.value_or(true),
                                       layer.isLocked.value_or(false)});
    return artboard;
}

// Early documents had one layer for all artboards. The first artboard takes it over; each other one
// gets a layer of its own, to which its objects move.
void divideCommonLayer(const StoredLayer& common, std::vector<Artboard>& artboards,
                       std::vector<DrawingObject>& objects) {
    // Leads from an artboard's ID to the layer that now stands for the common one there. With
    // artboards A and B and common layer L, A maps to L and B to a new layer R: an object of B on
    // L moves to R, while one of A stays on L.
    std::unordered_map<UUID, UUID> layerOfArtboard;
    for (auto& artboard : artboards) {
        // Compares addresses, so the loop has to run over references to the elements. With no
        // artboards it doesn't run, and front() isn't called on an empty list.
        const bool isFirst = &artboard == &artboards.front();
        // The new IDs are random: reading the same old document twice gives different ones, until
        // it is written in the current shape.
        const DrawingLayer layer{.id = isFirst ? common.id : UUID::random(), .name = common.name};
        artboard.layers = {layer};
        layerOfArtboard.emplace(artboard.id, layer.id);
    }
    for (auto& object : objects) {
        const auto layer = layerOfArtboard.find(object.artboardID);
        // Objects on an unknown artboard, or on a layer other than the common one, stay as they
        // are.
        if (layer != layerOfArtboard.end() && object.layerID == common.id)
            object.layerID = layer->second;
    }
}

}  // namespace

// Overwrites the flag in both directions, giving false to shapes without lines, so it must not run
// on objects whose stored choice counts.
void restoreLinePlacement(DrawingObject& object) {
    const auto* compound = object.geometry.as<CompoundPath>();
    object.appearance.strokeStyle.usesLegacyLinePlacement =
        object.geometry.is<LineGeometry>() || (compound && !compound->lines.empty());
}

StoredDocument StoredDocument::from(const NativeDocumentContent& content,
                                    const ColorProfileTable& profiles) {
    // The version is the current one whatever the content was read from, since everything stored
    // here has the current shape.
    StoredDocument stored{.format = "com.zerafin.document",
                          .version = NativeDocumentFormat::currentVersion,
                          .snapping = content.snapping,
                          .palette = content.palette,
                          .defaultArtboardSize = content.defaultArtboardSize};
    auto& artboards = stored.artboards.emplace();
    for (const auto& artboard : content.artboards) artboards.push_back(store(artboard, profiles));
    stored.objects.reserve(content.objects.size());
    for (const auto& object : content.objects) stored.objects.push_back(StoredObject::from(object));
    return stored;
}

NativeDocumentContent StoredDocument::content(const ColorProfileTable& profiles) const {
    std::vector<DrawingObject> restoredObjects;
    restoredObjects.reserve(objects.size());
    // Throws at the first invalid object, before any artboard is restored.
    for (const auto& object : objects) restoredObjects.push_back(object.object());
    if (version < 30)
        for (auto& object : restoredObjects) restoreLinePlacement(object);

    // The list wins if a document has both it and the single artboard; with neither, there are no
    // artboards.
    std::vector<Artboard> restoredArtboards;
    if (artboards)
        for (const auto& stored : *artboards)
            restoredArtboards.push_back(restore(stored, profiles));
    else if (artboard)
        restoredArtboards.push_back(restore(*artboard, profiles));
    // Needs both lists complete, as it changes them. It depends on the member being there, not on
    // the version, and replaces any layers the artboards brought along.
    if (layer) divideCommonLayer(*layer, restoredArtboards, restoredObjects);

    const DocumentPalette restoredPalette =
        palette.value_or(DocumentPalette{.name = "Document Palette"});
    // Only a palette that was really stored, in a version below 31, gets restoringBundledID(); the
    // default made above is passed on unchanged.
    return {
        .artboards = std::move(restoredArtboards),
        .objects = std::move(restoredObjects),
        .snapping = snapping.value_or(SnapSettings::unsnapped),
        .palette = palette && version < 31 ? restoredPalette.restoringBundledID() : restoredPalette,
        .defaultArtboardSize = defaultArtboardSize.value_or(ArtboardSize{})};
}

}  // namespace zerafin
