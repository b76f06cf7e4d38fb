#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/color/ColorProfileTable.h"
#include "core/document/NativeDocumentContent.h"
#include "core/document/StoredObject.h"
#include "platform/json/Coding.h"

// A document as it stands in its file, of any version.
namespace zerafin {

struct StoredPosition {
    double x = 0, y = 0;

    static constexpr auto fields() {
        return std::tuple{json::field("x", &StoredPosition::x),
                          json::field("y", &StoredPosition::y)};
    }
    bool operator==(const StoredPosition&) const = default;
};

struct StoredLayer {
    UUID id;
    std::string name;
    std::optional<bool> isVisible, isLocked;

    static constexpr auto fields() {
        return std::tuple{json::field("id", &StoredLayer::id),
                          json::field("isLocked", &StoredLayer::isLocked),
                          json::field("isVisible", &StoredLayer::isVisible),
                          json::field("name", &StoredLayer::name)};
    }
    bool operator==(const StoredLayer&) const = default;
};

struct StoredArtboard {
    UUID id;
    std::string name;
    StoredRect bounds;
    std::optional<StoredPosition> position;
    std::optional<PreviewColor> previewColor;
    std::optional<ArtboardLayout> layout;
    std::optional<bool> isVisible, isLocked, paletteOnly;
    std::optional<std::string> cmykBlendingProfileID;
    std::optional<std::vector<StoredLayer>> layers;

    static constexpr auto fields() {
        using A = StoredArtboard;
        return std::tuple{
            json::field("bounds", &A::bounds),
            json::fieldWithDefault("cmykBlendingProfileID", &A::cmykBlendingProfileID),
            json::field("id", &A::id),
            json::field("isLocked", &A::isLocked),
            json::field("isVisible", &A::isVisible),
            json::field("layers", &A::layers),
            json::field("layout", &A::layout),
            json::field("name", &A::name),
            json::fieldWithDefault("paletteOnly", &A::paletteOnly),
            json::field("position", &A::position),
            json::field("previewColor", &A::previewColor)};
    }
    bool operator==(const StoredArtboard&) const = default;
};

// The profile table is no member: it is read before and written after the others.
struct StoredDocument {
    std::string format;
    std::int64_t version = 0;
    std::optional<StoredArtboard> artboard;  // before documents had several
    std::optional<std::vector<StoredArtboard>> artboards;
    std::optional<StoredLayer> layer;  // before artboards had layers of their own
    std::vector<StoredObject> objects;
    std::optional<SnapSettings> snapping;
    std::optional<DocumentPalette> palette;
    std::optional<ArtboardSize> defaultArtboardSize;
    std::optional<NativeDocumentWindowState> sessionWindow;
    std::optional<std::map<std::string, ArtboardPreview>> sessionArtboardPreviews;
    std::optional<DrawingToolSettings> sessionToolSettings;

    static StoredDocument from(const NativeDocumentContent&, const ColorProfileTable&);
    // With defaults for what the version didn't have yet. Throws
    // NativeDocumentError::invalidContent.
    NativeDocumentContent content(const ColorProfileTable&) const;

    static constexpr auto fields() {
        using D = StoredDocument;
        return std::tuple{
            json::field("artboard", &D::artboard),
            json::field("artboards", &D::artboards),
            json::fieldWithDefault("defaultArtboardSize", &D::defaultArtboardSize),
            json::field("format", &D::format),
            json::field("layer", &D::layer),
            json::field("objects", &D::objects),
            json::fieldWithDefault("palette", &D::palette),
            json::fieldWithDefault("sessionArtboardPreviews", &D::sessionArtboardPreviews),
            json::fieldWithDefault("sessionToolSettings", &D::sessionToolSettings),
            json::fieldWithDefault("sessionWindow", &D::sessionWindow),
            json::field("snapping", &D::snapping),
            json::field("version", &D::version)};
    }
    bool operator==(const StoredDocument&) const = default;
};

// Whether a document keeps to the version that it declares: it has nothing newer, and all that the
// version demands. `source` is what the document was decoded from.
bool keepsToItsVersion(const StoredDocument&, const json::Value& source, const ColorProfileTable&);
bool keepsToItsVersion(const StoredObject&, std::int64_t version);

// Until version 30, which gave the choice, the body of a line always lay where it does now on
// demand.
void restoreLinePlacement(DrawingObject&);

}  // namespace zerafin
