/*
 * Gives a session its objects by encoding a document with them and opening it, so they take the
 * same way as objects from a file.
 */
#include "core/session/TestSession.h"

namespace zerafin::test {

TestSession::TestSession(std::vector<DrawingObject> objects) : DocumentSession(sessionSetup()) {
    if (objects.empty()) return;
    NativeDocumentContent content = documentContent();
    for (auto& object : objects) {
        object.artboardID = activeArtboardID();
        object.layerID = activeLayerID();
    }
    content.objects = std::move(objects);
    openNativeDocument(NativeDocumentFormat::encode(content).span());
}

}  // namespace zerafin::test
