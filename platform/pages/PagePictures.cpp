/*
 * Turns the sample rows of Poppler's pictures, masks and stencils into 8-bit images with
 * premultiplied colours and alpha last, or into plain opacities. Rows are decoded one at a time
 * and go straight to a reducer that averages blocks, so a huge picture is never held at full size.
 * Opacities are read first and then either combined with a picture's colours or filled with a
 * single colour. Data that can't be read gives an empty result.
 */
#include "platform/pages/PagePictures.h"

#include <sys/mman.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "platform/pages/PageDrawingLimit.h"

namespace zerafin {
namespace {

constexpr double maximumPixels = 32 << 20;

// How many rows and columns become one.
int reduction(int width, int height) {
    // A picture of 10000 by 10000 has about three times the maximum, whose root rounds up to 2, so
    // 5000 by 5000 remain. The shorter side is the limit, as neither may shrink to nothing; a
    // picture one pixel high keeps its full width. The product is taken as double because it can
    // overflow an int.
    const double wanted = std::ceil(std::sqrt(double{1} * width * height / maximumPixels));
    return static_cast<int>(std::clamp<double>(wanted, 1, std::max(std::min(width, height), 1)));
}

// Reserves room that the system gives in large pages, where it can. It takes as long to have many
// megabytes in small ones as to decode them.
void reserveInLargePages(std::vector<std::uint8_t>& bytes, std::size_t count) {
    constexpr std::size_t pageSize = 2 << 20;
    bytes.reserve(count);
    void* start = bytes.data();
    std::size_t room = count;
    // Moves start up to the next boundary of 2 MB and takes the loss off room; it fails if no
    // whole large page is left. The advice comes before anything is written, as the system gives
    // out memory when it is first touched. It is merely a hint, so its result doesn't matter.
    if (std::align(pageSize, pageSize, start, room))
        ::madvise(start, room / pageSize * pageSize, MADV_HUGEPAGE);
}

// Averages blocks of samples as they come in, row by row.
class Reducer {
  public:
    Reducer(int width, int height, int sampleSize)
        : width(width / reduction(width, height)),
          height(height / reduction(width, height)),
          size(sampleSize),
          step(reduction(width, height)),
          sums(std::size_t(this->width) * size) {
        reserveInLargePages(samples, sums.size() * this->height);
    }

    void add(const std::vector<std::uint8_t>& row) {
        PageDrawingLimit::check();
        // Rows left over after the last full block are dropped, as are columns beyond width * step
        // below. With 10001 rows and a step of 2, the last one doesn't count.
        if (samples.size() == sums.size() * height) return;
        if (step == 1) return void(samples.insert(samples.end(), row.begin(), row.end()));
        // The sums can't overflow: sides below 1 << 20 give a step of 182 at most, and 182 * 182 *
        // 255 is about 8.4 million.
        for (int x = 0; x < width * step; x++)
            for (int c = 0; c < size; c++) sums[x / step * size + c] += row[x * size + c];
        if (++rows < step) return;
        for (std::uint32_t& sum : sums) {
            samples.push_back(sum / (step * step));
            sum = 0;
        }
        rows = 0;
    }

    const int width, height;
    std::vector<std::uint8_t> samples;

  private:
    int size, step, rows = 0;
    std::vector<std::uint32_t> sums;
};

// Calls visit(const unsigned char* samples) for each row; short data ends in empty ones.
template <class Visitor>
void forEachRow(const PictureSamples& picture, int components, int bits, Visitor visit) {
    // The stream unpacks samples to one byte each, whatever their number of bits.
    ImageStream rows(&picture.stream, picture.width, components, bits);
    static_cast<void>(rows.reset());  // its failure shows as short data
    // Zeros stand in for rows that don't come, so visit is called for exactly as many rows as the
    // picture should have. The loops above rely on that to fill their result.
    const std::vector<unsigned char> missing(std::size_t(picture.width) * components);
    for (int y = 0; y < picture.height; y++) {
        const unsigned char* row = rows.getLine();
        visit(row ? row : missing.data());
    }
    rows.close();
}

bool isReadable(const PictureSamples& picture) {
    return picture.width > 0 && picture.height > 0 && picture.width < 1 << 20 &&
           picture.height < 1 << 20;
}

// From samples to the components of one of our own spaces.
class SampleReader {
  public:
    SampleReader(GfxImageColorMap& map, PageColors& colors)
        : map(map),
          count(map.getNumPixelComps()),
          space(ColorSpace::sRGB()),
          measuresLight(colors.measuresLight) {
        const int levels = 1 << std::min(map.getBits(), 8);
        if (const auto same = colors.sameSpace(*map.getColorSpace())) {
            space = *same;
            for (int c = 0; c < count; c++) {
                for (int level = 0; level < levels; level++) {
                    const double low = map.getDecodeLow(c), high = map.getDecodeHigh(c);
                    // With 4 bits and a range from 0 to 1, level 5 is 5 / 15 and is stored as 85.
                    // Adding 0.5 rounds, since the conversion to a byte cuts off.
                    const double value = low + (high - low) * level / (levels - 1);
                    table.push_back(std::clamp(value, 0.0, 1.0) * 255 + 0.5);
                }
            }
            // Spreads the tables so that each component starts at a multiple of 256, which read
            // counts on. The last one moves first, or it would be overwritten: with 16 levels and
            // three components, it goes from 32 to 512.
            table.resize(count * std::size_t{256});
            for (int c = count; c-- > 0;)
                std::copy_backward(table.begin() + c * levels, table.begin() + (c + 1) * levels,
                                   table.begin() + c * 256 + levels);
        } else if (count == 1) {
            isPalette = true;
            for (int level = 0; level < 256; level++) {
                // Levels beyond those that the bits allow repeat the last one, so any byte finds
                // an entry.
                const unsigned char sample = std::min(level, levels - 1);
                GfxColor color;
                map.getColor(&sample, &color);
                const Color converted = colors.color(*map.getColorSpace(), color);
                // The first colour sets the space for the whole palette, and later ones are
                // converted to it. If the first is in Lab, the palette stays in sRGB.
                if (level == 0 && converted.space.model() != ColorModel::lab)
                    space = converted.space;
                const Color same = converted.converted(space);
                for (int c = 0; c < space.componentCount(); c++)
                    table.push_back(std::clamp(same.components[c], 0.0, 1.0) * 255 + 0.5);
            }
            size = space.componentCount();
        }
    }

    const ColorSpace& colorSpace() const { return space; }

    void read(const unsigned char* sample, std::uint8_t* components) {
        // Asked before the table is, because a palette fills the table as well but lays it out by
        // whole colours.
        if (isPalette) {
            const std::uint8_t* const color = &table[*sample * size];
            for (int c = 0; c < size; c++) components[c] = color[c];
        } else if (!table.empty()) {
            for (int c = 0; c < count; c++) components[c] = table[c * 256 + sample[c]];
        } else if (measuresLight) {
            // The space is still sRGB here, so the one gray has to fill three components.
            GfxGray gray;
            map.getGray(sample, &gray);
            std::fill_n(components, 3, colToByte(gray));
        } else {
            GfxRGB rgb;
            map.getRGB(sample, &rgb);
            components[0] = colToByte(rgb.r);
            components[1] = colToByte(rgb.g);
            components[2] = colToByte(rgb.b);
        }
    }

  private:
    GfxImageColorMap& map;
    int count;
    ColorSpace space;
    bool measuresLight, isPalette = false;
    int size = 0;                     // of a palette's colours
    std::vector<std::uint8_t> table;  // by component and sample, or by sample alone
};

}  // namespace

// Uses the same reduction as the reading does, so the size is known without decoding anything. A
// finer mask can make the image of readPicture larger than this.
Size sizeOfPicture(int width, int height) {
    const int step = reduction(width, height);
    return {double(width / step), double(height / step)};
}

std::optional<Image> readPicture(const PictureSamples& picture, GfxImageColorMap& map,
                                 PageColors& colors, const int* maskColors,
                                 const PictureOpacity* opacity) {
    if (!isReadable(picture) || !map.isOk() || map.getColorSpace()->isNonMarking())
        return std::nullopt;
    SampleReader reader(map, colors);
    const int samples = map.getNumPixelComps(), components = reader.colorSpace().componentCount();

    // A finer mask needs a finer picture.
    const bool isMasked = opacity && !opacity->values.empty();
    const int width = isMasked ? std::max(picture.width, opacity->width) : picture.width;
    const int height = isMasked ? std::max(picture.height, opacity->height) : picture.height;
    Reducer reducer(width, height, components + 1);
    std::vector<std::uint8_t> row(std::size_t(width) * (components + 1));
    std::array<int, 4> matte{};
    if (isMasked && opacity->matte) {
        const Color color = colors.color(*map.getColorSpace(), *opacity->matte);
        const Color same = color.converted(reader.colorSpace());
        // The matte comes in the picture's space, but is needed as bytes in the reader's, where it
        // is subtracted from samples that have been converted.
        for (int c = 0; c < components; c++)
            matte[c] = static_cast<int>(std::clamp(same.components[c], 0.0, 1.0) * 255 + 0.5);
    }
    const auto scaled = [](int place, int from, int to) {
        // The product may reach about 1 << 40, too much for an int.
        return static_cast<int>(std::int64_t{place} * to / from);
    };
    std::vector<int> columns, opacityColumns;
    for (int x = 0; x < width; x++) {
        // Worked out once, as they are the same for each row. If 100 columns are stretched to 200,
        // column 150 takes its samples from 75 * samples.
        columns.push_back(scaled(x, width, picture.width) * samples);
        if (isMasked) opacityColumns.push_back(scaled(x, width, opacity->width));
    }
    int line = 0, done = 0;
    forEachRow(picture, samples, map.getBits(), [&](const unsigned char* from) {
        // Says how many rows of the result must be done after this one of the picture. Stretching
        // 3 rows to 5 gives the ends 1, 3 and 5, so the second and third are used twice. The last
        // end is always the full height.
        const int end = scaled(++line, picture.height, height);
        for (; done < end; done++) {
            std::uint8_t* to = row.data();
            const std::uint8_t* alphas = nullptr;
            if (isMasked)
                alphas = &opacity->values[std::size_t(scaled(done, height, opacity->height)) *
                                          opacity->width];
            for (int x = 0; x < width; x++, to += components + 1) {
                const unsigned char* sample = from + columns[x];
                reader.read(sample, to);
                int alpha = 255;
                if (isMasked) {
                    alpha = alphas[opacityColumns[x]];
                } else if (maskColors) {
                    // Compares the raw samples, not the converted colours, with a low and a high
                    // bound for each component. The pixel vanishes only if all of them lie within,
                    // bounds included. A mask takes precedence over this.
                    bool isMaskColor = true;
                    for (int c = 0; c < samples; c++)
                        isMaskColor = isMaskColor && sample[c] >= maskColors[2 * c] &&
                                      sample[c] <= maskColors[2 * c + 1];
                    if (isMaskColor) alpha = 0;
                }
                to[components] = alpha;
                // The colours were already mixed with the matte by their opacity; taking out the
                // matte's share leaves them premultiplied. With a matte of 255, a sample of 200
                // and an alpha of 128, this is 200 - 255 + 128 = 73. No component may exceed
                // alpha, hence the upper bound.
                if (isMasked && opacity->matte)
                    for (int c = 0; c < components; c++)
                        to[c] =
                            std::clamp(to[c] - matte[c] + premultiplied(matte[c], alpha), 0, alpha);
                else if (alpha < 255)
                    for (int c = 0; c < components; c++) to[c] = premultiplied(to[c], alpha);
            }
            // Colours are premultiplied before they are averaged, so transparent pixels don't tint
            // their neighbours.
            reducer.add(row);
        }
    });
    return Image(reducer.width, reducer.height, reader.colorSpace(), std::move(reducer.samples));
}

PictureOpacity readOpacity(const PictureSamples& picture, GfxImageColorMap& map) {
    // Without values, readPicture treats the picture as having no mask at all.
    if (!isReadable(picture) || !map.isOk()) return {};
    std::array<std::uint8_t, 256> grays{};  // Poppler refuses masks of more than one component
    // Each possible sample is converted once, rather than each pixel.
    for (int level = 0; level < 1 << std::min(map.getBits(), 8); level++) {
        const unsigned char sample = level;
        GfxGray gray;
        map.getGray(&sample, &gray);
        grays[level] = colToByte(gray);
    }
    Reducer reducer(picture.width, picture.height, 1);
    std::vector<std::uint8_t> row(picture.width);
    forEachRow(picture, 1, map.getBits(), [&](const unsigned char* from) {
        for (int x = 0; x < picture.width; x++) row[x] = grays[from[x]];
        reducer.add(row);
    });
    const GfxColor* matte = map.getMatteColor();
    return {reducer.width, reducer.height, std::move(reducer.samples),
            matte ? std::optional(*matte) : std::nullopt};
}

PictureOpacity readStencil(const PictureSamples& picture, bool inverted) {
    if (!isReadable(picture)) return {};
    Reducer reducer(picture.width, picture.height, 1);
    std::vector<std::uint8_t> row(picture.width);
    forEachRow(picture, 1, 1, [&](const unsigned char* from) {
        // Without inversion, 0 paints and 1 leaves free; inverted turns this round. Rows that are
        // missing read as 0 and so paint unless inverted.
        for (int x = 0; x < picture.width; x++) row[x] = (from[x] != 0) == inverted ? 255 : 0;
        reducer.add(row);
    });
    return {reducer.width, reducer.height, std::move(reducer.samples)};
}

Image filledStencil(const PictureOpacity& stencil, const Color& color) {
    const int components = color.space.componentCount();
    std::vector<std::uint8_t> pixels;
    pixels.reserve(stencil.values.size() * (components + 1));
    for (const std::uint8_t alpha : stencil.values) {
        // Premultiplied and rounded: a component of 0.5 at an alpha of 128 is stored as 64.
        for (int c = 0; c < components; c++)
            pixels.push_back(std::clamp(color.components[c], 0.0, 1.0) * alpha + 0.5);
        pixels.push_back(alpha);
    }
    return {stencil.width, stencil.height, color.space, std::move(pixels)};
}

}  // namespace zerafin
