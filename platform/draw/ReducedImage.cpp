/*
 * Shrinks pictures by averaging blocks of pixels, converts the averages to a target colour space
 * and keeps the results for later drawing. Rows are made in bands: prepare finds the missing ones
 * and makes them in parallel, after which row can hand out their bytes. A picture that already has
 * the right size and form is read directly from its own pixels instead. ReducedImages keeps a few
 * reductions of one picture under a lock, while each band has its own once flag.
 */
#include "platform/draw/ReducedImage.h"

#include "platform/base/Parallel.h"
#include "platform/draw/PixelSheet.h"

namespace zerafin {
namespace {

// Adds each `reduction` neighbours of a row to one sum. `size` counts the numbers of a pixel.
template <int size>
void addNeighbours(std::span<const std::uint16_t> row, int reduction,
                   std::span<std::uint32_t> sums) {
    const std::uint16_t* from = row.data();
    const std::uint16_t* const end = from + row.size();
    // The sums are added to, not set, so that several batches of rows can go into the same ones.
    // The last group may be narrower: 5 pixels reduced by 2 give groups of 2, 2 and 1.
    for (std::uint32_t* sum = sums.data(); from < end; sum += size) {
        const std::uint16_t* const next = std::min(from + reduction * size, end);
        for (; from < next; from += size)
            for (int c = 0; c < size; c++) sum[c] += from[c];
    }
}

}  // namespace

ReducedImage::ReducedImage(const Image& image, const Kind& kind)
    : kind(kind),
      columns((image.width() + kind.reductionX - 1) / kind.reductionX),
      rows((image.height() + kind.reductionY - 1) / kind.reductionY),
      rowBytes(static_cast<std::size_t>(columns) * (kind.target.componentCount() + 1)),
      bands((rows + bandHeight - 1) / bandHeight) {
    // CMYK is excluded because its inks are stored inverted here, so the picture's bytes would not
    // serve. The pointer is borrowed: the picture's pixels must outlive its use.
    if (kind.reductionX == 1 && kind.reductionY == 1 && image.colorSpace() == kind.target &&
        kind.target.model() != ColorModel::cmyk)
        unchanged = image.pixels().data();
}

void ReducedImage::prepare(const Image& image, int top, int bottom) {
    if (unchanged) return;
    std::vector<int> missing;
    // The bottom row is exclusive. Rows 40 to 70 need bands 1 and 2, which start at rows 32 and
    // 64.
    for (int band = top / bandHeight; band * bandHeight < bottom; band++)
        if (!bands[band].isMade) missing.push_back(band);
    if (missing.empty()) return;
    const ColorConversion conversion(image.colorSpace(), kind.target);
    constexpr std::int64_t leastPixels = 1 << 17;  // worth a thread
    const std::int64_t bandPixels = std::int64_t{bandHeight} * kind.reductionY * image.width();
    // The quotient plus one is the number of bands that exceeds leastPixels: at a width of 1000
    // without reduction, a band has 32000 pixels, and 131072 / 32000 + 1 gives 5.
    inParallel(missing.size(), leastPixels / bandPixels + 1, [&](std::size_t i) {
        // Two threads may both have found the same band missing. The flag lets one make it while
        // the other waits for it to be finished.
        std::call_once(bands[missing[i]].making, [&] { makeBand(image, conversion, missing[i]); });
    });
}

void ReducedImage::makeBand(const Image& image, const ColorConversion& conversion, int band) {
    const int first = band * bandHeight, count = std::min(bandHeight, rows - first);
    std::vector<std::uint8_t> pixels(rowBytes * count);
    for (int y = 0; y < count; y++)
        makeRow(image, conversion, first + y, pixels.data() + y * rowBytes);
    bands[band].pixels = std::move(pixels);
    // Set only after the pixels are in place, so that a thread that sees it set can read them
    // without waiting.
    bands[band].isMade = true;
}

void ReducedImage::makeRow(const Image& image, const ColorConversion& conversion, int y,
                           std::uint8_t* to) const {
    const int imageSize = image.colorSpace().componentCount() + 1;
    const int size = kind.target.componentCount() + 1;
    const bool isConverted = !conversion.isIdentity();
    const int firstRow = y * kind.reductionY,
              lastRow = std::min(firstRow + kind.reductionY, image.height());

    // All pixels that become one are summed up, first down the columns, and then averaged.
    constexpr int mostRows = 257;  // whose sums fit 16 bits
    std::vector<std::uint32_t> sums(static_cast<std::size_t>(columns) * imageSize);
    std::vector<std::uint16_t> columnSums(static_cast<std::size_t>(image.width()) * imageSize);
    for (int row = firstRow; row < lastRow;) {
        std::ranges::fill(columnSums, 0);
        // 257 rows of 255 give 65535, the greatest 16-bit number; one more row could overflow.
        // Each batch is added to the 32-bit sums before the column sums start again from zero.
        for (const int end = std::min(row + mostRows, lastRow); row < end; row++) {
            const std::uint8_t* from = image.pixels().data() + row * columnSums.size();
            for (std::size_t i = 0; i < columnSums.size(); i++) columnSums[i] += from[i];
        }
        if (imageSize == 2) addNeighbours<2>(columnSums, kind.reductionX, sums);
        if (imageSize == 4) addNeighbours<4>(columnSums, kind.reductionX, sums);
        if (imageSize == 5) addNeighbours<5>(columnSums, kind.reductionX, sums);
    }

    std::vector<std::uint8_t> colors(static_cast<std::size_t>(columns) * (imageSize - 1));
    std::uint8_t* color = colors.data();
    for (int x = 0; x < columns; x++) {
        // Blocks at the right and bottom edges may be smaller, so they are divided by the pixels
        // they really cover.
        const int width = std::min(kind.reductionX, image.width() - x * kind.reductionX);
        const std::uint32_t count = width * (lastRow - firstRow);
        const double share = 1.0 / count;  // multiplying takes less time than dividing
        const auto average = [&](int c) {
            // Adding half the count rounds to nearest: 0 and 255 give (255 + 1 + 0.5) / 2 =
            // 128.25, thus 128. The additional 0.5 keeps an exact whole result from falling just
            // below it when multiplied by the inexact share.
            return static_cast<std::uint8_t>((sums[x * imageSize + c] + count / 2 + 0.5) * share);
        };
        // Alpha goes straight to the output and must come first, for the colours are divided by it
        // here and multiplied by it again below. Conversion works on colours without alpha; when
        // there is none, both steps are skipped and cause no rounding loss.
        const std::uint8_t alpha = to[(x + 1) * size - 1] = average(imageSize - 1);
        for (int c = 0; c < imageSize - 1; c++)
            *color++ = isConverted ? unpremultiplied(average(c), alpha) : average(c);
    }

    std::vector<std::uint8_t> converted(static_cast<std::size_t>(columns) * (size - 1));
    conversion.convert(colors, converted, columns);
    color = converted.data();
    for (int x = 0; x < columns; x++, to += size)
        for (int c = 0; c < size - 1; c++, color++)
            to[c] = isConverted ? premultiplied(*color, to[size - 1]) : *color;
    // By now `to` points past the end of the row, hence the step back.
    invertInks(kind.target.model(), std::span(to - rowBytes, rowBytes));
}

std::size_t ReducedImage::byteCount() const {
    // Bands count at full height, even a shorter last one. Pictures that use their own pixels make
    // no bands and count as 0.
    return std::ranges::count_if(bands, [](const Band& band) { return band.isMade.load(); }) *
           bandHeight * rowBytes;
}

std::shared_ptr<ReducedImage> ReducedImages::find(const Image& image,
                                                  const ReducedImage::Kind& kind) {
    constexpr std::size_t maximumCount = 3;
    const std::lock_guard lock(mutex);
    const auto known = std::ranges::find(kept, kind, [](const auto& made) { return made->kind; });
    if (known != kept.end()) return *known;
    // The one made first goes, however recently it was used. Whoever still holds its pointer can
    // go on reading it.
    if (kept.size() == maximumCount) kept.erase(kept.begin());
    // Rows are not made here, so the lock is held only briefly.
    return kept.emplace_back(std::make_shared<ReducedImage>(image, kind));
}

std::size_t ReducedImages::byteCount() {
    const std::lock_guard lock(mutex);
    std::size_t bytes = 0;
    for (const auto& made : kept) bytes += made->byteCount();
    return bytes;
}

std::size_t heldBytes(const Image& image) {
    return image.byteCount() + image.reduced().byteCount() +
           (image.jpeg() ? image.jpeg()->bytes.size() : 0);
}

}  // namespace zerafin
