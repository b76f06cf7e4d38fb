/*
 * Sets up an editing session, fills it from a file, hands out its content and decides when the
 * host hears of changes. The last is the work of Command, which lives on the stack of a running
 * method. Its instances nest by way of a counter, and the destructor of the outermost one compares
 * the observation's change count with the one noted at its start before it calls `onChange`.
 * Opening a file runs inside such a command, so the host is told once for the whole replacement.
 */
#include "core/session/DocumentSession.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <utility>

#include "core/geometry/Coordinates.h"
#include "core/session/CanvasObjectIndex.h"
#include "inspection/InspectionService.h"
#include "platform/session/MainThread.h"

namespace zerafin {

namespace {

// The ratio goes in before the check. An invalid one therefore leads to the default settings as a
// whole, not just to the default ratio.
SnapSettings initialSnapping(SnapSettings wanted, std::optional<double> scaleRatio) {
    if (scaleRatio) wanted.scale.ratio = *scaleRatio;
    return wanted.isValid() ? wanted : SnapSettings{};
}

bool isUsable(ArtboardSize size) {
    const auto isExtent = [](double side) {
        // A side that is not a number fails the first comparison and so counts as unusable.
        return side >= Artboard::minimumExtent && isWithinLimit(side);
    };
    return isExtent(size.width) && isExtent(size.height);
}

// Artboards that are too small to be worked on become larger. Whether there were any.
bool raiseToMinimumSize(NativeDocumentContent& content) {
    const auto isSmall = [](Size size) {
        return size.width < Artboard::minimumExtent || size.height < Artboard::minimumExtent;
    };
    const auto raise = [](double& extent) { extent = std::max(extent, Artboard::minimumExtent); };
    auto& size = content.defaultArtboardSize;
    if (!isSmall({size.width, size.height}) &&
        std::ranges::none_of(content.artboards,
                             [&](const auto& board) { return isSmall(board.bounds.size()); }))
        return false;
    // Sides that are large enough stay as they are, so a single small artboard can send all of
    // them through here.
    raise(size.width), raise(size.height);
    for (auto& board : content.artboards.edit()) {
        // Has to come before raise(), which would take a width of -500 for too small and make it
        // the minimum instead of 500.
        board.bounds = board.bounds.standardized();
        raise(board.bounds.width), raise(board.bounds.height);
    }
    return true;
}

// Whose host is running its `onChange`.
const DocumentSession* informed = nullptr;

}  // namespace

// Members are initialized in the order of the class, not of this list. The palette comes before
// the tool settings, which start from it, and setup.toolPreferences is moved away only after the
// tool settings have asked it. The colour picker's memory is kept by reference: it must not be
// null and has to outlive the session.
DocumentSession::DocumentSession(Setup setup)
    : palette(observation, std::move(setup.palette)),
      snapping(observation, initialSnapping(setup.snapping, setup.scaleRatio)),
      colorPreferences(std::move(setup.colorPreferences)),
      toolSettings(observation, setup.toolPreferences
                                    ? setup.toolPreferences->initialSettings(palette())
                                    : DrawingToolSettings::initial(palette())),
      palettePaintChannel(observation, setup.colorPickerMemory->channel()),
      toolPreferences(std::move(setup.toolPreferences)),
      colorPickerMemory(*setup.colorPickerMemory) {
    requireMainThread();
    if (!palette().isValid()) std::abort();  // a mistake of the host

    // An unusable size leaves the default of ArtboardSize in place, and the first artboard gets
    // that.
    if (isUsable(setup.artboardSize)) defaultArtboardSize = setup.artboardSize;
    const auto [width, height] = defaultArtboardSize();
    const Artboard first{
        .id = UUID::random(), .name = "Artboard 1", .bounds = {0, 0, width, height}};
    artboards = SharedList<Artboard>{first};
    setActiveArtboardID(first.id);
    setActiveLayerID(first.layers.front().id);
}

DocumentSession::~DocumentSession() = default;

void DocumentSession::withCanvasSelectionFeedback(std::function<void()> action,
                                                  std::function<void()> present) {
    const Command command(*this);  // `onChange` may end the session, so it comes last
    // Counted so that Attempt can leave this wrapper out of account. The destructor counts down
    // even when the action throws.
    const struct Feedback {
        int& running;
        explicit Feedback(int& running) : running(++running) {}
        ~Feedback() { --running; }
    } feedback(runningFeedbacks);
    const IDSet before = selectedIDs();
    observation.batch([&] {
        action();
        if (selectedIDs() != before) present();
    });
}

// Nested commands note the change count as well, but only that of the outermost one is ever
// compared.
DocumentSession::Command::Command(DocumentSession& session)
    : session(session), changesBefore(session.observation.changeCount()) {
    requireMainThread();
    ++session.runningCommands;
}

DocumentSession::Attempt::Attempt(DocumentSession& session) : Command(session) {
    // The base class has already counted this command. Called by the host it gives 1 - 0 = 1, and
    // inside withCanvasSelectionFeedback() 2 - 1 = 1. Called by another command it gives 2 - 0 =
    // 2, and the message stays.
    const bool isOfHost = session.runningCommands - session.runningFeedbacks == 1;
    // What a running drag or mode says stays, and so does what a host is just being told.
    if (isOfHost && session.message() == session.refusal && informed != &session)
        session.message = "";
}

DocumentSession::Command::~Command() {
    if (--session.runningCommands > 0) return;
    // Of its own commands in `onChange`, a host only hears when they have changed something.
    // Otherwise it might hear for ever.
    const bool isAsked = std::exchange(session.mustNotify, false) && informed != &session;
    if (!isAsked && session.observation.changeCount() == changesBefore) return;
    const auto* informedBefore = std::exchange(informed, &session);
    // A copy, for it may replace itself, and even end the session.
    if (const auto onChange = session.onChange) onChange();
    // Touches nothing of the session, which may be gone by now. When the host of session A runs a
    // command on session B in its `onChange`, `informed` goes from A to B and back to A.
    informed = informedBefore;
}

NativeDocumentContent DocumentSession::documentContent() const {
    return {artboards(), objects(), snapping(), palette(), defaultArtboardSize()};
}

NativeDocumentFile DocumentSession::documentFile(
    const std::optional<NativeDocumentWindowState>& window) const {
    // Only modes of artboards that are in the document get into the file. Entries for others are
    // left out, and an artboard without an entry adds none.
    ArtboardPreviews modes;
    for (const auto& board : artboards())
        if (const auto mode = previewModes().find(board.id); mode != previewModes().end())
            modes.insert(*mode);
    return {documentContent(), window, std::move(modes), toolSettings()};
}

Data DocumentSession::nativeDocumentData(
    const std::optional<NativeDocumentWindowState>& window) const {
    return NativeDocumentFormat::encodeForSaving(documentFile(window));
}

std::optional<NativeDocumentWindowState> DocumentSession::openNativeDocument(
    std::span<const std::uint8_t> bytes) {
    const Command command(*this);
    // Decoding and the check after raising stand before the first change of the session, so a file
    // that is refused leaves the open document alone.
    NativeDocumentFile file = NativeDocumentFormat::decodeFile(bytes);
    // Larger artboards may break a rule that the smaller ones kept, so changed content is
    // validated again.
    if (raiseToMinimumSize(file.content)) file.content.validate();
    fileSize = {};
    try {
        fileSize.check(file.content);  // a large document takes a while: not at its first edit
    } catch (const NativeDocumentError&) {
        // Another program wrote it more densely. It can be looked at, and edits say why they fail.
    }

    observation.batch([&] {
        temporarySelectionRequested = false;
        // Must come before the new content: it puts back the selection and the active ids from
        // before a drag, and these belong to the old document.
        cancelGesture();
        palettePreview = std::nullopt;

        artboards = file.content.artboards;
        snapping = file.content.snapping;
        palette = file.content.palette;
        defaultArtboardSize = file.content.defaultArtboardSize;
        objects = file.content.objects;
        previewModes = file.sessionArtboardPreviews;
        toolSettings =
            file.sessionToolSettings.value_or(DrawingToolSettings::initial(file.content.palette));

        activeLayerByArtboard.clear();
        std::vector<UUID> stack;
        for (const auto& board : artboards()) stack.push_back(board.id);
        // Has to be there before the first artboard is activated, which puts it on top. Artboards
        // A, B, C start in this order, and A then moves to the end.
        artboardStack = std::move(stack);
        setActiveArtboardID(artboards().front().id);
        activeLayerID = UUID();  // the old document may have had the same layers
        setActiveLayerID(activeLayer(activeArtboardID())->id);

        selectedIDs = IDSet{};
        pointEditing = std::nullopt;
        selectedGuideID = std::nullopt;
        gradientChannel = std::nullopt;
        gradientSelection = GradientSelection{};
        editNewObjectAppearance = false;
        booleanMessage = "";
        setAlignmentTarget({});
        repeatOperation = std::nullopt;
        repeatCreatesCopies = false;

        closePanels(nullptr);
        tool = EditorTool::rectangle;
        aspectLocked = false;
        transformOrigin = TransformOrigin::topLeft;
        pixelPreview = PixelPreview::pointSize;
        zoom = 1;
        pan = Point{};

        // The steps rebuild objects from their difference to the old document's lists, so they
        // can't be used on the new one.
        history.removeAllActions();
        canUndo = false;
        canRedo = false;
        // Goes on counting instead of starting anew, so a host that compares it with an earlier
        // value notices the change of document.
        ++revision.edit();
    });
    return file.sessionWindow;
}

// Draws from the committed objects, so a running drag or a preview doesn't get into an export. A
// hidden or unknown artboard gives nothing.
std::optional<ArtboardArtwork> DocumentSession::artworkForExport(const UUID& artboardID) const {
    for (const auto& board : artboards())
        if (board.id == artboardID && board.isVisible)
            return ArtboardArtwork{board.bounds.size(),
                                   committedObjectIndex().visibleObjects(board),
                                   board.cmykBlendingProfile}
                .removingReferenceImages();
    return std::nullopt;
}

BatchReport DocumentSession::inspectIllustrator(const std::vector<std::filesystem::path>& inputs,
                                                const std::filesystem::path& workerExecutable,
                                                const InspectionLimits& limits, const Task& task) {
    return InspectionService::inspect(inputs, workerExecutable, limits, false, task);
}

}  // namespace zerafin
