#include "core/document/NativeDocumentContent.h"

#include <unordered_map>
#include <unordered_set>

#include "core/base/NativeDocumentError.h"
#include "core/geometry/Coordinates.h"
#include "core/model/CircularRepeat.h"
#include "core/model/ConcentricCorners.h"
#include "core/model/ObjectGroups.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

void require(bool condition,
             NativeDocumentError::Reason reason = NativeDocumentError::invalidContent) {
    if (!condition) throw NativeDocumentError(reason);
}

void requireSize(bool withinLimit) {
    require(withinLimit, NativeDocumentError::tooComplex);
}

bool isArtboardExtent(double value) {
    return value > 0 && value <= maximumCoordinate;
}

std::size_t textLength(const DrawingObjects& objects) {
    std::size_t length = 0;
    for (const auto& object : objects)
        if (const auto* text = object.geometry.as<NativeText>())
            for (const auto& run : text->runs) length += utf16Length(run.text);
    return length;
}

// Every id of a document stands for one thing only.
class UsedIDs {
  public:
    void add(const UUID& id) { require(ids.insert(id).second); }
    const std::unordered_set<UUID>& all() const { return ids; }

  private:
    std::unordered_set<UUID> ids;
};

}  // namespace

void NativeDocumentContent::validate() const {
    requireSize(objects.size() <= maximumObjects);
    requireSize(artboards.size() <= maximumArtboards);
    std::size_t guideCount = 0;
    for (const auto& artboard : artboards) {
        requireSize(artboard.layers.size() <= DrawingLayer::maximumCount);
        requireSize(artboard.layout.guides.size() <= LayoutGuide::maximumCount);
        guideCount += artboard.layout.guides.size();
    }
    requireSize(guideCount <= maximumGuides);

    require(isArtboardExtent(defaultArtboardSize.width) &&
            isArtboardExtent(defaultArtboardSize.height));
    require(palette.isValid());
    require(snapping.isValid() && !artboards.empty());
    for (const auto& artboard : artboards) require(artboard.isValid());
    for (const auto& artboard : artboards) {
        require(!artboard.layers.empty());
        for (const auto& layer : artboard.layers) require(layer.isValid());
    }

    UsedIDs used;
    std::unordered_map<UUID, UUID> artboardOfLayer;
    for (const auto& artboard : artboards) used.add(artboard.id);
    for (const auto& artboard : artboards)
        for (const auto& layer : artboard.layers) {
            used.add(layer.id);
            artboardOfLayer.emplace(layer.id, artboard.id);
        }
    for (const auto& artboard : artboards)
        for (const auto& guide : artboard.layout.guides) used.add(guide.id);

    requireSize(textLength(objects) <= maximumTextLength);
    std::size_t vertexCount = 0;
    for (const auto& object : objects) {
        require(object.appearance.hasValidSwatchLinks(palette));
        used.add(object.id);
        const auto layer = artboardOfLayer.find(object.layerID);
        require(layer != artboardOfLayer.end() && layer->second == object.artboardID);
        require(object.isValid());
        const auto vertices = object.geometry.vertices();
        vertexCount += vertices.size();
        requireSize(vertexCount <= maximumVertices);
        for (const auto& vertex : vertices) used.add(vertex.id);
    }

    validateGroupPaths(objects, used.all());
    validateCircularRepeats(objects);
    try {
        resolveConcentricPairs(objects);
    } catch (const ConcentricFailure&) {
        require(false);
    }
}

bool NativeDocumentWindowState::isValid() const {
    const auto isValid = [](double extent) { return extent >= 1 && extent <= 100'000; };
    return isValid(width) && isValid(height);
}

}  // namespace zerafin
