/*
 * Finds out whether a document fits into its file with as little writing as possible. check asks
 * in order of cost: sizes remembered from the last measurement plus bounds for what changed, then
 * a bound for the whole content, and at last the exact size. fileSize adds that up from the
 * document with an empty object list and the objects written one by one, and remembers both parts.
 * The bounds must err upwards, because content they put within the limit is accepted unwritten.
 */
#include "core/document/FileSizeCheck.h"

#include <algorithm>
#include <numeric>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "core/base/NativeDocumentError.h"
#include "core/document/DocumentProfiles.h"
#include "core/document/NativeDocumentFormat.h"
#include "core/document/StoredDocument.h"
#include "core/model/ObjectChanges.h"
#include "platform/base/Parallel.h"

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

    // The starting amount stands for what no call adds, such as the snapping settings and the
    // default artboard size. isKnownToFit relies on it too when nothing but those has changed.
    std::size_t bytes = 2048;

  private:
    static std::size_t text(std::string_view characters) {
        // A control character is one byte here and six in the file, so a name of 10 bytes counts
        // as 60.
        return 6 * characters.size();  // "\u0001"
    }
    // Three bytes become four characters and a started group counts in full: 4 bytes give (4 + 2)
    // / 3 * 4 = 8.
    static std::size_t base64(const Data& data) { return (data.size() + 2) / 3 * 4; }

    void addProfile(const Data& profile) {
        // Told apart by address: a profile that colours share is counted once. An equal copy
        // elsewhere counts again, which can only raise the bound.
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

constexpr std::size_t limit = NativeDocumentFormat::maximumBytes;

void addAllButObjects(SizeBound& bound, const NativeDocumentContent& content) {
    for (const auto& board : content.artboards) bound.add(board);
    bound.add(content.palette);
}

// Of an object where it stands in a file, with a comma.
std::size_t writtenSize(const DrawingObject& object, const json::Context& context) {
    // The object is written as the sole element of a list one level deep, to get the indentation
    // it has in the file. Taking the text before endObject leaves the outer object open, so the
    // surroundings end with the list's bracket. Without their 14 characters, the object and the
    // line break before it remain.
    json::Writer writer(json::Layout::pretty, context);
    writer.beginObject();
    json::encodeMember(writer, "", std::vector{StoredObject::from(object)});
    static constexpr std::string_view surroundings = "{\n  \"\" : [\n  ]", comma = ",";
    return writer.take().size() - surroundings.size() + comma.size();
}

}  // namespace

std::size_t fileSizeBound(const NativeDocumentContent& content) {
    SizeBound bound;
    addAllButObjects(bound, content);
    for (const auto& object : content.objects) bound.add(object);
    return bound.bytes;
}

void FileSizeCheck::check(const NativeDocumentContent& content) {
    if (isKnownToFit(content) || fileSizeBound(content) <= limit) return;
    // A refused document has been measured as well, so the next check compares with that one and
    // not with the last that fitted.
    if (fileSize(content) > limit) throw NativeDocumentError(NativeDocumentError::tooLarge);
}

// Counts what has changed since the last measurement by its bounds.
bool FileSizeCheck::isKnownToFit(const NativeDocumentContent& content) const {
    if (restSize == 0) return false;
    SizeBound changed;
    // After such a change, restSize still includes the old artboards and palette. The new ones
    // come on top, which errs upwards.
    if (content.artboards != rest.artboards || content.palette != rest.palette)
        addAllButObjects(changed, content);
    const ObjectChanges changes(objects, content.objects);
    std::size_t known = restSize + objectsSize;
    // Each remembered size is part of objectsSize, so this can't fall below zero. An edited object
    // is taken off with its exact size and comes back with its bound.
    for (const auto i : changes.removed) known -= objectSizes.at(&objects[i]);
    for (const auto i : changes.added) changed.add(content.objects[i]);
    return known + changed.bytes <= limit;
}

std::size_t FileSizeCheck::fileSize(const NativeDocumentContent& content) {
    // The rest comes first because it brings the profile table up to date, with which
    // measureObjects writes.
    measureRest(content);
    measureObjects(content.objects);
    // In place of the last comma, a line break ends the list.
    constexpr std::size_t end = std::string_view("\n  ").size() - std::string_view(",").size();
    return restSize + objectsSize + (content.objects.empty() ? 0 : end);
}

void FileSizeCheck::measureObjects(const DrawingObjects& current) {
    if (current.sharesStorage(objects)) return;
    std::vector<std::size_t> sizes(current.size()), unknown;
    // The old list is still held, so no new object can have taken an address that is found here.
    for (std::size_t i = 0; i < current.size(); ++i)
        if (const auto found = objectSizes.find(&current[i]); found != objectSizes.end())
            sizes[i] = found->second;
        else
            unknown.push_back(i);

    json::Context context;
    context.set(profiles);
    constexpr std::size_t objectsPerThread = 64;
    inParallel(unknown.size(), objectsPerThread, [&](std::size_t i) {
        sizes[unknown[i]] = writtenSize(current[unknown[i]], context);
    });

    // The keys are addresses in current, so they stay true only while the list kept in objects
    // shares its storage.
    std::unordered_map<const DrawingObject*, std::size_t> measured;
    for (std::size_t i = 0; i < sizes.size(); ++i) measured.emplace(&current[i], sizes[i]);
    objects = current;
    objectSizes = std::move(measured);
    objectsSize = std::accumulate(sizes.begin(), sizes.end(), std::size_t{0});
}

void FileSizeCheck::measureRest(NativeDocumentContent content) {
    // Has to come before the objects are dropped, as their colours bring profiles too.
    const auto used = colorProfiles(content);
    content.objects = {};
    const bool sameProfiles =
        used.size() == profiles.profiles().size() &&
        std::ranges::all_of(used, [&](const Data& profile) { return profiles.id(profile); });
    // For a new checker, empty content can equal the default rest. Without the first condition
    // restSize would then stay 0, which isKnownToFit takes for nothing measured.
    if (restSize > 0 && sameProfiles && content == rest) return;

    ColorProfileTable table =
        sameProfiles ? profiles : ColorProfileTable({}, std::vector(used.begin(), used.end()));
    restSize = table.write(StoredDocument::from(content, table), json::Layout::pretty).size();
    profiles = std::move(table);
    rest = std::move(content);
}

}  // namespace zerafin
