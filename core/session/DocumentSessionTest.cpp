#include <gtest/gtest.h>

#include "core/color/TestColors.h"
#include "core/session/TestSession.h"

namespace zerafin::test {
namespace {

TEST(DocumentSession, beginsWithAnEmptyArtboard) {
    DocumentSession session(sessionSetup());
    ASSERT_EQ(session.artboards().size(), 1u);
    EXPECT_EQ(session.artboard().name, "Artboard 1");
    EXPECT_EQ(session.artboard().bounds, (Rect{0, 0, 1000, 1000}));
    EXPECT_EQ(session.layer().name, "Layer 1");
    EXPECT_EQ(session.status(), "Drag to draw a rectangle");
    EXPECT_EQ(session.revision(), 0u);
    EXPECT_FALSE(session.canUndo());
}

TEST(DocumentSession, takesInvalidSnappingForNone) {
    auto setup = sessionSetup();
    setup.snapping.pixel = false;
    setup.scaleRatio = 0;
    EXPECT_EQ(DocumentSession(setup).snapping(), SnapSettings());
    setup.scaleRatio = 2;
    EXPECT_FALSE(DocumentSession(setup).snapping().pixel);
}

TEST(DocumentSession, opensWhatItSaved) {
    TestSession session({rectangle(1, {0, 0, 10, 10})});
    session.addArtboard();
    session.setArtboardPreview(ArtboardPreview::dark);
    const auto saved = session.nativeDocumentData(NativeDocumentWindowState{800, 600, false});
    const auto content = session.documentContent();

    int calls = 0;
    session.setZoom(3, {});
    session.onChange = [&] {
        ++calls;
        EXPECT_EQ(session.documentContent(), content);  // never half of each
    };
    EXPECT_EQ(session.openNativeDocument(saved.span())->width, 800);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(session.zoom(), 1);
    EXPECT_FALSE(session.canUndo());
    EXPECT_EQ(session.previewMode(session.artboards()[1].id), ArtboardPreview::dark);

    session.onChange = nullptr;
    const auto revision = session.revision();
    EXPECT_THROW(session.openNativeDocument(Data("{}").span()), NativeDocumentError);
    EXPECT_EQ(session.documentContent(), content);
    EXPECT_EQ(session.revision(), revision);
}

TEST(DocumentSession, canSaveWithAsManyProfilesAsAFileHolds) {
    std::vector<DrawingObject> objects;
    for (int i = 0; i < 1024; ++i) {
        objects.push_back(rectangle(i + 1, {0, 0, 9, 9}));
        objects.back().appearance.fill = colorOfProfile(i);
    }
    TestSession session(std::move(objects));
    // A tool may have yet another, which isn't saved then.
    ASSERT_TRUE(session.setPaint(PaintChannel::fill, colorOfProfile(2000)));
    const auto content = session.documentContent();
    EXPECT_EQ(NativeDocumentFormat::decode(session.nativeDocumentData().span()), content);

    session.select({id(1), id(2)});
    EXPECT_FALSE(session.setPaint(PaintChannel::stroke, colorOfProfile(2000)));
    EXPECT_EQ(session.status(), "The document would exceed the supported complexity limits.");
    EXPECT_EQ(session.documentContent(), content);
}

TEST(DocumentSession, opensOnTheFirstLayerThatCanBeDrawnOn) {
    TestSession session;
    const UUID first = session.activeLayerID(), second = session.addLayer().value();
    const auto saved = session.nativeDocumentData();
    session.openNativeDocument(saved.span());  // the same document again
    EXPECT_EQ(session.activeLayerID(), first);
    session.setLayerLocked(first, true);
    session.openNativeDocument(session.nativeDocumentData().span());
    EXPECT_EQ(session.activeLayerID(), second);
}

TEST(DocumentSession, enlargesTinyArtboardsWhenOpening) {
    TestSession session;
    auto content = session.documentContent();
    content.artboards.edit()[0].bounds = {0, 0, 5, 300};
    session.openNativeDocument(NativeDocumentFormat::encode(content).span());
    EXPECT_EQ(session.artboard().bounds, (Rect{0, 0, 8, 300}));
}

}  // namespace
}  // namespace zerafin::test
