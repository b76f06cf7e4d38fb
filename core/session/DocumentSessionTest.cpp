/*
 * Drives a document session through its commands and checks what a host can see: the opening
 * state, the status text, calls of onChange, undo, and what saving and opening bring back. Most
 * cases build a TestSession from a few objects, choose a tool and a selection, run a command and
 * compare status or content with what was noted before. The two tables of lambdas run their rows
 * on one shared session, so a row meets the state that earlier rows have left.
 */
#include <gtest/gtest.h>

#include <memory>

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

TEST(DocumentSession, beginsWithAnArtboardOfTheWantedSize) {
    // An empty size on the right stands for a default ArtboardSize. A height of 8 is taken as
    // given, but 480 by 7 falls back in both dimensions rather than growing to 480 by 8. NaN and
    // infinity fall back in the same way.
    const struct {
        ArtboardSize wanted, size;
    } cases[] = {{{480, 8}, {480, 8}}, {{480, 7}, {}}, {{NAN, 320}, {}}, {{480, INFINITY}, {}}};
    for (const auto& [wanted, size] : cases) {
        DocumentSession session({.artboardSize = wanted});
        EXPECT_EQ(session.artboard().bounds, (Rect{0, 0, size.width, size.height}));
        EXPECT_FALSE(session.canUndo());
        // The active artboard must have the same bounds after adding one, so the fallback has to
        // hold beyond the first board.
        session.addArtboard();
        EXPECT_EQ(session.artboard().bounds, (Rect{0, 0, size.width, size.height}));
    }
}

TEST(DocumentSession, takesInvalidSnappingForNone) {
    auto setup = sessionSetup();
    setup.snapping.pixel = false;
    // A ratio of 0 discards the whole group of settings, the pixel choice included. With a ratio
    // of 2 the same pixel choice survives.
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
    // The zoom changes after saving, so that opening has something to put back to 1, and before
    // onChange is set, so that it does not count as a call.
    session.setZoom(3, {});
    session.onChange = [&] {
        ++calls;
        EXPECT_EQ(session.documentContent(), content);  // never half of each
    };
    EXPECT_EQ(session.openNativeDocument(saved.span())->width, 800);
    // Opening replaces objects, artboards and zoom, yet the host must hear of it once, when
    // everything is in place.
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(session.zoom(), 1);
    EXPECT_FALSE(session.canUndo());
    EXPECT_EQ(session.previewMode(session.artboards()[1].id), ArtboardPreview::dark);

    session.onChange = nullptr;
    const auto revision = session.revision();
    // Data that is no document has to be refused before the session is touched: content and even
    // the revision stay as they were.
    EXPECT_THROW(session.openNativeDocument(Data("{}").span()), NativeDocumentError);
    EXPECT_EQ(session.documentContent(), content);
    EXPECT_EQ(session.revision(), revision);
}

TEST(DocumentSession, tellsTheHostOnceAndWithTheHintUpToDate) {
    const std::string select = "Click to select · Drag handles to resize";
    // The order of the rows matters. The second needs the refusal left by the first, and undo
    // brings back the hidden layer while the line tool stays chosen, hence the hint about drawing
    // a line.
    const struct {
        const char* name;
        std::function<void(DocumentSession&)> run;
        std::string status;
    } cases[] = {
        {"refused", [](auto& s) { s.setPadding(PaddingField::all, -1); },
         "Padding must be whole nonnegative pixels; opposite insets cannot exceed the local box "
         "size."},
        {"the refusal is forgotten", [](auto& s) { s.setPadding(PaddingField::all, 1); }, select},
        {"a drag is called off", [](auto& s) { s.nudge(1, 0); }, select},
        {"remembered for the next object",
         [](auto& s) { s.setPaint(PaintChannel::fill, SourceColor::rgb(1, 0, 0)); }, select},
        {"another tool", [](auto& s) { s.setTool(EditorTool::line); }, "Drag to draw a line"},
        {"a hidden layer", [](auto& s) { s.setLayerVisibility(s.layer().id, false); },
         "Active layer is hidden or locked · choose an editable layer to draw"},
        {"undo", [](auto& s) { s.undo(); }, "Drag to draw a line"},
        {"text",
         [](auto& s) {
             // The line tool is still chosen here, so the expected selection hint shows that
             // creating text also leaves that tool.
             s.createText({500, 500});
         },
         select},
        {"several commands in one", [](auto& s) { s.importReferenceImage(picture()); }, select},
    };
    TestSession session({rectangle(1, {0, 0, 100, 100})});
    session.setTool(EditorTool::selection);
    session.select({id(1)});
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The drag starts before onChange is set, so its own updates are not recorded. What counts
        // is that the nudge, which ends the drag, reports once. Comparing with a std::string
        // compares the characters, not the pointers.
        if (c.name == std::string("a drag is called off")) {
            session.beginGesture({50, 50}, {});
            session.updateGesture({70, 50}, {});
        }
        // Recording the status inside the callback checks two things in one comparison: a single
        // entry means one call, and its text shows that the hint was already up to date at that
        // moment.
        std::vector<std::string> told;
        session.onChange = [&] { told.push_back(session.status()); };
        c.run(session);
        // The callback refers to a vector that ends with this round, so it must be gone before the
        // next row starts a gesture.
        session.onChange = nullptr;
        EXPECT_EQ(told, std::vector{c.status});
    }
}

TEST(DocumentSession, explainsOnlyTheLastRefusal) {
    const std::string hint = "Click to select · Drag handles to resize";
    // Each command here returns false. The rows that expect the plain hint are refusals without an
    // explanation.
    const struct {
        const char* name;
        std::function<bool(DocumentSession&)> run;
        std::string status;
    } cases[] = {
        {"opacity", [](auto& s) { return s.setOpacity(150); }, "Use a number from 0 to 100."},
        {"stroke weight", [](auto& s) { return s.setStrokeValue(StrokeField::weight, 0.5); },
         "Use a whole number of at least 1."},
        {"Z", [](auto& s) { return s.setGeometry(GeometryField::z, 2); },
         "This number is too large."},
        {"grid", [](auto& s) { return s.setGrid(GridField::spacingX, 0.4); },
         "Use a whole number of at least 1."},
        {"nothing to say", [](auto& s) { return s.unlockObject(id(1)); }, hint},
        {"nothing to say of guides", [](auto& s) { return s.deleteGuide(id(9)); }, hint},
        {"group", [](auto& s) { return s.groupSelection(); },
         "Select two or more objects or groups."},
        {"repeat", [](auto& s) { return s.repeatLastTransform(); },
         "There is no transform to repeat."},
    };
    TestSession session({rectangle(1, {0, 0, 100, 100})});
    session.setTool(EditorTool::selection);
    session.select({id(1)});
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // A refused width leaves a message for the next command to replace. Modifier keys, pointer
        // moves and scrolling must not wipe it, or the user would hardly get to read it.
        EXPECT_FALSE(session.setGeometry(GeometryField::width, 0));
        session.updateModifiers({});  // the key comes up, the pointer moves
        session.updateGesture({50, 50}, {});
        session.scroll({1, 1});
        EXPECT_EQ(session.status(), "This size is too small.");
        EXPECT_FALSE(c.run(session));
        EXPECT_EQ(session.status(), c.status);

        // A prompt is not a refusal, so a command that fails silently leaves it standing. An
        // opacity of 150 replaces it with its own message, while unlocking an object keeps the
        // prompt.
        session.promptForCircularCenter();
        const std::string prompt = session.status();
        EXPECT_FALSE(c.run(session));
        EXPECT_EQ(session.status(), c.status == hint ? prompt : c.status);
    }
}

TEST(DocumentSession, letsOnChangeRunCommandsReplaceItselfAndEndTheSession) {
    auto session = std::make_unique<TestSession>();
    int calls = 0;
    // The captured string is long enough to need memory of its own in common libraries. Reading it
    // after onChange has been replaced shows that the running callback is kept alive until it
    // returns.
    session->onChange = [&, canary = std::string(100, 'x')] {
        ++calls;
        session->cancelGesture();  // changes nothing
        EXPECT_FALSE(session->renameLayer(id(9), ""));
        // From here on a change destroys the session, so the calls above must change nothing and
        // the zoom must not be reported twice.
        session->onChange = [&] { session.reset(); };
        EXPECT_EQ(canary, std::string(100, 'x'));
    };
    session->setZoom(2, {});
    EXPECT_EQ(calls, 1);
    ASSERT_TRUE(session);
    // The callback ends the session while addLayer is still running, and addLayer must
    // nevertheless return its result without using the session again.
    EXPECT_TRUE(session->addLayer());
    EXPECT_FALSE(session);
}

TEST(DocumentSession, callsOnChangeAfterSelectionFeedback) {
    auto session = std::make_unique<TestSession>(std::vector{rectangle(1, {0, 0, 100, 100})});
    std::vector<std::string> calls;
    const auto present = [&] { calls.push_back("present"); };
    session->select({id(1)});
    const std::string hint = session->status();
    EXPECT_FALSE(session->setGeometry(GeometryField::width, 0));
    // Neither this call nor the next one changes the selection, and neither may call present: the
    // list at the end holds a single one. The refusal survives scrolling but not the next command,
    // even a silent one.
    session->withCanvasSelectionFeedback([&] { session->scroll({1, 1}); }, present);
    EXPECT_EQ(session->status(), "This size is too small.");
    session->withCanvasSelectionFeedback([&] { session->unlockObject(id(1)); }, present);
    EXPECT_EQ(session->status(), hint);

    // The session ends in this callback, so present has to come first; afterwards there would be
    // nothing left to present.
    session->onChange = [&] {
        calls.push_back("onChange");
        session.reset();
    };
    session->withCanvasSelectionFeedback([&] { session->select({}); }, present);
    EXPECT_EQ(calls, (std::vector<std::string>{"present", "onChange"}));
}

TEST(DocumentSession, canSaveWithAsManyProfilesAsAFileHolds) {
    std::vector<DrawingObject> objects;
    // Every object gets a profile of its own, which brings the document to 1024 different ones.
    for (int i = 0; i < 1024; ++i) {
        objects.push_back(rectangle(i + 1, {0, 0, 9, 9}));
        objects.back().appearance.fill = colorOfProfile(i);
    }
    TestSession session(std::move(objects));
    // A tool may have yet another, which isn't saved then.
    ASSERT_TRUE(session.setPaint(PaintChannel::fill, colorOfProfile(2000)));
    const auto content = session.documentContent();
    EXPECT_EQ(NativeDocumentFormat::decode(session.nativeDocumentData().span()), content);

    // The objects keep their fills, so a stroke with another profile would be the 1025th in the
    // document. The command is refused as a whole and changes neither object.
    session.select({id(1), id(2)});
    EXPECT_FALSE(session.setPaint(PaintChannel::stroke, colorOfProfile(2000)));
    EXPECT_EQ(session.status(), "The document would exceed the supported complexity limits.");
    EXPECT_EQ(session.documentContent(), content);
}

TEST(DocumentSession, opensOnTheFirstLayerThatCanBeDrawnOn) {
    TestSession session;
    const UUID first = session.activeLayerID(), second = session.addLayer().value();
    const auto saved = session.nativeDocumentData();
    // The active layer is chosen anew on opening, even if the document is the one already open.
    session.openNativeDocument(saved.span());  // the same document again
    EXPECT_EQ(session.activeLayerID(), first);
    session.setLayerLocked(first, true);
    // The lock has to be in the saved data to count, so the document is saved again. The first
    // layer is then passed over for the second.
    session.openNativeDocument(session.nativeDocumentData().span());
    EXPECT_EQ(session.activeLayerID(), second);
}

TEST(DocumentSession, enlargesTinyArtboardsWhenOpening) {
    TestSession session;
    auto content = session.documentContent();
    // The bounds are written straight into the content, past the commands of the session. On
    // opening, the width of 5 grows to 8 and the height of 300 stays, unlike a wanted size for a
    // new session, which is replaced altogether.
    content.artboards.edit()[0].bounds = {0, 0, 5, 300};
    session.openNativeDocument(NativeDocumentFormat::encode(content).span());
    EXPECT_EQ(session.artboard().bounds, (Rect{0, 0, 8, 300}));
}

}  // namespace
}  // namespace zerafin::test
