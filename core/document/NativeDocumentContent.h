#pragma once

#include <map>
#include <optional>

#include "core/color/DocumentPalette.h"
#include "core/model/Artboard.h"
#include "core/model/DrawingObject.h"
#include "core/model/DrawingToolSettings.h"
#include "core/snapping/SnapSettings.h"
#include "platform/base/SharedList.h"

namespace zerafin {

// All that a document holds.
struct NativeDocumentContent {
    SharedList<Artboard> artboards;
    DrawingObjects objects;  // of all artboards, bottom first
    SnapSettings snapping;
    DocumentPalette palette;
    ArtboardSize defaultArtboardSize;

    static constexpr std::size_t maximumObjects = 10'000;
    static constexpr std::size_t maximumArtboards = 256;
    static constexpr std::size_t maximumGuides = 16'384;
    static constexpr std::size_t maximumVertices = 100'000;
    static constexpr std::size_t maximumTextLength = 1'000'000;  // UTF-16 units

    // Whether the content may exist: nothing that fails is written, returned by the reader or
    // committed by an edit. Throws NativeDocumentError::tooComplex or ::invalidContent. Given
    // valid content that this one was made from, looks only at what differs.
    void validate(const NativeDocumentContent* before = nullptr) const;

    bool operator==(const NativeDocumentContent&) const = default;

  private:
    void validateAllButObjects() const;
    bool staysValid(const NativeDocumentContent& before) const;
};

// Whether all texts together are short enough for a document. Given a list of which that is true,
// looks only at what differs.
bool textLengthIsWithinLimit(const DrawingObjects&, const DrawingObjects& before = {});

// The window that last saved a document.
struct NativeDocumentWindowState {
    double width = 0, height = 0;
    bool isFullScreen = false;

    bool isValid() const;

    static constexpr auto fields() {
        using S = NativeDocumentWindowState;
        return std::tuple{json::field("width", &S::width), json::field("height", &S::height),
                          json::field("isFullScreen", &S::isFullScreen)};
    }
    bool operator==(const NativeDocumentWindowState&) const = default;
};

using ArtboardPreviews = std::map<UUID, ArtboardPreview>;

// A document with the state in which it was last edited.
struct NativeDocumentFile {
    NativeDocumentContent content;
    std::optional<NativeDocumentWindowState> sessionWindow;
    ArtboardPreviews sessionArtboardPreviews;
    std::optional<DrawingToolSettings> sessionToolSettings;

    bool operator==(const NativeDocumentFile&) const = default;
};

}  // namespace zerafin
