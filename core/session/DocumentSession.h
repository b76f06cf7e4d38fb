#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "core/color/BundledPalettes.h"
#include "core/color/DocumentPalette.h"
#include "core/document/FileSizeCheck.h"
#include "core/document/NativeDocumentFormat.h"
#include "core/geometry/BooleanPaths.h"
#include "core/model/Artboard.h"
#include "core/model/ArtboardArtwork.h"
#include "core/model/ArtworkAlignment.h"
#include "core/model/ConcentricCorners.h"
#include "core/model/DrawingObject.h"
#include "core/model/DrawingToolSettings.h"
#include "core/model/EditingContext.h"
#include "core/model/EditorFields.h"
#include "core/model/ObjectPadding.h"
#include "core/model/ResizeHandle.h"
#include "core/model/TransformOrigin.h"
#include "core/model/stroke/StrokeStyle.h"
#include "core/session/ArtworkColorPreferences.h"
#include "core/session/CanvasInput.h"
#include "core/session/ColorPickerMemory.h"
#include "core/session/DrawingToolPreferences.h"
#include "core/session/KeptAnswers.h"
#include "core/session/ViewModes.h"
#include "core/session/appearance/VisibleColorBake.h"
#include "core/session/palette/PaletteCommands.h"
#include "core/session/points/BezierHandle.h"
#include "core/session/points/CurveNodeEditing.h"
#include "core/session/points/PathSeparation.h"
#include "core/session/points/PointEditingState.h"
#include "core/snapping/SnapMatch.h"
#include "core/snapping/SnapSettings.h"
#include "core/text/TextChanges.h"
#include "platform/base/IDSet.h"
#include "platform/session/Observation.h"
#include "platform/session/UndoManager.h"

namespace zerafin {

struct AppearanceEdit;
class AppearanceTargets;
struct ArtboardCopy;
struct BatchReport;
class CanvasObjectIndex;
struct CombinedShapes;
struct InspectionLimits;
struct SnapQuery;
class Task;

// An open document: what a host holds for each of its windows.
//
// A host feeds it the user's input, shows its properties and calls its commands, all on the main
// thread. A property is read by calling it, `session.zoom()`. Who wants to be told of changes reads
// inside track(), or sets `onChange`, which is called once after every command that changed
// something and when a refusal has changed the status. Closing a panel and assigning a property are
// only told to track().
//
// A command that can't be carried out returns false or nothing and leaves the document as it was;
// `status` says why where the user could wonder; a host that disables what can't be done asks the
// can… and …UnavailableReason() functions before. Every edit is one step of the history.
//
// Commands take copies of ids, sets and values: what they are handed may come from the session's
// own properties, and change under their hands.
//
// Places are given in document coordinates: points from the upper left corner of the active
// artboard. Only a parameter called `view` is a place on the host's canvas, and one called `master`
// lies on the plane that all artboards share. viewPoint() leads from the document to the canvas.
//
// A host that edits palettes, too, holds the session in a shared_ptr: see PaletteEditingSession.
class DocumentSession : public PaletteCommands {
    Observation observation;
    template <class T>
    using Observed = zerafin::Observed<T, DocumentSession>;
    template <class T>
    using Settable = zerafin::Settable<T, DocumentSession>;

  public:
    static constexpr std::size_t maximumArtboards = NativeDocumentContent::maximumArtboards;
    static constexpr std::size_t maximumLayers = DrawingLayer::maximumCount;  // of an artboard
    static constexpr int maximumRepeatCount = 1000;

    struct Setup {
        SnapSettings snapping;  // of new documents, unless they are invalid
        std::optional<double> scaleRatio;
        ArtboardSize artboardSize;  // of the first artboard and of later ones, unless too small
        DocumentPalette palette = BundledPalettes::essentials();  // must be valid
        // Shared by all sessions of a host.
        std::shared_ptr<ArtworkColorPreferences> colorPreferences;
        ColorPickerMemory* colorPickerMemory = &ColorPickerMemory::shared();
        std::optional<DrawingToolPreferences> toolPreferences;  // absent: nothing is remembered
    };
    explicit DocumentSession(Setup);
    ~DocumentSession() override;
    DocumentSession(const DocumentSession&) = delete;

    // ---- Observing

    // Must not throw. It may run commands, replace itself and end the session. A copy of it is
    // called each time, so a `mutable` lambda forgets what it has changed in its own state.
    std::function<void()> onChange;

    // Runs the body and calls `changed` once, before the first change of anything that it read.
    // That is in the middle of a command, so `changed` only notes what is to be done, or tracks
    // anew.
    [[nodiscard]] std::shared_ptr<Observation::Watch> track(const std::function<void()>& body,
                                                            std::function<void()> changed) {
        return observation.track(body, std::move(changed));
    }
    // Runs an action, and `present` when the action has changed the selection. `onChange` is called
    // once for both, at the end.
    void withCanvasSelectionFeedback(std::function<void()> action, std::function<void()> present);

    // ---- The document

    Observed<SharedList<Artboard>> artboards{observation};  // never empty
    Observed<DrawingObjects> objects{observation};          // of all artboards, bottom first
    Observed<DocumentPalette> palette{observation};
    Observed<SnapSettings> snapping{observation};
    Observed<ArtboardSize> defaultArtboardSize{observation};
    // Counts edits, undone ones too. As long as it is what it was at the last save, all is saved.
    Observed<std::uint64_t> revision{observation};

    NativeDocumentContent documentContent() const;
    // The document as it is saved. It shares everything with the session, so taking it costs
    // nothing. Later edits don't touch it: another thread may encode it meanwhile.
    NativeDocumentFile documentFile(
        const std::optional<NativeDocumentWindowState>& window = {}) const;
    // Its bytes, by NativeDocumentFormat::encodeForSaving(). A large document takes a fraction of a
    // second. Throws NativeDocumentError.
    Data nativeDocumentData(const std::optional<NativeDocumentWindowState>& window = {}) const;
    // Replaces everything by a file's content and forgets the history. Returns the window that the
    // file was saved from; the view starts anew, so call fit(). Throws NativeDocumentError and
    // changes nothing then.
    std::optional<NativeDocumentWindowState> openNativeDocument(std::span<const std::uint8_t>);
    // What exports draw of a visible artboard: everything but reference images.
    std::optional<ArtboardArtwork> artworkForExport(const UUID& artboardID) const;
    // What the files contain that could be imported, as InspectionService tells it. The worker is
    // the program zerafin-inspect, which is built along with the library. The document has no part
    // in it, so it may run on a thread of its own.
    static BatchReport inspectIllustrator(const std::vector<std::filesystem::path>& inputs,
                                          const std::filesystem::path& workerExecutable,
                                          const InspectionLimits&, const Task&);

    // For the host; the session itself doesn't read them.
    const std::shared_ptr<ArtworkColorPreferences> colorPreferences;

    // ---- History

    Observed<bool> canUndo{observation}, canRedo{observation};
    const UndoManager& undoManager() const {  // for the names in menus
        revision();                           // every step changes them
        return history;
    }

    // A running drag is dropped before. While a colour is picked, only the picker is cancelled.
    void undo();
    void redo();
    void cancelGesture();  // everything is as it was before the press

    // ---- What is shown

    // The objects, or what a drag, a picker or another preview would make of them.
    DrawingObjects displayedObjects() const;
    std::optional<DrawingObject> displayedObject(const UUID&) const;
    // The visible ones of one artboard, or of all, in drawing order. The shape that is being drawn
    // is not among them: it is drawingPreview(), on top of the active artboard.
    DrawingObjects renderedObjects(const Artboard&) const;
    DrawingObjects renderedObjects() const;
    struct ObjectCounts {
        std::size_t total = 0, selected = 0;
    };
    ObjectCounts objectCounts(const UUID& artboardID) const;
    bool isVisible(const DrawingObject&) const;
    bool isEditable(const DrawingObject&) const;

    std::string status() const;  // one line for the user: why a command was refused, or a hint
    // The shape that is being drawn: its box, its geometry and the object that it will be.
    Observed<std::optional<Rect>> preview{observation};
    Observed<std::optional<DrawingGeometry>> previewGeometry{observation};
    std::optional<DrawingObject> drawingPreview() const;
    bool isDrawing() const { return drawingObjectID().has_value(); }
    Observed<std::optional<SharedList<Artboard>>> artboardPreview{observation};
    Observed<std::optional<DrawingObjects>> transformPreview{observation};
    Observed<std::optional<DrawingObjects>> circularPreview{observation};
    Observed<std::optional<Rect>> marquee{observation};

    // ---- View. A master point p is seen at p · zoom + pan.

    Observed<double> zoom{observation, 1};
    Observed<Point> pan{observation};
    Observed<bool> isPanning{observation};
    Observed<double> backingScale{observation, 1};  // device pixels per view point
    // The host draws accordingly: outlines with ArtworkOutline::draw(), and pixels with
    // ArtworkRenderer::Options::actualPixels.
    Observed<ArtworkView> artworkView{observation, ArtworkView::preview};
    Observed<PixelPreview> pixelPreview{observation, PixelPreview::pointSize};
    double zoomPercentage() const;

    void setArtworkView(ArtworkView);
    void toggleArtworkView();
    // By a wheel. What is seen moves along with the offset; not during a drag.
    void scroll(Point offset);
    // What is seen at that point of the view stays there.
    void setZoom(double, Point view);  // not during a drag either
    void setZoomPercentage(double, Point view);
    void setPixelPreview(PixelPreview, Point view);
    void togglePixelPreview(Point view);
    void updateBackingScale(double, Point view);
    void finishPan();  // of a drag with GestureModifiers::pan, when its release gets lost
    // Shows the active artboard, or all visible ones, whole and centred below the inset. A view
    // that is too small for a margin of 80 points stays as it is.
    void fit(const Rect& view, double topInset = 0);
    void fitAll(const Rect& view, double topInset = 0);

    Point masterPoint(Point view) const;    // where all artboards have their places
    Point worldPoint(Point view) const;     // on the active artboard
    Point viewPoint(Point document) const;  // the way back from there

    // ---- Panels. Opening one closes the others.

    Observed<bool> showArtboards{observation}, showLayers{observation}, showAppearance{observation},
        showLayout{observation}, showSnapping{observation};
    void setShowArtboards(bool);
    void setShowLayers(bool);
    void setShowAppearance(bool);
    void setShowLayout(bool);
    void setShowSnapping(bool);
    Settable<bool> guideEditingEnabled{observation};  // also while the layout panel is closed
    // Closes the panels when something is selected, so that the host's inspector can show.
    void presentSelectionInspector();

    // ---- Selection

    Observed<IDSet> selectedIDs{observation};             // editable objects, groups as a whole
    std::optional<DrawingObject> selectedObject() const;  // when it is a single one
    std::optional<LineGeometry> selectedLine() const;
    std::optional<int> selectionZ() const;  // from 1, at the bottom of its layer
    std::optional<int> stackingPosition(const DrawingObject&) const;  // the same of any object

    void select(IDSet);
    void selectAll();
    void cycleSelection(bool backward);

    std::optional<Rect> selectionBounds() const;         // what fields and commands measure
    std::optional<Rect> selectionDisplayBounds() const;  // what is framed; may be flat
    std::optional<Path> selectionFramePath() const;
    std::optional<Rect> selectionBoundsOfGroup(const UUID& groupID) const;
    // Draw a handle only where resizeHandle() finds it: elsewhere it can't be dragged.
    std::optional<Point> selectionHandlePosition(ResizeHandle) const;
    ResizeHandle resizeCursorHandle(ResizeHandle) const;  // as the frame is turned
    std::optional<double> selectionRotation() const;      // in degrees
    std::vector<PathVertex> lineHandles() const;

    // ---- Layers of the active artboard, bottom first

    Observed<UUID> activeLayerID{observation};  // where new objects go; follows the selection
    const SharedList<DrawingLayer>& layers() const { return artboard().layers; }
    const DrawingLayer& layer() const;  // the active one
    std::optional<DrawingLayer> activeLayer(const UUID& artboardID) const;
    bool canDraw() const;

    void activateLayer(UUID);
    std::optional<UUID> addLayer();
    bool renameLayer(UUID, std::string name);
    bool setLayerVisibility(UUID, bool visible);
    bool setLayerLocked(UUID, bool locked);
    bool reorderLayer(UUID, std::size_t index);
    bool deleteLayer(UUID, bool includingContents);
    bool assignSelectionToLayer(UUID);
    bool assignObjects(IDSet, UUID layerID);

    // ---- Guides and grid of the active artboard

    Observed<std::optional<UUID>> selectedGuideID{observation};
    std::optional<LayoutGuide> selectedGuide() const;
    bool canAddGuide() const;
    bool canClearGuides() const;
    bool isMovingGuide() const;  // or drawing a new one out of a ruler
    bool isCreatingGuide() const;

    void selectGuide(UUID);
    std::optional<UUID> addGuide(GuideOrientation, std::optional<double> position = {});
    bool setGuidePosition(UUID, double);
    bool deleteGuide(UUID);
    bool clearGuides();
    bool setGuidesVisible(bool);
    bool setGridVisible(bool);
    bool setGrid(GridField, double);

    // ---- Artboards

    Observed<UUID> activeArtboardID{observation};
    Observed<ArtboardPreviews> previewModes{observation};
    const Artboard& artboard() const;  // the active one
    bool paletteOnly() const { return artboard().paletteOnly; }
    const SharedList<Artboard>& displayedArtboards() const;
    const Artboard& displayedActiveArtboard() const;
    std::vector<Artboard> exportableArtboards() const;  // the visible ones
    std::vector<Artboard> stackedArtboards() const;     // the one on top last
    int activeArtboardNumber() const;
    int artboardNumber(const UUID&) const;
    ArtboardPreview previewMode(const UUID& artboardID) const;
    // What to paint behind an artboard; `dark` and `light` are the host's colours.
    PreviewColor previewColor(const Artboard&, const PreviewColor& dark,
                              const PreviewColor& light) const;
    void setArtboardPreview(ArtboardPreview);

    void activateArtboard(UUID);
    std::optional<UUID> addArtboard(std::optional<Point> master = {});
    std::optional<UUID> createArtboardFromSelection();
    std::optional<std::string> newArtboardFromSelectionUnavailableReason() const;
    bool useArtboardSizeAsDefault(UUID);
    bool setPaletteOnly(bool, UUID artboardID);
    bool setArtboardGeometry(ArtboardField, double);
    bool renameArtboard(UUID, std::string name);
    bool setArtboardPreviewColor(PreviewColor);
    bool setArtboardVisibility(UUID, bool visible);
    bool setArtboardLocked(UUID, bool locked);
    bool reorderArtboard(UUID, std::size_t index);
    bool deleteArtboard(UUID, bool includingContents);

    // ---- Objects: groups, locks, order, copies, padding

    std::optional<std::string> groupUnavailableReason() const;
    bool groupSelection();
    bool canUngroupSelection() const;
    bool ungroupSelection();
    bool canLockSelection() const;
    bool lockSelection();
    bool canUnlockObject(const UUID&) const;
    bool unlockObject(UUID);
    bool canUnlockAllObjects(const UUID& artboardID) const;
    bool unlockAllObjects(UUID artboardID);
    bool reorderSelection(StackDirection);
    bool canDeleteSelection() const;
    bool deleteSelection(std::string actionName = "Delete");  // or the selected vertices
    bool duplicateSelection();

    std::optional<Data> copySelection();  // for the clipboard
    bool paste(Data);                     // at the same place of the active artboard
    bool importReferenceImage(Data);      // to draw by: exports leave it out

    std::optional<std::string> paddingUnavailableReason() const;
    std::optional<std::string> paddingSelectionUnavailableReason() const;  // also during a drag
    std::optional<double> commonPaddingValue(PaddingField) const;  // nothing when the boxes differ
    bool setPadding(PaddingField, double);
    bool clearPadding();

    // ---- Pointer
    //
    // Drawing tools draw wherever they are pressed; the selection tool takes hold of objects and
    // handles. The text tool gives way to it after one text.

    Observed<EditorTool> tool{observation, EditorTool::rectangle};
    void setTool(EditorTool);

    // A press, the moves after it, and the release. Without a drag the last two do nothing.
    CanvasPressResult pressCanvas(Point view, const CanvasPress&);
    // `presentArtboard` is called when an artboard begins to move.
    void updateGesture(Point view, GestureModifiers, std::function<void()> presentArtboard = {});
    void endGesture(Point view, GestureModifiers);
    // Whenever a key goes down or up.
    void updateModifiers(GestureModifiers);
    void releaseTemporarySelection();  // and cancel what is dragged with it
    // What a press would be on, for the pointer's shape. `includeArtboardResize` is true for
    // what pressCanvas() would take. The handles of curves come first, but only bezierHandle()
    // finds them.
    CanvasTarget canvasTarget(Point view, const CanvasPress&, bool includeArtboardResize) const;

    // pressCanvas() begins drags by itself. These are for a drag after an AlignmentClick, one of a
    // guide out of a ruler, and artboards that are taken elsewhere than on the canvas.
    void beginGesture(Point view, GestureModifiers);
    bool beginGuideCreation(GuideOrientation, Point view);
    bool beginArtboardMove(UUID, Point view, bool duplicate);
    bool beginArtboardResize(ArtboardResizeTarget, Point view);

    bool isInteracting() const;  // a drag is running or about to
    bool isMovingObjects() const;
    bool isCopyDragging() const;
    std::optional<ResizeHandle> activeResizeHandle() const;
    std::optional<ResizeHandle> activeArtboardResize() const;
    bool isRotating() const;
    bool isRoundingCorners() const;
    bool isMovingArtboard() const;
    bool isCopyingArtboard() const;
    bool isArtboardMovePending() const;
    bool isTemporarilySelecting() const;
    bool isDraggingGradient() const;

    // Hits.
    std::optional<DrawingObject> object(Point document) const;
    std::optional<DrawingObject> objectAtMaster(Point master, bool includingLocked) const;
    std::optional<Artboard> artboardAt(Point master) const;
    std::optional<ResizeHandle> resizeHandle(Point document) const;
    bool cornerRadiusHandle(Point document) const;
    std::optional<ResizeHandle> rotationHandle(Point document) const;
    std::optional<LayoutGuide> guide(Point view) const;
    std::optional<GradientHandle> gradientHandle(Point view) const;
    std::optional<ArtboardResizeTarget> artboardResizeTarget(Point view) const;

    // ---- Snapping

    Observed<std::vector<SnapMatch>> snapMatches{observation};  // of the running drag
    Observed<std::string> snapMessage{observation};

    bool setSnapSettings(SnapSettings);
    bool setSnap(SnapKind, bool enabled);
    bool setPixelSnap(bool enabled);
    bool setScaleSnap(std::optional<bool> enabled, std::optional<double> base = {},
                      std::optional<double> ratio = {});

    // ---- Place, size and rotation of the selection

    Settable<bool> aspectLocked{observation};
    Settable<TransformOrigin> transformOrigin{observation, TransformOrigin::topLeft};

    std::optional<double> geometryValue(GeometryField) const;
    bool setGeometry(GeometryField, double);
    bool setLineGeometry(LineField, double);
    bool nudge(double dx, double dy);
    std::optional<std::string> rotationUnavailableReason() const;
    bool setRotation(double degrees);
    std::optional<std::string> flipUnavailableReason() const;
    bool canFlipSelection() const { return !flipUnavailableReason(); }
    bool flipSelection(ObjectFlipAxis);
    std::optional<std::string> resetBoundingBoxUnavailableReason() const;
    bool resetBoundingBox();
    bool canRepeatTransform() const;
    bool repeatLastTransform();
    bool repeatTransform(int count, bool copy);

    Observed<AlignmentTarget> alignmentTarget{observation};
    void setAlignmentTarget(AlignmentTarget);
    bool pickAlignmentTarget(Point view);  // an object, or else an artboard
    std::string alignmentTargetDescription() const;
    std::optional<std::string> alignmentUnavailableReason() const;
    std::optional<std::string> alignmentUnavailableReason(const AlignmentTarget&) const;
    bool canAlignArtwork() const { return !alignmentUnavailableReason(); }
    std::optional<AlignmentReport> alignmentReport() const;
    std::string alignmentMessage() const;
    bool align(ArtworkAlignment, std::optional<AlignmentTarget> = {});

    // ---- Points of one object

    Observed<std::optional<PointEditingState>> pointEditing{observation};
    std::vector<PathVertex> editingVertices() const;
    std::vector<BezierHandle> bezierHandles() const;  // of the selected vertices
    std::optional<BezierHandle> bezierHandle(Point document) const;
    std::optional<PathVertex> vertex(Point document) const;

    bool beginPointEditing(UUID objectID);
    void endPointEditing();
    void selectVertices(IDSet);
    bool addPoint(Point view);     // to the outline there, whose points are edited then
    bool doubleClick(Point view);  // pressCanvas() does this
    bool setPointSmooth(bool smooth, UUID vertexID);
    bool separatePointHandles(UUID vertexID);
    bool canSmoothObject(const UUID&) const;
    bool smoothObject(UUID);
    bool canSeparateSelected(PathSeparationMode) const;
    bool separateSelected(PathSeparationMode);
    bool canSeparateSelectedContours() const {
        return canSeparateSelected(PathSeparationMode::curve);
    }
    bool separateSelectedContours() { return separateSelected(PathSeparationMode::curve); }

    // ---- Shapes: corners, combining, outlines

    bool canEditCornerRadius() const;
    std::optional<double> commonCornerRadius() const;
    bool setCornerRadius(double);
    std::optional<Point> cornerRadiusHandlePosition() const;
    std::optional<Point> cornerRadiusHandlePosition(const DrawingObject&) const;

    Observed<std::string> booleanMessage{observation};  // what the last of these came to
    std::optional<std::string> booleanUnavailableReason(std::optional<BooleanOperation> = {}) const;
    bool combineSelection(BooleanOperation);
    bool subtractFromEach();
    bool divideSelection();
    std::optional<std::string> convertStrokeToShapeUnavailableReason() const;
    bool convertStrokeToShape();
    std::optional<std::string> createOutlinesUnavailableReason() const;
    bool createOutlines();

    // ---- Linked rectangles and circular repeats

    const std::vector<ResolvedConcentricCorners>& concentricPairs() const;
    std::optional<ResolvedConcentricCorners> selectedConcentricPair() const;
    IDSet linkedObjectIDs(const UUID&) const;  // all members of its group
    IDSet selectedLinkedObjectIDs() const;  // all members of the groups that the selection touches
    std::optional<std::string> linkedObjectEditUnavailableReason() const;
    std::optional<std::string> concentricGeometryUnavailableReason() const;
    std::optional<std::string> concentricPairEditUnavailableReason() const;
    std::optional<std::string> fitAndLinkObjectsUnavailableReason() const;
    std::optional<std::string> unlinkObjectsUnavailableReason() const;
    std::optional<std::string> concentricLinkUnavailableReason(const UUID& outerID,
                                                               const UUID& innerID) const;
    bool fitAndLinkObjects();
    bool linkConcentricCorners(UUID outerID, UUID innerID);
    bool unlinkObjects();
    bool setConcentricInnerRadius(double);
    bool setConcentricPadding(double);

    std::optional<CircularRepeat> selectedCircularRepeat() const;
    bool canCreateCircularRepeat() const;
    void promptForCircularCenter();
    Point snappedCircularCenter(Point document, GestureModifiers);
    void previewCircularRepeat(Point center, double sweep);
    void clearCircularPreview();
    bool setCircularRepeat(Point center, int count, double sweep, bool keepUpright);
    void selectWholeCircularRepeat();
    bool expandCircularRepeat();

    // ---- Appearance of the selection, or of the next object. What a selection gets is remembered
    // for the next objects of its kind.

    Settable<bool> editNewObjectAppearance{observation};
    bool appearanceEditsSelection() const;
    Observed<DrawingToolSettings> toolSettings;
    const ObjectAppearance& currentToolAppearance() const;
    const ObjectAppearance& shapeAppearance() const { return toolSettings().rectangle; }
    const ObjectAppearance& lineAppearance() const { return toolSettings().line; }
    double lineThickness() const { return toolSettings().lineThickness; }
    bool appearanceSupportsFill() const;
    bool permitsPaint(const Paint&) const;  // on the active artboard
    std::optional<std::string> newObjectColorUnavailableReason() const;

    // Nothing where the edited objects differ.
    std::optional<Paint> commonPaint(PaintChannel) const;
    std::optional<double> commonOpacity() const;  // from 0 to 1
    std::optional<double> commonStrokeValue(StrokeField) const;
    std::optional<double> commonStrokePatternValue(StrokeField) const;
    std::optional<StrokeAlignment> commonStrokeAlignment() const;
    std::optional<bool> commonStrokeDashed() const;
    std::optional<double> commonObjectOpacity() const;
    std::optional<ArtworkBlendMode> commonObjectBlendMode() const;

    bool setPaint(PaintChannel, Paint);
    bool canApplyFillExtremum() const;
    bool applyFillExtremum(bool lightest);
    bool setStrokeValue(StrokeField, double);  // whole numbers only
    bool setStrokePatternValue(StrokeField, double);
    bool setStrokeAlignment(StrokeAlignment);
    bool setStrokeDashed(bool);
    bool setOpacity(double percent);
    std::optional<std::string> objectOpacityUnavailableReason() const;
    bool setObjectOpacity(double percent);  // of the selection, whatever is edited else
    bool setObjectBlendMode(ArtworkBlendMode);
    bool sampleAppearance(Point view);  // the eyedropper

    // Making a colour opaque without changing what is seen: prepare, show the user, commit. The
    // preparation throws VisibleColorBakeError.
    std::optional<std::string> bakeVisibleColorUnavailableReason() const;
    std::optional<std::string> colorPickerBakeVisibleColorUnavailableReason() const;
    VisibleColorBake prepareVisibleColorBake(const SourceColor& backdrop, SourceColor::Space target,
                                             bool matchPalette) const;
    bool commitVisibleColorBake(const VisibleColorBake&, SourceColor backdrop,
                                SourceColor::Space target);

    // ---- Colour picker: begin, preview as often as you like, commit or cancel. Another selection
    // or edit cancels it, too.

    Settable<PaintChannel> palettePaintChannel{observation};  // what the palette panel paints
    bool canBeginColorPicker() const;
    bool beginColorPicker();
    bool isColorPicking() const;
    bool commitColorPicker();
    void cancelColorPicker();

    PaintChannel colorPickerChannel() const;
    void chooseColorPickerChannel(PaintChannel);
    bool colorPickerSupportsFill() const;
    std::string colorPickerTargetLabel() const;
    std::optional<Paint> colorPickerPaint(PaintChannel) const;
    std::optional<double> colorPickerOpacity() const;
    std::optional<double> colorPickerStrokeValue(StrokeField) const;
    std::optional<StrokeAlignment> colorPickerStrokeAlignment() const;

    bool previewColorPickerPaint(Paint, PaintChannel);
    bool previewColorPickerOpacity(double percent);
    bool previewColorPickerStrokeValue(StrokeField, double);
    bool previewColorPickerStrokeAlignment(StrokeAlignment);
    bool previewColorPickerGradient(PaintChannel, GradientPaint::Kind);
    bool previewColorPickerGradient(PaintChannel, GradientPaint);

    // ---- Gradients

    Observed<std::optional<PaintChannel>> gradientChannel{observation};  // edited on the canvas
    bool canEditGradientOnCanvas(PaintChannel) const;
    void editGradientOnCanvas(std::optional<PaintChannel>);
    struct PlacedGradientHandle {
        GradientHandle handle;
        Point position;
    };
    std::vector<PlacedGradientHandle> gradientHandles() const;
    std::optional<GradientHandle> selectedGradientHandle() const;
    std::optional<UUID> gradientStopID(PaintChannel) const;
    void selectGradientStop(PaintChannel, UUID);
    void cycleGradientHandle(bool backward);
    bool nudgeGradientHandle(double dx, double dy);
    bool resetGradientMidpoint(UUID stopID);

    bool setGradient(PaintChannel, GradientPaint);
    // Also begins to edit it on the canvas, with the selection tool.
    bool useGradient(PaintChannel, GradientPaint::Kind);
    bool setGradientStop(PaintChannel, UUID, SourceColor);
    bool setGradientStopLocation(PaintChannel, UUID, double location);
    std::optional<UUID> addGradientStop(PaintChannel, double location);
    bool deleteGradientStop(PaintChannel, UUID);

    // ---- Palette. Its edits are PaletteCommands; a PaletteEditingSession makes several of them
    // one step.

    bool applyPaletteMutation(const PaletteMutation&) override;
    void setPalettePreview(std::optional<DocumentPalette> value, DocumentPalette original);
    bool commitPalette(DocumentPalette);  // which was only shown until now
    bool applySwatch(UUID, PaintChannel);
    bool applyGradientSwatch(UUID, PaintChannel);

    // ---- Text

    std::vector<NativeText> selectedTexts() const;
    std::optional<NativeText> selectedText() const;
    std::vector<std::string> missingTextFonts() const;
    std::optional<UUID> createText(Point view, std::optional<SharedList<TextRun>> = {});
    bool setTextRuns(SharedList<TextRun>, UUID objectID, std::optional<FontIntent> fontChoice = {},
                     std::span<const TextSpacingChange> = {});
    bool setTextSpacing(TextSpacingChange);
    bool applyTextFont(TextFontChange, bool remember);
    bool setTextFont(FontIntent, bool remember);
    void previewTextFont(std::optional<TextFontChange>);

  private:
    // ---- Editing: what every command goes through

    // The last transform, to be done again.
    struct Translation {
        Point offset;
        bool operator==(const Translation&) const = default;
    };
    struct Resize {
        Size scale;
        Point anchor;  // as a fraction of the box; it stays where it is

        static Resize between(const Rect& from, const Rect& to);
        bool operator==(const Resize&) const = default;
    };
    struct Rotation {
        double degrees;
        Point center;
        IDSet selection;
        bool operator==(const Rotation&) const = default;
    };
    using RepeatOperation = std::variant<Translation, Resize, Rotation, ObjectFlipAxis>;

    // All that undo brings back. Copying it costs nothing.
    struct Snapshot {
        SharedList<Artboard> artboards;
        UUID activeArtboardID, activeLayerID;
        DrawingObjects objects;
        IDSet selection;
        std::optional<PointEditingState> pointEditing;
        std::optional<UUID> selectedGuideID;
        SnapSettings snapping;
        DocumentPalette palette;
        ArtboardSize defaultArtboardSize;
        std::optional<RepeatOperation> repeatOperation;
        bool repeatCreatesCopies = false;

        NativeDocumentContent content() const {
            return {artboards, objects, snapping, palette, defaultArtboardSize};
        }
    };
    Snapshot captureSnapshot() const;
    void restoreSnapshot(const Snapshot&);
    void clearPreviews();

    struct CommitOptions {
        // The state before the command, for commands that have already changed other things than
        // the objects.
        std::optional<Snapshot> before;
        // Whether the edit has to suit the linked rectangles that it touches.
        bool validatesLinkedGroups = true;
        std::optional<RepeatOperation> repeatOperation;
        bool repeatCreatesCopies = false;
    };
    // Makes the objects the document's, with the selection, as one step of the history. What the
    // rules don't allow is refused: everything is as `before`, and the status says why.
    bool commitEdit(DrawingObjects, const IDSet& selection, std::string actionName, CommitOptions);
    bool commitEdit(DrawingObjects edited, const IDSet& selection, std::string actionName) {
        return commitEdit(std::move(edited), selection, std::move(actionName), {});
    }
    // The objects of an edit with all that follows from it, as they are committed. Throws for what
    // the rules don't allow.
    DrawingObjects settled(const Snapshot& before, const DrawingObjects&, const IDSet& selection,
                           bool validatesLinkedGroups = true);
    // Makes these the document's. Nothing can be wrong with them any more.
    void commitSettled(const Snapshot& before, DrawingObjects settled, const IDSet& selection,
                       std::string actionName, CommitOptions);
    // Commits a change of some objects, whatever else may follow from it.
    bool commitObjects(const IDSet&, const std::function<void(DrawingObject&)>& change,
                       std::string actionName);
    bool refuse(const std::string& reason);  // false
    bool refuseFailure();                    // the same, for an exception that is being handled
    static std::string refusalReason();      // of such an exception
    // Whether there is a place for what is pasted or imported. If not, the status says why.
    bool takesNewObjects();
    static constexpr char noEditableLayer[] =
        "Active layer is hidden or locked · choose an editable layer to draw";
    static constexpr char noMoreArtboards[] = "This document has 256 artboards.";
    static constexpr char notInPalette[] = "This paint must be in the active palette.";
    static constexpr char tooComplex[] =
        "The document would exceed the supported complexity limits.";
    static constexpr char invalidEdit[] = "The edit would make the document invalid.";
    static constexpr char tooSmall[] = "This size is too small.";
    static constexpr char tooLarge[] = "This number is too large.";
    static constexpr char notWholeFrom0[] = "Use a whole number of at least 0.";
    static constexpr char notWholeFrom1[] = "Use a whole number of at least 1.";
    // Throws NativeDocumentError for what can't be saved and opened again.
    void requireSavable(const NativeDocumentContent& edited, const Snapshot& before);
    // The same as a question. The status says why not.
    bool acceptsContent(const NativeDocumentContent& edited, const Snapshot& before);
    // The objects of an edit with linked rectangles made consistent. Throws ConcentricFailure.
    DrawingObjects followingLinks(const Snapshot& before, const DrawingObjects&) const;
    // The same with the copies of circular repeats. Throws NativeDocumentError, too.
    DrawingObjects followingRepeatsAndLinks(const Snapshot& before, const DrawingObjects&,
                                            const IDSet& selection) const;
    // These objects, and those that would follow an edit of them.
    IDSet withFollowers(IDSet) const;
    void registerUndo(Snapshot restoring, const std::string& actionName);
    void restore(const Snapshot&, const std::string& actionName);  // a step of undo or redo
    void stepUndo(void (UndoManager::*step)());

    UndoManager history{200, 1 << 30};
    FileSizeCheck fileSize;
    Observed<std::optional<RepeatOperation>> repeatOperation{observation};
    Observed<bool> repeatCreatesCopies{observation};

    // Stands first in every command that does more than one thing. However many others it goes
    // through, the host hears of it once, when the outermost one ends, and only if anything has
    // changed or notify() was called.
    class Command {
      public:
        explicit Command(DocumentSession&);
        ~Command();

      private:
        DocumentSession& session;
        const std::uint64_t changesBefore;
    };
    // The same for commands that may be refused before they do anything. The sentence of an earlier
    // refusal is taken away: it would seem to explain this one.
    class Attempt : Command {
      public:
        explicit Attempt(DocumentSession&);
    };
    friend class PaletteEditingSession;  // its commands count as one with those on the document
    int runningCommands = 0;
    int runningFeedbacks = 0;  // those of them that only hold commands of the host together
    void notify() { mustNotify = true; }  // within a command: also when nothing has changed
    bool mustNotify = false;

    Observed<std::string> message{observation};  // what `status` says instead of a hint
    std::string refusal;                         // the last one: it may be the message

    // ---- What is shown

    const CanvasObjectIndex& committedObjectIndex() const;
    const CanvasObjectIndex& displayedObjectIndex() const;
    mutable std::shared_ptr<const CanvasObjectIndex> committedIndex, previewIndex;

    DrawingObjects previewedObjects() const;
    DrawingObjects repeated(const DrawingObjects& preview) const;
    // The last preview and the same with the copies of its circular repeats.
    mutable std::optional<std::pair<DrawingObjects, DrawingObjects>> repeatedPreview;
    struct Recolored {
        DrawingObjects objects;
        DocumentPalette palette;
        DrawingObjects result;
    };
    mutable std::optional<Recolored> recoloredPreview;  // while a palette is previewed
    bool isEditable(const DrawingObject&, const SharedList<Artboard>&) const;

    // For what menus ask that takes work on the geometry. Whatever else the answer depends on, as a
    // running drag, is asked before.
    template <class Answer>
    auto answeredOnce(std::string_view question, Answer answer) const {
        return keptAnswers.find({objects(), artboards(), selectedIDs(), pointEditing()}, question,
                                answer);
    }
    mutable KeptAnswers keptAnswers;

    // ---- View and panels

    double zoomUnit() const;
    void applyZoom(double, Point anchor);
    bool canChangePixelPreview(Point anchor) const;
    void show(const Rect&, const Rect& view, double topInset);
    void closePanels(const void* exception);

    // ---- Selection

    void pruneSelection();  // of what is gone or may not be edited
    EditingContext editingContext() const;
    DrawingObjects selectedIn(const DrawingObjects&) const;
    DrawingObjects stackingOrdered(const DrawingObjects&) const;
    DrawingObjects activeObjects() const;  // those of the active artboard, in stacking order
    DrawingObjects selectableObjects() const;

    struct SelectionBox {
        DrawingObjects objects;  // those that are shown
        IDSet selection;
        Rect box;
    };
    mutable std::optional<SelectionBox> keptSelectionBox;
    struct SelectionFrame {
        Rect box;
        ObjectTransform transform;  // from the box to the document
    };
    std::optional<SelectionFrame> selectionFrame() const;
    std::optional<Point> selectionPivot() const;

    // ---- Artboards and layers

    void setActiveArtboardID(const UUID&);  // and put it on top
    void setActiveLayerID(const UUID&);     // and remember it for its artboard
    void ensureActiveLayer();
    std::string nextArtboardName() const;
    Point nextArtboardPosition() const;
    ArtboardCopy duplicated(const Artboard&) const;
    const Artboard* draggedArtboardCopy() const;  // null unless one is being dragged
    // Changes one artboard as a step of its own.
    bool editArtboard(UUID, std::string actionName, const std::function<void(Artboard&)>& change);
    bool commitLayers(SharedList<DrawingLayer>, std::string actionName,
                      std::optional<UUID> activeID, DrawingObjects);
    bool editLayer(UUID, std::string actionName, const std::function<void(DrawingLayer&)>& change);

    Observed<std::vector<UUID>> artboardStack{observation};  // the one on top last
    std::map<UUID, UUID> activeLayerByArtboard;

    // ---- Objects

    DrawingObjects lockedObjects(const UUID& artboardID) const;
    bool setLocked(const IDSet&, bool locked, std::string actionName);
    std::optional<DrawingObjects> vertexDeletionPlan() const;  // nothing when none can go

    // ---- Pointer: what it is on

    struct ActivationTarget {
        UUID artboardID;
        std::optional<UUID> layerID;
    };
    std::optional<ActivationTarget> artboardActivationTarget(Point view) const;
    void activateArtboard(Point view);
    bool objectContains(const DrawingObject&, Point) const;
    std::optional<DrawingObject> objectOn(const Artboard&, Point, bool includingLocked) const;
    std::optional<LayoutGuide> guide(Point view, const Artboard&) const;
    bool isAtLineEnd(Point) const;
    std::optional<ResizeHandle> rotationZoneHandle(Point) const;

    // ---- Pointer: drags

    class Drag;  // one subclass for each kind, in drags/
    class PanDrag;
    class MoveDrag;
    class MarqueeDrag;
    class ShapeDrag;
    class PenDrag;
    class VertexDrag;
    class BezierDrag;
    class ResizeDrag;
    class RotateDrag;
    class CornerDrag;
    class GuideDrag;
    class GradientDrag;
    class ArtboardMoveDrag;
    class ArtboardResizeDrag;
    Observed<std::shared_ptr<Drag>> drag{observation};
    Observed<std::optional<UUID>> drawingObjectID{observation};

    // Nothing when the press has done all that it does, or is refused.
    std::shared_ptr<Drag> dragFor(const CanvasTarget&, Point view, GestureModifiers);
    std::shared_ptr<Drag> dragOfObject(const DrawingObject&, Point view, bool shift, bool option);
    std::shared_ptr<Drag> dragOfPoints(Point view, GestureModifiers);
    void begin(std::shared_ptr<Drag>, GestureModifiers);
    bool isDragging(std::initializer_list<int> kinds) const;
    void commitDrawing(const Snapshot& before);
    void resetGestureState();

    // A press on an artboard's title, until the pointer has left its place.
    struct PendingArtboardMove {
        UUID artboardID;
        Point start;  // in the view
        bool duplicate = false;
        bool operator==(const PendingArtboardMove&) const = default;
    };
    Observed<std::optional<PendingArtboardMove>> pendingArtboardMove{observation};
    void pressArtboardTitle(Point view, const UUID&, bool duplicate);
    void startPendingArtboardMove(Point view, GestureModifiers,
                                  const std::function<void()>& presentArtboard);
    CanvasPressResult pressGradient(Point view, const CanvasPress&, const GradientHandle&);

    // Has a scene answer a query, filled in with what all queries have in common, and tells the
    // user.
    using SnapAnswer = std::function<SnapResult(const SnapQuery&)>;
    Point snapped(SnapQuery, GestureModifiers, const SnapAnswer&);
    std::string snapFeedback(std::span<const SnapMatch>) const;

    // The tool that comes back when the key for selecting is released.
    struct TemporaryTool {
        EditorTool tool;
        std::optional<PointEditingState> pointEditing;
        std::optional<PaintChannel> gradientChannel;
        IDSet selection;
        std::optional<UUID> selectedGuideID;
        bool operator==(const TemporaryTool&) const = default;
    };
    Observed<std::optional<TemporaryTool>> temporaryTool{observation};
    bool temporarySelectionRequested = false;
    void updateTemporaryTool();

    // ---- Placing

    double geometryOfDrawing(GeometryField) const;
    bool setSelectionPosition(GeometryField, double);
    bool setSelectionSize(GeometryField, double);
    bool setStackingPosition(double);
    bool commitMove(Point offset, std::string actionName);
    struct TransformNeeds {
        // Sentences for the user; null where these are allowed.
        const char *noImages = nullptr, *noLinks = nullptr;
        bool allowsGroupedImages = false;
    };
    std::optional<std::string> transformUnavailableReason(const TransformNeeds&) const;
    std::optional<std::string> repeatUnavailableReason() const;
    bool commitTransform(const RepeatOperation&, std::string actionName);
    // The objects with an operation done once to the selected ones. Nothing when one of them would
    // become invalid.
    std::optional<DrawingObjects> applied(const RepeatOperation&, const DrawingObjects&,
                                          const IDSet& selected) const;
    std::optional<DrawingObjects> resizedAgain(const Resize&, const DrawingObjects&,
                                               const IDSet& selected) const;

    struct AlignmentFeedback {
        std::optional<AlignmentReport> report;  // absent when it could not be worked out
        std::uint64_t revision;
        IDSet selection;
        UUID artboardID;
    };
    Observed<std::optional<AlignmentFeedback>> lastAlignment{observation};
    const AlignmentFeedback* currentAlignment() const;
    std::optional<Rect> alignmentReference(const AlignmentTarget&) const;
    DrawingObjects alignmentCandidates(const AlignmentTarget&) const;

    // ---- Points

    // Not those of groups, of boxes with padding and of linked rectangles.
    bool hasFreePoints(const DrawingObject&) const;
    void prunePointEditing();  // of what is gone or has no free points any more
    // The objects with vertices of the one in point editing moved. Nothing when that can't be.
    std::optional<DrawingObjects> movingSelectedVertices(const DrawingObjects&, const IDSet&,
                                                         bool keepsFractions, Point offset) const;
    bool bend(const UUID& vertexID, PointBend);
    const DrawingObject* separableObject() const;  // null where nothing can be separated now
    std::optional<SeparatedObjects> separationPlan(PathSeparationMode) const;

    // ---- Shapes

    // Has a LinkedSelection answer.
    template <class Question>
    auto aboutLinks(Question) const;
    DrawingObjects booleanOperands() const;  // the selected objects, bottom first
    // The one selected object with the vertices merged that lie on each other.
    std::optional<DrawingObject> mergeCandidate() const;
    bool commitMerge(const DrawingObject& merged);
    bool commitCombined(std::optional<BooleanOperation>, std::string actionName,
                        CombinedShapes (*combine)(const DrawingObjects& operands));
    bool report(const std::string& outcome, bool hasChanged);  // the latter
    // Turns the selected texts into outlines, or says why they can't be.
    std::optional<std::string> outlineTexts(DrawingObjects&) const;

    // ---- Appearance

    AppearanceTargets appearanceTargets() const;
    bool canPaintSelection() const;
    // Makes an edit to the selection, or to what the tool remembers for the next object.
    bool applyAppearanceEdit(const AppearanceEdit&, std::string actionName);
    const PaletteSwatch* swatchAtEnd(bool lightest) const;
    std::optional<DrawingObject> objectToSample(Point master) const;
    std::optional<std::string> bakeUnavailableReason(const CanvasObjectIndex&,
                                                     bool editsNewObjects) const;
    DrawingObjects bakeCandidates(const CanvasObjectIndex&) const;

    // What the tools remember is no part of the history. Changes that would be invalid are dropped.
    void updateToolSettings(const std::function<void(DrawingToolSettings&)>& change);
    void remember(const AppearanceEdit&);  // for the tools that draw what was edited
    std::set<EditorTool> affectedTools(const IDSet& edited) const;
    void rememberLineThickness(double);
    void rememberRectangleRadius(double);
    ObjectAppearance newObjectAppearance(EditorTool) const;
    void conformToolSettings();  // to the palette
    std::optional<DrawingToolPreferences> toolPreferences;

    struct ColorPickerDraft;
    Observed<std::shared_ptr<const ColorPickerDraft>> colorPickerDraft{observation};
    ColorPickerMemory& colorPickerMemory;
    bool hasCurrentColorPickerDraft() const;
    std::optional<DrawingObjects> pickedObjects() const;  // as the picker's preview has them
    // Makes it to the selection, or the remembered settings, and to other objects.
    bool previewAppearanceEdit(const AppearanceEdit&, const IDSet& others = {});

    // ---- Gradients

    struct GradientSelection {
        std::map<PaintChannel, UUID> stops;
        std::map<PaintChannel, GradientHandle> handles;
        bool operator==(const GradientSelection&) const = default;
    };
    Observed<GradientSelection> gradientSelection{observation};  // as last made on each channel
    void rememberGradientHandle(PaintChannel, const GradientHandle&);
    std::optional<GradientPaint> commonGradient(PaintChannel) const;
    std::optional<DrawingObject> selectedGradientObject() const;
    std::optional<GradientPaint> gradientOfKind(GradientPaint::Kind,
                                                const std::optional<Paint>&) const;

    // ---- Palette

    const DocumentPalette& editedPalette() const override { return palette(); }
    struct PalettePreview {
        DocumentPalette original, value;
        bool operator==(const PalettePreview&) const = default;
    };
    Observed<std::optional<PalettePreview>> palettePreview{observation};

    // ---- Text

    template <class Change>
    std::optional<DrawingObjects> changingTexts(Change) const;
    std::optional<DrawingObjects> changingFonts(const TextFontChange&) const;
    // Without changed texts, the status says why there are none.
    bool commitTexts(std::optional<DrawingObjects>, std::string actionName);
    Observed<std::optional<DrawingObjects>> textFontPreview{observation};
};

}  // namespace zerafin
