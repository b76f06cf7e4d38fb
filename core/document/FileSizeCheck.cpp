#include "core/document/FileSizeCheck.h"

#include <unordered_set>

#include "core/document/NativeDocumentFormat.h"
#include "core/model/ObjectChanges.h"

namespace zerafin {

namespace {

// Adds up what the parts of a document take at most, with their keys, indentation and numbers of 24
// characters. Whoever adds a member to the format finds out from the tests when it is too little.
class SizeBound {
  public:
    void add(const Artboard& board) {
        bytes += 2048 + text(board.name) + 224 * board.layout.guides.size();
        for (const auto& layer : board.layers) bytes += 256 + text(layer.name);
        add(board.previewColor.source);
        if (board.cmykBlendingProfile) addProfile(*board.cmykBlendingProfile);
    }

    void add(const DocumentPalette& palette) {
        bytes += 256 + text(palette.name);
        for (const auto& swatch : palette.swatches) {
            bytes += 256 + text(swatch.name);
            add(swatch.color);
        }
        for (const auto& swatch : palette.gradientSwatches) {
            bytes += 256 + text(swatch.name);
            add(swatch.gradient);
        }
    }

    void add(const DrawingObject& object) {
        bytes += 1664 + 64 * object.groupPath.size();
        if (!object.transform.isIdentity()) bytes += 320;
        if (object.frameBasis) bytes += 320;
        if (object.padding) bytes += 224;
        if (const auto& repeat = object.circularRepeat)
            bytes += 384 + 64 * (repeat->sources.size() + repeat->copies.size());
        add(object.appearance.fill);
        add(object.appearance.stroke);
        std::visit([&](const auto& geometry) { add(geometry); },
                   static_cast<const DrawingGeometry::variant&>(object.geometry));
    }

    std::size_t bytes = 2048;

  private:
    static std::size_t text(std::string_view characters) {
        return 6 * characters.size();  // "\u0001"
    }
    static std::size_t base64(const Data& data) { return (data.size() + 2) / 3 * 4; }

    void addProfile(const Data& profile) {
        if (profiles.insert(profile.data()).second) bytes += 128 + base64(profile);
    }
    void add(const SourceColor& color) {
        bytes += 576;
        if (color.iccProfile) addProfile(*color.iccProfile);
    }
    void add(const GradientPaint& gradient) {
        bytes += 896;
        for (const auto& stop : gradient.stops) {
            bytes += 288;
            add(stop.color);
        }
    }
    void add(const Paint& paint) {
        bytes += 160;
        if (const auto* solid = paint.solid()) add(solid->color);
        if (const auto* gradient = paint.gradient()) add(*gradient);
    }

    void add(const RectangleGeometry&) {}
    void add(const RoundedRectangleGeometry&) {}
    void add(const EllipseGeometry&) {}
    void add(const ReferenceImage& image) { bytes += base64(image.data); }
    void add(const PreservedPDF& page) { bytes += base64(page.data); }
    void add(const NativeText& block) {
        for (const auto& run : block.runs)
            bytes += 832 + text(run.text) + text(run.font.family) + text(run.font.face);
    }
    void add(const LineGeometry&) { bytes += 512; }
    void add(const PolygonGeometry& polygon) { bytes += 192 * polygon.vertices.size(); }
    void add(const SharedList<CurveNode>& nodes) { bytes += 64 + 480 * nodes.size(); }
    void add(const ClosedCurve& curve) { add(curve.nodes); }
    void add(const CompoundPath& path) {
        for (const auto& contour : path.contours) add(contour.nodes);
        for (const auto& contour : path.openContours) add(contour.nodes);
        for (const auto& line : path.lines) add(line);
        for (const auto& weld : path.welds) bytes += 64 * (weld.size() + 1);
    }

    std::unordered_set<const std::uint8_t*> profiles;
};

// With these objects in place of the content's own.
std::size_t sizeBound(const NativeDocumentContent& content, const DrawingObjects& objects) {
    SizeBound bound;
    for (const auto& board : content.artboards) bound.add(board);
    bound.add(content.palette);
    for (const auto& object : objects) bound.add(object);
    return bound.bytes;
}

}  // namespace

std::size_t fileSizeBound(const NativeDocumentContent& content) {
    return sizeBound(content, content.objects);
}

void FileSizeCheck::check(const NativeDocumentContent& content) {
    constexpr std::size_t limit = NativeDocumentFormat::maximumBytes;
    const ObjectChanges changes(writtenObjects, content.objects);
    const std::size_t added = sizeBound(content, content.objects.picking(changes.added));
    if (writtenBytes + added <= limit || fileSizeBound(content) <= limit) return;
    writtenBytes = NativeDocumentFormat::encode(content).size();
    writtenObjects = content.objects;
}

}  // namespace zerafin
