/*
 * Measures, decodes and samples imported pictures. Each use starts with pixelSize, which judges a
 * file by its header and keeps the finding, so an oversized picture is refused before memory is
 * spent on its pixels. Decoded pixels are kept in keptPictures under the address of a PictureFile,
 * which is shared by equal bytes and whose mutex lets one thread decode while others wait for the
 * result. preparePictures fills that store ahead of drawing.
 */
#include "core/model/ReferenceImage.h"

#include <cmath>
#include <semaphore>
#include <thread>

#include "core/model/PayloadCaches.h"
#include "core/model/PreparedPictures.h"
#include "platform/base/Parallel.h"
#include "platform/draw/BitmapContext.h"
#include "platform/draw/KeptPictures.h"

namespace zerafin {
namespace {

constexpr int longestSide = 16'384;
constexpr std::int64_t maximumPixels = 40'000'000;

std::optional<Size> measure(const Data& data) {
    if (data.empty() || data.size() > ReferenceImage::maximumBytes) return std::nullopt;
    const auto header = Image::header(data);
    // The limits hold for the stored sides, which is the same for a picture lying on its side:
    // turning it only swaps them.
    if (!header || header->width > longestSide || header->height > longestSide ||
        std::int64_t{header->width} * header->height > maximumPixels)
        return std::nullopt;
    return Size{double(header->uprightWidth()), double(header->uprightHeight())};
}

// Its pixels are kept while somebody holds the data.
struct PictureFile {
    std::mutex decoding;
    // The pixels are found by this address, so they must go before another file can get the same
    // one.
    ~PictureFile() { keptPictures::removeAll(this); }
};

// Each file counts as 0 bytes against SIZE_MAX, so none is pushed out for lack of room. The pixels
// have their own store.
auto& pictureFiles() {
    using File = std::shared_ptr<PictureFile>;
    static auto& files =
        *new OpenedPayloads<File>(SIZE_MAX, [](const File&) -> std::size_t { return 0; });
    return files;
}

// The result can be dereferenced because the opener gives a file for any data.
std::shared_ptr<PictureFile> fileOf(const Data& data) {
    return *pictureFiles().find(
        data, [](const Data&) { return std::optional(std::make_shared<PictureFile>()); });
}

std::optional<Image> decode(const Data& data) {
    // It takes much memory, so no more begin than can go on at once.
    static std::counting_semaphore<> places(std::max(std::thread::hardware_concurrency(), 1u));
    // Gives the place back on every way out, also when decoding throws.
    const struct Place {
        Place() { places.acquire(); }
        ~Place() { places.release(); }
    } place;
    return Image::decode(data);
}

}  // namespace

std::optional<Size> ReferenceImage::pixelSize(const Data& data) {
    static PayloadFindings<std::optional<Size>> findings;
    return findings.find(data, measure);
}

std::string ReferenceImage::refusalReason(const Data& data) {
    // Asked first, since pixelSize refuses such a file as well, and its readable header would lead
    // to the message about pixels.
    if (data.size() > maximumBytes)
        return "The picture is too large: a file can have up to 16 MiB.";
    // The header can be read and the file is small enough, so what was refused is the number of
    // pixels or a side.
    if (Image::header(data) && !pixelSize(data))
        return "The picture is too large: it can have up to 40 million pixels, and 16,384 on a "
               "side.";
    return "The picture can't be read: choose a complete PNG or JPEG file.";
}

std::optional<Image> ReferenceImage::cachedImage(const Data& data, int halvings) {
    if (!pixelSize(data)) return std::nullopt;
    const auto file = fileOf(data);
    const std::lock_guard turn(file->decoding);  // other threads wait for what is being decoded
    // Decoding gets another Data made from the span. If an image kept the caller's Data, the bytes
    // would stay in use for as long as their pixels are kept.
    return keptPictures::find({file.get()}, halvings, [&] { return decode(Data(data.span())); });
}

void preparePictures(std::vector<NeededPicture> needed) {
    // The order matters: fileOf would add an entry for data that has none, so holds is asked
    // first.
    std::erase_if(needed, [](const NeededPicture& each) {
        return pictureFiles().holds(each.file) &&
               keptPictures::holds({fileOf(each.file).get()}, each.halvings);
    });
    // The images are dropped here and stay in the store. If a picture is listed twice, the second
    // call waits for the first at the file's mutex.
    inParallel(needed.size(), 1, [&](std::size_t i) {
        ReferenceImage::cachedImage(needed[i].file, needed[i].halvings);
    });
}

int ReferenceImage::halvings(const DrawingContext& context, const AffineTransform& place) const {
    const bool isForPixels = context.colorSpace().has_value();  // files get the whole picture
    const auto size = pixelSize(data);
    if (!isForPixels || !size) return 0;
    const auto fromUnitSquare = AffineTransform::scale(bounds.extentX(), bounds.extentY());
    return keptPictures::halvings(
        *size, fromUnitSquare.concatenating(place).concatenating(context.transform()));
}

Rect ReferenceImage::placement(Size pixels, Size artboard) {
    // At most 1, so a small picture isn't enlarged. 4000 by 1000 pixels on an artboard of 1000 by
    // 1000 give 0.25, a size of 1000 by 250 and a top edge at 375.
    const double scale =
        std::min({1.0, artboard.width / pixels.width, artboard.height / pixels.height});
    // At least 1 each way, as isValid demands: 10'000 by 1 on 100 by 100 would otherwise round to
    // a height of 0.
    const Size size{std::max(1.0, std::round(scale * pixels.width)),
                    std::max(1.0, std::round(scale * pixels.height))};
    return {std::round((artboard.width - size.width) / 2),
            std::round((artboard.height - size.height) / 2), size.width, size.height};
}

bool ReferenceImage::isValid() const {
    for (const double value :
         {bounds.minX(), bounds.minY(), bounds.maxX(), bounds.maxY(), bounds.width, bounds.height})
        if (!(std::abs(value) <= 1e12)) return false;
    // Extents, not width and height, because a mirrored picture has negative ones.
    return bounds.extentX() >= 1 && bounds.extentY() >= 1 && pixelSize(data);
}

std::optional<SourceColor> ReferenceImage::sampleColor(Point p) const {
    if (!bounds.contains(p)) return std::nullopt;
    const auto image = cachedImage(data);
    if (!image) return std::nullopt;

    // Just inside the far edges, rounding may lead beyond the last pixel.
    const auto place = [](double share, int count) {
        return std::min(static_cast<int>(std::floor(count * share)), count - 1);
    };
    // With bounds from 10 to 13 and 3 pixels, x = 11.5 is a share of 0.5, and 1.5 rounds down to
    // column 1.
    const std::size_t column = place((p.x - bounds.minX()) / bounds.extentX(), image->width());
    const std::size_t row = place((p.y - bounds.minY()) / bounds.extentY(), image->height());
    // The components of the colour and one for alpha; the picture needn't be in sRGB.
    const std::size_t size = image->colorSpace().componentCount() + 1;
    const auto at = image->pixels().subspan((row * image->width() + column) * size, size);
    const std::vector<std::uint8_t> pixel(at.begin(), at.end());

    const auto context = BitmapContext::create(1, 1, ColorSpace::sRGB());
    // Drawing the single pixel into an sRGB bitmap converts its colour space.
    context->draw(Image(1, 1, image->colorSpace(), pixel), {0, 0, 1, 1});
    const Image shown = context->image();
    const auto sample = shown.pixels();
    // Divides alpha out again: red 128 at alpha 128 is 1. A clear pixel is divided by 255 instead
    // of 0 and gives black with alpha 0.
    const double whole = sample[3] > 0 ? sample[3] : 255;
    return SourceColor::rgb(sample[0] / whole, sample[1] / whole, sample[2] / whole,
                            sample[3] / 255.0);
}

}  // namespace zerafin
