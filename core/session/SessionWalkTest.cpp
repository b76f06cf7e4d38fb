/*
 * Takes random walks through the commands of a session and checks after every step that the
 * document, the selection and the undo state still agree. A Host plays the part of a user
 * interface: it remembers the answers of many accessors and fails when one changes without notice.
 * Each walk ends by undoing everything to the start and redoing it to the end. A second test tries
 * every command in the middle of a drag, which must leave the document alone as long as the drag
 * goes on.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>

#include "core/session/TestSession.h"
#include "platform/base/FindByID.h"

namespace zerafin::test {
namespace {

// Walks pick by position in this list, so adding, removing or reordering a step changes what every
// seed does.
std::vector<WalkStep> allSteps() {
    std::vector<WalkStep> all{
        {"undo", [](auto& session, auto&) { session.undo(); }},
        {"redo", [](auto& session, auto&) { session.redo(); }},
        {"cancelGesture", [](auto& session, auto&) { session.cancelGesture(); }},
    };
    for (const auto steps : {viewSteps, selectionSteps, layerSteps, artboardSteps, arrangeSteps,
                             clipboardSteps, pointerSteps, placingSteps, pointEditingSteps,
                             appearanceSteps, gradientSteps, textSteps, paletteSteps, shapeSteps})
        for (auto& step : steps()) all.push_back(std::move(step));
    return all;
}

// The first two rectangles overlap, as do the last two, which also form a group through their
// common path. No object or group may take id(99), which anyID() hands out as the id of nothing.
std::vector<DrawingObject> startingObjects() {
    std::vector<DrawingObject> objects{
        rectangle(1, {10, 10, 100, 60}),
        rectangle(2, {60, 40, 120, 80}, 12),
        object(3, EllipseGeometry{{200, 50, 80, 40}}),
        object(4, line({20, 200}, {180, 260}, 5)),
        rectangle(5, {300, 300, 50, 50}),
        rectangle(6, {340, 320, 50, 50}),
    };
    objects[0].padding = ObjectPadding::uniform(5);
    objects[4].groupPath = objects[5].groupPath = {id(90)};
    return objects;
}

// What a host has read of a session, and whether it was told that this changes.
class Host {
  public:
    // The callback holds this, so a Host must stay where it was built, and the destructor has to
    // detach it from the session, which lives longer. Looking again within the callback makes the
    // answers current as of the latest onChange.
    explicit Host(DocumentSession& session) : session(session) {
        look();
        session.onChange = [this] {
            expectTracked();
            look();
        };
    }
    ~Host() { session.onChange = nullptr; }

    // Closing a panel and assigning a property are told to track() alone.
    void expectToldOfAll(bool byOnChange) {
        // After a step that onChange reports, the answers were read anew by the last callback. One
        // that is out of date now has changed since then, or without any callback. For other steps
        // it is enough that track() spoke up.
        expectTracked();
        for (const auto& answer : answers)
            EXPECT_TRUE(!byOnChange || answer.isCurrent()) << "onChange missed " << answer.question;
        look();
    }

  private:
    // The flag is shared because the callback keeps hold of it while the Answer itself moves into
    // the vector.
    struct Answer {
        std::string question;
        std::function<bool()> isCurrent;
        std::shared_ptr<bool> wasTold;
        std::shared_ptr<Observation::Watch> watch;
    };

    template <auto Question>
    Answer ask() {
        // The lambda returns by value even where the accessor returns a reference; otherwise the
        // remembered answer would change along with the session and never look outdated.
        const auto answer = [this] { return (session.*Question)(); };
        std::decay_t<decltype(answer())> value;
        // The compiler's name of this function includes the template argument, so a failure tells
        // which accessor it was.
        Answer result{.question = __PRETTY_FUNCTION__, .wasTold = std::make_shared<bool>(false)};
        result.watch =
            session.track([&] { value = answer(); }, [told = result.wasTold] { *told = true; });
        result.isCurrent = [answer, value = std::move(value)] { return answer() == value; };
        return result;
    }
    template <auto... Questions>
    void askAll() {
        answers.clear();
        (answers.push_back(ask<Questions>()), ...);
    }

    void look() {
        using S = DocumentSession;
        // An accessor listed here needs no parameters and a result that can be
        // default-constructed, copied and compared. New ones are watched only once they are added.
        askAll<&S::artboards, &S::objects, &S::palette, &S::snapping, &S::defaultArtboardSize,
               &S::revision, &S::canUndo, &S::canRedo, &S::displayedObjects, &S::status,
               &S::preview, &S::isDrawing, &S::marquee, &S::zoom, &S::pan, &S::isPanning,
               &S::artworkView, &S::zoomPercentage, &S::selectedIDs, &S::selectedObject,
               &S::selectionZ, &S::selectionBounds, &S::selectionRotation, &S::activeLayerID,
               &S::canDraw, &S::selectedGuideID, &S::selectedGuide, &S::canAddGuide,
               &S::canClearGuides, &S::isMovingGuide, &S::activeArtboardID, &S::previewModes,
               &S::paletteOnly, &S::stackedArtboards, &S::activeArtboardNumber,
               &S::newArtboardFromSelectionUnavailableReason, &S::groupUnavailableReason,
               &S::canUngroupSelection, &S::canLockSelection, &S::canDeleteSelection,
               &S::paddingUnavailableReason, &S::tool, &S::isInteracting, &S::isMovingObjects,
               &S::isCopyDragging, &S::activeResizeHandle, &S::isMovingArtboard,
               &S::isArtboardMovePending, &S::isTemporarilySelecting, &S::isDraggingGradient,
               &S::snapMessage, &S::aspectLocked, &S::rotationUnavailableReason,
               &S::canFlipSelection, &S::canRepeatTransform, &S::alignmentTarget,
               &S::alignmentTargetDescription, &S::canAlignArtwork, &S::alignmentMessage,
               &S::pointEditing, &S::editingVertices, &S::canEditCornerRadius,
               &S::commonCornerRadius, &S::booleanMessage, &S::canCreateCircularRepeat,
               &S::selectedCircularRepeat, &S::linkedObjectEditUnavailableReason,
               &S::fitAndLinkObjectsUnavailableReason, &S::appearanceEditsSelection,
               &S::toolSettings, &S::appearanceSupportsFill, &S::commonOpacity,
               &S::commonStrokeAlignment, &S::commonObjectBlendMode, &S::canApplyFillExtremum,
               &S::palettePaintChannel, &S::canBeginColorPicker, &S::isColorPicking,
               &S::colorPickerTargetLabel, &S::colorPickerOpacity, &S::gradientChannel,
               &S::selectedGradientHandle, &S::selectedTexts>();
    }

    void expectTracked() {
        // A notice without a change is fine; a change without a notice is not.
        for (const auto& answer : answers)
            EXPECT_TRUE(*answer.wasTold || answer.isCurrent())
                << "track() missed " << answer.question;
    }

    DocumentSession& session;
    std::vector<Answer> answers;
};

// Steps that close panels or assign properties.
bool isTold(const std::string& step) {
    return step != "setShowLayout" && step != "setShowLayers" && step != "editNewObjectAppearance";
}

// ASSERT leaves only this function, so the caller has to look for failures itself before it goes
// on.
void expectPromises(const DocumentSession& session) {
    const auto content = session.documentContent();
    ASSERT_NO_THROW(content.validate());
    // Each state on the way must come back from the file format unchanged, not just the last one.
    ASSERT_EQ(NativeDocumentFormat::decode(session.nativeDocumentData().span()), content);

    const auto& boards = session.artboards();
    const auto* board = findByID(boards, session.activeArtboardID());
    ASSERT_TRUE(board);
    ASSERT_TRUE(findByID(board->layers, session.activeLayerID()));
    std::size_t selected = 0;
    for (const auto& object : content.objects)
        if (session.selectedIDs().contains(object.id)) {
            ++selected;
            ASSERT_TRUE(session.isEditable(object));
        }
    if (!session.isCopyDragging()) {  // dragged copies are selected before they exist
        // Equal counts mean that every selected id belongs to an object in the document.
        ASSERT_EQ(selected, session.selectedIDs().size());
    }
    if (session.pointEditing()) {
        ASSERT_TRUE(session.selectedIDs().contains(session.pointEditing()->objectID));
    }
    ASSERT_EQ(session.canUndo(), session.undoManager().canUndo());
    ASSERT_EQ(session.canRedo(), session.undoManager().canRedo());
}

// ZERAFIN_WALKS=1000 takes more walks than usual, ZERAFIN_FIRST_WALK=7 begins with another.
int setting(const char* name, int otherwise) {
    const char* value = std::getenv(name);
    return value ? std::atoi(value) : otherwise;
}

TEST(SessionWalk, keepsItsPromisesAndFindsItsWayBack) {
    const auto steps = allSteps();
    const int first = setting("ZERAFIN_FIRST_WALK", 0);
    // A failure names its seed. For seed 7, ZERAFIN_FIRST_WALK=7 with ZERAFIN_WALKS=1 repeats that
    // walk alone, given the same standard library, since distributions differ between them.
    for (int seed = first; seed < first + setting("ZERAFIN_WALKS", 40); ++seed) {
        Random random(seed);
        TestSession session(startingObjects());
        // Taken after the objects were opened, so opening them must not be something that undo can
        // take back.
        const auto start = session.documentContent();
        std::string path;
        Host host(session);
        for (int i = 0; i < 100; ++i) {
            const auto& step = pickFrom(random, steps);
            path += step.name + " ";
            SCOPED_TRACE("seed " + std::to_string(seed) + ": " + path);
            step.take(session, random);
            expectPromises(session);
            host.expectToldOfAll(isTold(step.name));
            // Stops at the first failure; later steps would only report its consequences.
            if (testing::Test::HasFailure()) return;
        }
        SCOPED_TRACE("seed " + std::to_string(seed) + ": " + path);
        // The walk may stop in mid-gesture or after some undos. Finishing both first makes the
        // last state the end of the history, which is where the final redo arrives.
        session.cancelGesture();
        while (session.canRedo()) session.redo();
        const auto last = session.documentContent();
        while (session.canUndo()) session.undo();
        // Getting back here requires that the history holds all changes of a walk of 100 steps.
        ASSERT_EQ(session.documentContent(), start);
        while (session.canRedo()) session.redo();
        ASSERT_EQ(session.documentContent(), last);
    }
}

// A drag ends in what it found at the press. What a command did meanwhile would be lost.
TEST(SessionWalk, changesNothingUnderARunningDrag) {
    const auto steps = allSteps();
    for (int seed = 0; seed < 10; ++seed)
        for (const auto& step : steps) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ": " + step.name);
            Random random(seed);
            // Every step gets a fresh session, so none is affected by what another did to the
            // drag.
            TestSession session(startingObjects());
            session.setTool(EditorTool::selection);
            if (seed % 2) session.beginPointEditing(id(3));
            session.beginGesture({240, 50}, {});  // on the ellipse, at its uppermost point
            session.updateGesture({260, 90}, {});
            ASSERT_TRUE(session.isInteracting());
            const auto before = session.documentContent();
            step.take(session, random);
            // A command may end the drag and then change what it likes. Only one that lets the
            // drag go on has to leave the document as it was.
            if (session.isInteracting()) {
                ASSERT_EQ(session.documentContent(), before);
            }
        }
}

}  // namespace
}  // namespace zerafin::test
