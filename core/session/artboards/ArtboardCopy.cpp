/*
 * Copies layers and objects onto a new board, and gives the layers fresh ids that the copied
 * objects are then pointed at.
 */
#include "core/session/artboards/ArtboardCopy.h"

#include <unordered_map>

#include "core/model/ObjectGroups.h"

namespace zerafin {

ArtboardCopy::ArtboardCopy(Artboard target, std::span<const DrawingLayer> layers,
                           const DrawingObjects& originals)
    : board(std::move(target)), objects(remapConcentricLinks(originals, {})) {
    std::unordered_map<UUID, UUID> copies;
    std::vector<DrawingLayer> copied(layers.begin(), layers.end());
    // The right side is evaluated first, so the map is keyed by the old id before the layer takes
    // the new one.
    for (auto& layer : copied) layer.id = copies[layer.id] = UUID::random();
    board.layers = std::move(copied);
    for (std::size_t i = 0; i < objects.size(); ++i) {
        DrawingObject& object = objects.edit(i);
        object.artboardID = board.id;
        // Throws if an object lies on a layer that wasn't passed in.
        object.layerID = copies.at(object.layerID);
    }
}

}  // namespace zerafin
