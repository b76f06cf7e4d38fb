// What a drawing application does with the library, without a window: it draws a picture with the
// pointer and a few commands, shows it, saves it, and exports it. If it crashes, its next run saves
// what was drawn until then.
//
//     DrawHarbour FOLDER

#include <cstdio>
#include <filesystem>
#include <future>

#include "core/document/recovery/RecoveryStore.h"
#include "core/export/glb/GLBExporter.h"
#include "core/export/html/HTMLExporter.h"
#include "core/export/pdf/PDFExporter.h"
#include "core/export/png/PNGExporter.h"
#include "core/export/svg/SVGExporter.h"
#include "core/render/CanvasArtworkPreview.h"
#include "core/session/DocumentSession.h"
#include "platform/draw/BitmapContext.h"
#include "platform/files/Files.h"

using namespace zerafin;

namespace {

const SourceColor night = SourceColor::rgb(0.10, 0.14, 0.32),
                  dusk = SourceColor::rgb(0.98, 0.62, 0.42), sun = SourceColor::rgb(1, 0.9, 0.6),
                  sea = SourceColor::rgb(0.08, 0.30, 0.42),
                  wood = SourceColor::rgb(0.45, 0.22, 0.16), white = SourceColor::rgb(1, 1, 1);

// ---- Drawing: a host hands on what the user does.

// The pointer goes down, moves and comes up. Positions are those of the view.
void drag(DocumentSession& session, Point from, Point to, GestureModifiers keys = {}) {
    session.pressCanvas(from, {.modifiers = keys});
    session.updateGesture((from + to) * 0.5, keys);
    session.endGesture(to, keys);
}

void drawShape(DocumentSession& session, EditorTool tool, const Rect& box,
               const SourceColor& color) {
    session.select({});  // the colour is for the new shape
    session.setTool(tool);
    session.setPaint(PaintChannel::fill, color);
    drag(session, {box.minX(), box.minY()}, {box.maxX(), box.maxY()});
}

void drawSky(DocumentSession& session) {
    drawShape(session, EditorTool::rectangle, {0, 0, 480, 320}, night);
    session.useGradient(PaintChannel::fill, GradientPaint::Kind::linear);
    // Its handles are on the canvas now. The gradient shall run from the top to the sea.
    const auto end = session.gradientHandles()[1];
    drag(session, session.viewPoint(end.position), session.viewPoint({240, 210}));
    const auto start = session.gradientHandles()[0];
    drag(session, session.viewPoint(start.position), session.viewPoint({240, 0}));
    session.setGradientStop(PaintChannel::fill, *session.gradientStopID(PaintChannel::fill), night);
    session.cycleGradientHandle(true);  // from the start to the last stop
    session.setGradientStop(PaintChannel::fill, session.selectedGradientHandle()->stopID, dusk);
    session.editGradientOnCanvas({});
}

void drawSun(DocumentSession& session) {
    const Point center{340, 150};
    drawShape(session, EditorTool::ellipse, {center.x - 40, center.y - 40, 80, 80}, sun);
    drawShape(session, EditorTool::rectangle, {center.x - 2, center.y - 80, 4, 28}, sun);
    session.setCircularRepeat(center, 16, 360, false);
}

void drawSea(DocumentSession& session) {
    drawShape(session, EditorTool::rectangle, {0, 210, 480, 110}, sea);

    // Waves, in one stroke of the pen.
    session.select({});
    session.setTool(EditorTool::pen);
    session.setPaint(PaintChannel::fill, {});
    session.setPaint(PaintChannel::stroke, white);
    session.setStrokeValue(StrokeField::weight, 3);
    session.pressCanvas({22, 262}, {});
    for (int x = 66, y = 278; x < 460; x += 44, y = 540 - y)
        session.updateGesture({x * 1.0, y * 1.0}, {});
    session.endGesture({462, 262}, {});
}

// A hull cut out of a disc, and a sail that starts as a square.
void drawBoat(DocumentSession& session) {
    drawShape(session, EditorTool::ellipse, {90, 155, 120, 100}, wood);
    const UUID hull = session.selectedIDs().front();
    drawShape(session, EditorTool::rectangle, {80, 150, 140, 50}, wood);
    session.select({hull, session.selectedIDs().front()});
    session.combineSelection(BooleanOperation::minusFront);

    drawShape(session, EditorTool::rectangle, {150, 105, 50, 90}, white);
    const UUID sail = session.selectedIDs().front();
    session.beginPointEditing(sail);
    session.selectVertices({session.editingVertices()[1].id});  // the upper right corner
    session.deleteSelection();
    session.endPointEditing();
}

void drawTitle(DocumentSession& session) {
    session.setTool(EditorTool::text);
    const auto title = session.createText(
        {24, 24}, SharedList<TextRun>{
                      {.text = "Harbour", .font = {.family = "Liberation Sans", .size = 40}}});
    session.setPaint(PaintChannel::fill, white);
    if (!title) std::puts(session.status().c_str());  // it says why

    session.nudge(0, 200);
    session.undo();  // it looked better where it was
}

// ---- Showing: the background of every artboard, and its artwork as it is displayed.

Image shown(const DocumentSession& session, int width, int height) {
    static CanvasArtworkPreview preview;  // keeps what need not be drawn again for the next frame
    const auto context = BitmapContext::create(width, height, ColorSpace::sRGB());
    context->concatenate({1, 0, 0, -1, 0, static_cast<double>(height)});  // the view's y goes down
    context->setFillColor(*SourceColor::rgb(0.9, 0.9, 0.92).platformColor());
    context->fill(Rect{0, 0, static_cast<double>(width), static_cast<double>(height)});
    context->translate(session.pan().x, session.pan().y);
    context->scale(session.zoom(), session.zoom());
    std::vector<CanvasArtworkPreview::Board> boards;
    for (const auto& board : session.stackedArtboards()) {
        const PreviewColor paper = session.previewColor(board, {night}, {white});
        boards.push_back({board.id, board.frame(), *paper.source.platformColor(),
                          session.renderedObjects(board), board.cmykBlendingProfile});
    }
    preview.draw(boards, *context);
    return context->image();
}

// ---- Recovery

// A host asks the user which of these to open, and saves them when the user does.
void saveRecovered(RecoveryStore& recovery, const std::filesystem::path& folder) {
    for (const auto& candidate : recovery.inventory().candidates) {
        std::printf("%s: %s\n", candidate.title.c_str(), candidate.explanation().c_str());
        const RecoveryRecord record = recovery.recover(candidate);
        createFile(folder / ("Recovered " + record.id.string() + ".zerafin"),
                   record.nativeData.view());
        recovery.clear(record.id, record.generation);
    }
}

// A host does this a few seconds after a change. The session's thread only takes the document.
std::future<bool> autosave(RecoveryStore& recovery, const DocumentSession& session,
                           const UUID& documentID, std::uint64_t generation) {
    return std::async(std::launch::async,
                      [&recovery, documentID, generation, revision = session.revision(),
                       file = session.documentFile()] {
                          return recovery.checkpoint({documentID, generation, revision, "Harbour",
                                                      NativeDocumentFormat::encodeForSaving(file)});
                      });
}

// ---- Exporting

void exportAll(DocumentSession& session, const std::filesystem::path& folder,
               const std::filesystem::path& document) {
    const Task task;
    const Artboard board = session.artboard();
    const ArtboardArtwork artwork = *session.artworkForExport(board.id);
    const std::string name = ExportFileWriter::filename(board.name);
    const ExportFileWriter::Paths protecting{document};  // never written over

    PNGExporter::write(PNGExporter::export_(artwork, {.size = PNGExportOptions::Scale{2}}, task),
                       folder / (name + ".png"), protecting);
    SVGExporter::write(SVGExporter::export_(artwork, {}), folder / (name + ".svg"), protecting,
                       true);
    ExportFileWriter::write(PDFExporter::export_({artwork}, task).data, folder / (name + ".pdf"),
                            "pdf", protecting, true);
    std::filesystem::remove_all(folder / "web");
    HTMLExporter::write(HTMLExporter::export_({{board.name, artwork}}, {}, task), folder / "web",
                        protecting, task);

    // Models have no gradients: the sky gets one colour for a moment.
    session.select({session.objects().front().id});
    session.setPaint(PaintChannel::fill, dusk);
    GLBExporter::write(
        GLBExporter::export_(*session.artworkForExport(board.id), {.precision = 0.1}, task),
        folder / (name + ".glb"), protecting);
    session.undo();
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("usage: DrawHarbour FOLDER\n", stderr);
        return 64;
    }
    const std::filesystem::path folder = argv[1], document = folder / "Harbour.zerafin";
    std::filesystem::create_directories(folder);

    RecoveryStore recovery(folder / "recovery");
    saveRecovered(recovery, folder);

    DocumentSession session({.artboardSize = {480, 320}});
    int changes = 0;
    session.onChange = [&] { ++changes; };  // a host draws its window anew

    session.renameArtboard(session.activeArtboardID(), "Harbour");
    const UUID documentID = UUID::random();
    std::uint64_t generation = 0;
    std::future<bool> written;
    for (const auto draw : {drawSky, drawSun, drawSea, drawBoat, drawTitle}) {
        draw(session);
        if (written.valid()) written.get();  // throws what kept it from being written
        written = autosave(recovery, session, documentID, ++generation);
    }
    written.get();

    session.fit({0, 0, 760, 520});
    saveFile(folder / "canvas.png", shown(session, 760, 520).png().view());
    saveFile(document, session.nativeDocumentData().view());
    recovery.clear(documentID, generation);

    DocumentSession reopened({});
    reopened.openNativeDocument(NativeDocumentFormat::read(document).span());
    exportAll(reopened, folder, document);
    std::printf("%zu objects, %d changes, last step: %s\n", reopened.objects().size(), changes,
                session.undoManager().undoActionName().c_str());
}
