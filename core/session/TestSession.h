#pragma once

#include <functional>
#include <random>
#include <string>
#include <vector>

#include "core/color/BundledPalettes.h"
#include "core/model/TestObjects.h"
#include "core/session/DocumentSession.h"
#include "platform/draw/Image.h"

// What the tests of the editing session share.
namespace zerafin::test {

inline DocumentSession::Setup sessionSetup() {
    static ColorPickerMemory memory;
    return {.palette = BundledPalettes::essentials(), .colorPickerMemory = &memory};
}

// A session with these objects on its first layer.
struct TestSession : DocumentSession {
    TestSession(std::vector<DrawingObject> objects = {}) : DocumentSession(sessionSetup()) {
        if (objects.empty()) return;
        NativeDocumentContent content = documentContent();
        for (auto& object : objects) {
            object.artboardID = activeArtboardID();
            object.layerID = activeLayerID();
        }
        content.objects = std::move(objects);
        openNativeDocument(NativeDocumentFormat::encode(content).span());
    }
};

inline Data picture() {
    return Image(1, 1, ColorSpace::sRGB(), {0, 0, 0, 255}).png();
}

// ---- Walks: whatever a user does, the session keeps its promises.

using Random = std::mt19937_64;

inline int pick(Random& random, int count) {
    return std::uniform_int_distribution(0, count - 1)(random);
}
template <class List>
const auto& pickFrom(Random& random, const List& list) {
    return list[pick(random, static_cast<int>(list.size()))];
}

// The id of one of these, or one that nothing has. A reference, since hosts hand in ids as they
// find them in the session's properties, which the command may be about to change.
template <class Records>
const UUID& anyID(Random& random, const Records& records) {
    static const UUID unknown = id(99);
    if (records.empty() || !pick(random, 20)) return unknown;
    const auto& chosen = *(records.begin() + pick(random, static_cast<int>(records.size())));
    if constexpr (std::is_same_v<Records, IDSet>)
        return chosen;
    else
        return chosen.id;
}

struct WalkStep {
    std::string name;
    std::function<void(DocumentSession&, Random&)> take;
};

// Each group of commands has its own, beside its tests.
std::vector<WalkStep> viewSteps();
std::vector<WalkStep> selectionSteps();
std::vector<WalkStep> layerSteps();
std::vector<WalkStep> artboardSteps();
std::vector<WalkStep> arrangeSteps();
std::vector<WalkStep> clipboardSteps();
std::vector<WalkStep> pointerSteps();
std::vector<WalkStep> pointEditingSteps();
std::vector<WalkStep> placingSteps();
std::vector<WalkStep> paletteSteps();
std::vector<WalkStep> appearanceSteps();
std::vector<WalkStep> gradientSteps();
std::vector<WalkStep> textSteps();
std::vector<WalkStep> shapeSteps();

}  // namespace zerafin::test
