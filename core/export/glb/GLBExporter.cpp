/*
 * Turns an artboard's objects, in their order, into one binary glTF file. The options and the
 * artwork are checked first; then a GLBExport, used once, walks the objects. The outline of a fill
 * or stroke goes through GLBPlanarMesh, which clips it to the board, and the triangles go into a
 * GLBWriter shared by the whole run, so its limits count across objects. Warnings gather on the
 * way, while a refusal ends the export with an exception and no result.
 */
#include "core/export/glb/GLBExporter.h"

#include <set>

#include "core/export/glb/GLBPlanarMesh.h"
#include "core/export/glb/GLBWriter.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

void require(bool condition, GLBExportError::Reason reason) {
    if (!condition) throw GLBExportError(reason);
}

// The outline is normalised.
Path fillOutline(const DrawingObject& object) {
    const auto* text = object.geometry.as<NativeText>();
    // The even-odd rule has done its work here for shapes, so GLBExport::add triangulates them as
    // evenOdd; letters keep their own outline and are filled there as nonZero.
    const Path local = text ? text->normalizedOutlinePath()
                            : object.geometry.fillPath().normalized(FillRule::evenOdd);
    const auto placed = local.transformed(object.transform.affine());
    require(placed.has_value(), GLBExportError::geometry);
    return *placed;
}

// One export while it runs.
class GLBExport {
  public:
    // The artwork and the task are kept as references, so both must outlive the object.
    GLBExport(const ArtboardArtwork& artwork, double precision, const Task& task)
        : artwork(artwork),
          precision(precision),
          task(task),
          board(Path::rectangle({0, 0, artwork.size.width, artwork.size.height})) {}

    // The file is made before the counts are read, and glbData can still throw when the whole is
    // too large. The set hands over its warnings sorted and without repeats.
    GLBExportResult run() {
        for (std::size_t i = 0; i < artwork.objects.size(); i++) add(artwork.objects[i], i);
        task.check();
        Data file = writer.glbData();
        return {std::move(file),
                {warnings.begin(), warnings.end()},
                writer.triangleCount(),
                writer.meshCount()};
    }

  private:
    void add(const DrawingObject&, std::size_t position);
    void checkText(const NativeText&);
    std::array<double, 4> materialColor(const Paint&, double opacity);

    const ArtboardArtwork& artwork;
    const double precision;
    const Task& task;
    const Path board;
    GLBWriter writer;
    std::set<std::string> warnings;
};

// The order of the checks decides what is refused: a reference image is skipped before its blend
// mode matters, but other objects are refused for their blend mode even if nothing of them is
// painted.
void GLBExport::add(const DrawingObject& object, std::size_t position) {
    task.check();
    if (object.geometry.is<ReferenceImage>()) return;
    const ObjectAppearance& appearance = object.appearance;
    require(appearance.blendMode() == ArtworkBlendMode::normal, GLBExportError::blendMode);
    require(!object.geometry.is<PreservedPDF>(), GLBExportError::preservedPDF);
    const auto* text = object.geometry.as<NativeText>();
    if (text) checkText(*text);

    const std::string name = "Object " + std::to_string(position + 1);
    std::vector<gltf::Primitive> primitives;
    const auto add = [&](PaintChannel channel, const Paint& paint,
                         Path (*outline)(const DrawingObject&)) {
        task.check();
        if (paint.isNone()) return;
        // The color comes before the mesh, so a gradient is refused even on an object that lies
        // wholly off the board.
        const auto color = materialColor(paint, appearance.opacity);
        const bool isStroke = channel == PaintChannel::stroke, isLetters = text && !isStroke;
        const auto mesh = GLBPlanarMesh::triangulate(
            outline(object), board, isLetters ? FillRule::nonZero : FillRule::evenOdd, isLetters,
            precision, task);
        // Nothing of this outline is on the board, so it gets neither a primitive nor a material.
        if (mesh.indices.empty()) return;
        // What covers other things lies above them, by less than one could see.
        constexpr double totalHeight = 0.0001;  // in metres
        // With 4 objects a step is 0.000025 m. The stroke of the second object (position 1) then
        // lies at 1.5 steps, 0.0000375 m, between its own fill and the fill of the third.
        const double step = totalHeight / double(artwork.objects.size());
        const double height = (double(position) + (isStroke ? 0.5 : 0)) * step;
        primitives.push_back(writer.addPrimitive(
            mesh, {name + " " + std::string(rawValue(channel)), color, height}, precision));
    };
    // A line's fill is passed over without a look at its paint, so not even a gradient there is
    // refused.
    if (!object.geometry.is<LineGeometry>()) add(PaintChannel::fill, appearance.fill, fillOutline);
    add(PaintChannel::stroke, appearance.stroke,
        [](const DrawingObject& object) { return object.strokePath(); });
    // An object without primitives leaves no mesh, but the names of later objects still count it.
    if (!primitives.empty()) writer.addMesh(name, std::move(primitives));
}

void GLBExport::checkText(const NativeText& text) {
    constexpr std::size_t maximumLength = 8192;  // UTF-16 units
    require(utf16Length(text.string()) <= maximumLength, GLBExportError::tooComplex);
    require(!text.hasGlyphsWithoutOutlines(), GLBExportError::unsupportedText);
    if (!text.missingFonts().empty())
        warnings.insert("Missing fonts were resolved using this Mac's fallback fonts.");
}

std::array<double, 4> GLBExport::materialColor(const Paint& paint, double opacity) {
    const SolidPaint* solid = paint.solid();
    require(solid, GLBExportError::gradient);
    // The way through sRGB brings colors into its range; glTF then wants the base color in linear
    // components.
    const auto shown = solid->color.converted(SourceColor::Space::sRGB);
    const auto linear = shown ? shown->converted(SourceColor::Space::linearSRGB) : std::nullopt;
    require(linear.has_value(), GLBExportError::colorConversion);
    if (solid->color.outsideSRGB())
        warnings.insert("Colors outside sRGB were mapped to sRGB for GLB materials.");
    // Both kinds of transparency multiply: a color alpha of 0.5 under an opacity of 0.5 gives
    // 0.25.
    const double alpha = solid->color.alpha * opacity;
    if (alpha < 1)
        warnings.insert(
            "Transparency uses basic blended materials; overlapping translucent artwork can differ "
            "from Zerafin's 2D compositing.");
    const auto& components = linear->components;
    return {components[0], components[1], components[2], alpha};
}

}  // namespace

GLBExportResult GLBExporter::export_(const ArtboardArtwork& artwork,
                                     const GLBExportOptions& options, const Task& task) {
    constexpr double longestSide = 10'000'000;
    constexpr std::size_t maximumObjects = 10'000;
    task.check();
    // Written so that NaN fails too, as it compares false with both bounds.
    require(options.precision >= 0.01 && options.precision <= 0.25,
            GLBExportError::invalidPrecision);
    require(isArtboardSize(artwork.size, longestSide) && artwork.objects.size() <= maximumObjects &&
                artwork.isValid(),
            GLBExportError::invalidArtwork);
    try {
        // Callers need to know only GLBExportError for paths that are too complex; a cancellation
        // passes through unchanged.
        return GLBExport(artwork, options.precision, task).run();
    } catch (const PathTooComplex&) {
        throw GLBExportError(GLBExportError::tooComplex);
    }
}

void GLBExporter::write(const GLBExportResult& result, const std::filesystem::path& destination,
                        const ExportFileWriter::Paths& protecting) {
    ExportFileWriter::write(result.data, destination, "glb", protecting, true);
}

void GLBExporter::writeBatch(const std::vector<ExportFileWriter::Output>& outputs,
                             const ExportFileWriter::Paths& protecting) {
    ExportFileWriter::writeBatch(outputs, "glb", protecting);
}

}  // namespace zerafin
