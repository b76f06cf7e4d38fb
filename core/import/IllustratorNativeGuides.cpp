/*
 * Takes guides out of the private data that Illustrator leaves in a PDF page and puts them on an
 * artboard. privateDictionary finds the data; read joins its blocks, decompresses them when they
 * start with a marker and hands the text to parse. matchArtboard then finds the frame that belongs
 * to the page and converts each segment from canvas coordinates to a position on the page as it is
 * shown. Unreadable data ends in a ReadError, whereas guides that can't be placed are told in a
 * returned message.
 */
#include "core/import/IllustratorNativeGuides.h"

#include <zlib.h>

#include <cmath>
#include <memory>
#include <set>
#include <string_view>

#include "native/Zstandard.h"

namespace zerafin {

namespace {

constexpr std::int64_t maximumBlocks = 512;
constexpr std::size_t maximumStoredBytes = 16 << 20;
// Also the size of the buffer for decompressed text, so a longer text doesn't fit and is refused.
constexpr std::size_t maximumTextBytes = 32 << 20;
// In points; the artboard and the trim box may differ by this much in width and height.
constexpr double maximumSizeDifference = 0.01;

constexpr const char* unreadable = "Illustrator’s private guide data could not be read.";
constexpr const char* unmatched = "Illustrator guides could not be matched to this PDF artboard.";
constexpr const char* unsupportedRotation =
    "Illustrator guides use an unsupported artboard rotation.";
constexpr const char* unsupportedShapes =
    "Some Illustrator guide shapes could not be represented as horizontal or vertical guides.";

using Guides = IllustratorNativeGuides;

constexpr std::string_view zstdMarker = "%AI24_ZStandard_Data", zlibMarker = "%AI12_CompressedData";
// read cuts off either marker by the length of the first one.
static_assert(zstdMarker.size() == zlibMarker.size());

bool isCompressed(std::string_view data) {
    return data.starts_with(zstdMarker) || data.starts_with(zlibMarker);
}

// The data is cut into streams that are stored as they are. A length that doesn't fit its stream
// means that the file was damaged or changed by another program.
std::string storedData(const PDFObject& dictionary) {
    const auto count = dictionary["NumBlock"].integer();
    if (!count || *count < 1 || *count > maximumBlocks) throw Guides::ReadError(unreadable);
    std::string bytes;
    for (std::int64_t i = 1; i <= *count; ++i) {
        const PDFObject block = dictionary["AIPrivateData" + std::to_string(i)];
        const PDFObject entries = block.streamDictionary();
        const auto length = entries["Length"].integer();
        // The order matters: the cast needs a length of at least 1, and the subtraction can't wrap
        // because bytes never grows beyond the maximum.
        if (!length || *length < 1 || !entries["Filter"].isNull() ||
            static_cast<std::uint64_t>(*length) > maximumStoredBytes - bytes.size())
            throw Guides::ReadError(unreadable);
        // Asking for one byte more than declared lets a stream that is longer than its Length show
        // up as a different size.
        const auto data = block.streamData(*length + 1);
        if (!data || std::ssize(*data) != *length) throw Guides::ReadError(unreadable);
        // Many files repeat the text's header in a plain block before the compressed text.
        if (isCompressed(data->view())) bytes.clear();
        // Blocks without a marker are appended, so a compressed stream may go on over several
        // blocks.
        bytes += data->view();
    }
    return bytes;
}

// The span owns nothing; the text must outlive it.
std::span<const std::uint8_t> byteSpan(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// A box in decimals, so that offsets are added and subtracted without binary rounding. It keeps
// the top edge because guides are counted from there.
struct DecimalBox {
    Decimal minX, maxY, width, height;

    static std::optional<DecimalBox> from(const Rect& box) {
        const auto minX = Decimal::from(box.minX()), maxY = Decimal::from(box.maxY()),
                   width = Decimal::from(box.extentX()), height = Decimal::from(box.extentY());
        if (!minX || !maxY || !width || !height) return std::nullopt;
        return DecimalBox{*minX, *maxY, *width, *height};
    }
};

}  // namespace

std::size_t decompressPrivateData(std::span<std::uint8_t> destination, bool zstd,
                                  std::span<const std::uint8_t> source) {
    if (zstd)
        return zi_decode_zstd(source.data(), source.size(), destination.data(), destination.size());
    // Both numbers go in as sizes and come out as what was written and used. Comparing the latter
    // refuses bytes after the end of the stream.
    uLongf written = destination.size();
    uLong used = source.size();
    const int status = uncompress2(destination.data(), &written, source.data(), &used);
    return status == Z_OK && used == source.size() ? written : 0;
}

PDFObject Guides::privateDictionary(const PDFPage& page) {
    const PDFObject dictionary = page.dictionary()["PieceInfo"]["Illustrator"]["Private"];
    return dictionary.isDictionary() ? dictionary : PDFObject();
}

Guides Guides::read(const PDFObject& privateDictionary) {
    const std::string data = storedData(privateDictionary);
    if (data.starts_with("%!PS-Adobe-")) return parse(byteSpan(data));

    if (!isCompressed(data)) throw ReadError(unreadable);
    // Left uninitialized, as only the first size bytes are read afterwards.
    const auto text = std::make_unique_for_overwrite<std::uint8_t[]>(maximumTextBytes);
    const std::size_t size =
        decompressPrivateData({text.get(), maximumTextBytes}, data.starts_with(zstdMarker),
                              byteSpan(data).subspan(zstdMarker.size()));
    // An empty text gives 0 as well and is refused like a damaged one.
    if (size == 0) throw ReadError(unreadable);
    return parse({text.get(), size});
}

std::optional<std::string> Guides::matchArtboard(Artboard& artboard, const PDFPage& page) const {
    // Without guides nothing is missing, so a page that doesn't match gets no message either.
    if (segments.empty() && !hasUnsupportedGuides) return std::nullopt;

    const std::size_t pageCount = page.document().pageCount();
    std::optional<Frame> frame;
    // Artboards belong to pages by their order, and page numbers start at 1. The crop marks
    // describe a single artboard and serve only a document of one page without an artboard list.
    if (pageCount == artboards.size())
        frame = artboards[page.number() - 1];
    else if (artboards.empty() && pageCount == 1)
        frame = cropMarks;
    if (!frame) return unmatched;

    const auto differs = [](Decimal size, double pageSize) {
        // Written as a negation so that NaN counts as different.
        return !(std::abs(size.value() - pageSize) <= maximumSizeDifference);
    };
    const Rect trimBox = page.trimBox();
    const auto trim = DecimalBox::from(trimBox), crop = DecimalBox::from(page.cropBox());
    if (differs(frame->right - frame->left, trimBox.extentX()) ||
        differs(frame->top - frame->bottom, trimBox.extentY()) || !trim || !crop)
        return unmatched;

    const auto rotation = page.validRotation();
    if (!rotation) return unsupportedRotation;
    const int quarterTurns = *rotation / 90;
    // Pieces of one line end up at the same position and must give one guide.
    std::set<std::pair<GuideOrientation, double>> placed;
    for (const auto& [a, b] : segments) {
        const auto isOutside = [](Decimal p, Decimal q, Decimal least, Decimal greatest) {
            return std::max(p, q) < least || greatest < std::min(p, q);
        };
        // With several pages, a guide goes to those artboards that it reaches; touching an edge is
        // enough. On a single page nothing is left out.
        if (pageCount > 1 && (isOutside(a.x, b.x, frame->left, frame->right) ||
                              isOutside(a.y, b.y, frame->bottom, frame->top)))
            continue;
        const bool isVertical = a.x == b.x;
        // From the left and top edges of the page before it is turned.
        const Decimal x = a.x - frame->left + trim->minX - crop->minX;
        // With the frame's top at 70, a guide at 60, the crop box up to 69 and the trim box up to
        // 60, this is 70 - 60 + 69 - 60 = 19.
        const Decimal y = frame->top - a.y + crop->maxY - trim->maxY;
        // Rotation is clockwise. After one quarter turn the bottom edge is on the left, so level
        // guides count from the bottom; after three the right edge is on top, so upright guides
        // count from the right. After two, both count from the far edge.
        const bool countsFromFarEdge =
            isVertical ? quarterTurns >= 2 : quarterTurns == 1 || quarterTurns == 2;
        const Decimal near = isVertical ? x : y;
        const Decimal position =
            countsFromFarEdge ? (isVertical ? crop->width : crop->height) - near : near;
        // An odd number of quarter turns makes upright guides level and level ones upright.
        const GuideOrientation orientation = isVertical == (quarterTurns % 2 == 0)
                                                 ? GuideOrientation::vertical
                                                 : GuideOrientation::horizontal;
        const double value = position.value();
        if (std::abs(value) > 1e12 || !placed.emplace(orientation, value).second) continue;
        artboard.layout.guides.push_back({UUID::random(), orientation, value});
    }
    // Comes last, so the artboard has its usable guides even when this is returned.
    if (hasUnsupportedGuides) return unsupportedShapes;
    return std::nullopt;
}

}  // namespace zerafin
