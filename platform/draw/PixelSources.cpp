/*
 * Delivers rows of premultiplied pixels from gradients, images and other sheets, in the layout
 * that sheets paint from. Constructors do the work that serves all rows, such as softening a ramp
 * or making image rows ready, so that reading a row is mostly looking up and mixing. Floats come
 * from read; bytes may answer null instead, and then the caller has to turn to read.
 */
#include "platform/draw/PixelSources.h"

#include <cmath>

namespace zerafin {

// Averages of a ramp over any part of it, by the sums up to each sample.
class GradientSource::RampAverages {
  public:
    // The loop must run upwards, as the sum at sample i builds on the one at i - 1. The samples
    // are not copied: there must be at least one, they must be in order of location, and they must
    // outlive this object.
    RampAverages(std::span<const Sample> samples, int size) : samples(samples), size(size) {
        sums.resize(samples.size());
        for (std::size_t i = 1; i < samples.size(); i++)
            sums[i] = sumTo(samples[i].location, i - 1);
    }

    // Before the first sample and after the last, low and high are the same one, so its colour
    // goes on. Where two samples share the location asked for, the later one wins.
    Sample at(float location) const {
        const auto next = std::ranges::upper_bound(samples, location, {}, &Sample::location);
        const Sample& low = next == samples.begin() ? *next : next[-1];
        const Sample& high = next == samples.end() ? low : *next;
        const float span = high.location - low.location;
        const float share = span > 0 ? (location - low.location) / span : 0;
        Sample result{location, {}};
        for (int c = 0; c < size; c++)
            result.components[c] = std::lerp(low.components[c], high.components[c], share);
        return result;
    }

    // The area below this part of the ramp, divided by its width. For a ramp from 0 to 1 over
    // locations 0 to 1, a location of 0.5 and a half of 0.25 give (0.28125 - 0.03125) / 0.5 = 0.5.
    Sample around(float location, float half) const {
        const Sums low = sumTo(location - half), high = sumTo(location + half);
        Sample result{location, {}};
        for (int c = 0; c < size; c++)
            result.components[c] =
                static_cast<float>(std::clamp((high[c] - low[c]) / (2.0 * half), 0.0, 1.0));
        return result;
    }

  private:
    using Sums = std::array<double, 5>;

    Sums sumTo(double location) const {
        const auto next = std::ranges::upper_bound(samples, location, {}, &Sample::location);
        return sumTo(location, next == samples.begin() ? 0 : next - samples.begin() - 1);
    }
    // The sample is the last one before the location, or the first of all.
    Sums sumTo(double location, std::size_t last) const {
        const Sample& low = samples[last];
        const Sample& high = samples[std::min(last + 1, samples.size() - 1)];
        // The part beyond the sample is a trapezium: its width times the mean of its end colours.
        // Outside the ramp share is 0 and the end colour goes on. Before the first sample `way` is
        // negative and so is the sum, which keeps differences of two sums right.
        const double way = location - low.location, span = high.location - low.location;
        const double share = way > 0 && span > 0 ? way / span : 0;
        Sums result = sums[last];
        for (int c = 0; c < size; c++)
            result[c] +=
                way * (low.components[c] + (high.components[c] - low.components[c]) * share / 2);
        return result;
    }

    std::span<const Sample> samples;
    int size;
    std::vector<Sums> sums;
};

GradientSource::GradientSource(const ColorRamp& ramp, Shape shape, const AffineTransform& toRamp,
                               const ColorSpace& target)
    : shape(shape), toRamp(toRamp), size(target.componentCount() + 1) {
    const auto converted = ramp.samples(target);
    samples = converted->samples;
    if (!converted->jumps.empty()) softenJumps(converted->jumps);
}

// Where the colour jumps, the edge would be jagged. There each place gets the average of the pixel
// around it.
void GradientSource::softenJumps(std::span<const float> jumps) {
    // Half of what one pixel spans on the ramp. If a linear ramp runs along x over 100 pixels, a
    // is 0.01 and c is 0, so this is 0.005. Other shapes take a mean scale from the determinant.
    const auto half =
        static_cast<float>(shape == Shape::linear ? std::hypot(toRamp.a, toRamp.c)
                                                  : std::sqrt(std::abs(toRamp.determinant()))) /
        2;
    const RampAverages averages(samples.vector(), size);
    std::vector<Sample> softened;
    // Drops samples that have a jump within half a pixel. The search relies on the jumps being in
    // order.
    const auto keepUnlessAtJump = [&](const Sample& sample) {
        const auto jump = std::ranges::lower_bound(jumps, sample.location - half);
        if (jump == jumps.end() || *jump > sample.location + half) softened.push_back(sample);
    };
    for (const Sample& sample : samples) keepUnlessAtJump(sample);
    for (const float jump : jumps) {
        for (const float way : {-half, half}) {
            // For a jump at 0.5 and a half of 0.005, averages are set at 0.495 and 0.505. The
            // first covers 0.49 to 0.5, the second 0.5 to 0.51, so the colour now changes between
            // them, over the width of one pixel.
            softened.push_back(averages.around(jump + way, half));
            // Here the ramp is itself again, however far its next sample is.
            keepUnlessAtJump(averages.at(jump + 2 * way));
        }
    }
    // The ends go on for ever. No jump reaches further beyond them than this.
    Sample first = samples.front(), last = samples.back();
    first.location -= half, last.location += half;
    softened.insert(softened.begin(), first);
    softened.push_back(last);
    // Samples were added jump by jump, but read searches by location. Equal locations keep their
    // order, so the first sample stays ahead and the last one behind.
    std::ranges::stable_sort(softened, {}, &Sample::location);
    // `averages` looks into the old samples, so they may be replaced only after its last use.
    samples = std::move(softened);
}

// Places are taken at pixel centres. Colours are mixed without alpha and multiplied by the mixed
// alpha afterwards.
void GradientSource::read(int x, int y, int count, float* pixels) const {
    const std::span<const Sample> all = samples;
    const auto placeOf = [&](int i) {
        const Point p = toRamp.apply(Point{x + i + 0.5, y + 0.5});
        return static_cast<float>(shape == Shape::linear ? p.x : std::sqrt(dot(p, p)));
    };
    // The first sample beyond the place, often the same as for the last pixel.
    std::size_t next = 0;
    for (int i = 0; i < count; i++, pixels += size) {
        const float place = placeOf(i);
        const auto isBefore = [&](const Sample& sample) { return sample.location <= place; };
        // `next` still holds if its sample lies beyond the place and the one before doesn't.
        // Otherwise a binary search finds it anew, whichever way the place has moved.
        if ((next < all.size() && isBefore(all[next])) || (next > 0 && !isBefore(all[next - 1])))
            next = std::ranges::partition_point(all, isBefore) - all.begin();

        // With `next` at 0 or at the end, both are the same sample, the span is 0 and the end
        // colour is used.
        const Sample& low = all[next == 0 ? 0 : next - 1];
        const Sample& high = all[std::min(next, all.size() - 1)];
        const float span = high.location - low.location;
        const float share = span > 0 ? (place - low.location) / span : 0;
        const auto mixed = [&](int c) {
            return low.components[c] + (high.components[c] - low.components[c]) * share;
        };
        const float alpha = mixed(size - 1);
        for (int c = 0; c < size - 1; c++) pixels[c] = std::min(mixed(c), 1.f) * alpha;
        pixels[size - 1] = alpha;
    }
}

ImageSource::ImageSource(const Image& picture, const AffineTransform& toImage, const PixelBox& box,
                         Interpolation interpolation, const ColorSpace& target)
    : size(target.componentCount() + 1), left(box.left) {
    // How many pixels of the picture one step in x or y passes, along its rows and its columns.
    const double stepX = std::hypot(toImage.a, toImage.c), stepY = std::hypot(toImage.b, toImage.d);
    int reductionX = 1, reductionY = 1;
    if (interpolation == Interpolation::high) {
        const auto reduction = [](double step, int side) {
            // A step of 3.7 reads from a picture reduced by 3, which leaves about 1.23 for the
            // filter. The small addition lets 2.9999999 count as 3.
            return static_cast<int>(std::clamp<double>(
                std::floor(step + 1e-6), 1, std::min(side, ReducedImage::greatestReduction)));
        };
        reductionX = reduction(stepX, picture.width());
        reductionY = reduction(stepY, picture.height());
        // Cubic is taken as soon as one direction enlarges.
        filter = std::min(stepX, stepY) < 1 - 1e-6 ? Filter::cubic : Filter::linear;
    }
    toReduced = toImage.concatenating(AffineTransform::scale(1.0 / reductionX, 1.0 / reductionY));
    image = picture.reduced().find(picture, {reductionX, reductionY, target});
    const Rect seen = toReduced.apply(box.rect());
    const auto row = [&](double y) {
        // Clamped before the cast, since a far place might not fit in an int.
        return static_cast<int>(std::clamp<double>(y, 0, image->height() - 1));
    };
    // The filter reaches at most two and a half rows beyond a place, so three more on either side
    // suffice. Later reads must stay within the box, as the rows were prepared for it.
    image->prepare(picture, row(seen.minY() - 3), row(seen.maxY() + 3) + 1);

    // Without rotation or skew, a column of the box depends on x alone, so its neighbours are
    // found once for all rows. Otherwise `columns` stays empty, which bytes answers with null.
    if (toReduced.b != 0 || toReduced.c != 0) return;
    for (int x = box.left; x < box.right; x++)
        columns.push_back(neighbours(toReduced.a * (x + 0.5) + toReduced.tx, image->width()));
}

// Pixel centres lie at half numbers. Place 3.7 gives before = 3 and t = 0.2, so linear weights are
// 0.8 for pixel 3 and 0.2 for pixel 4. Positions beyond an edge repeat the edge pixel.
ImageSource::Neighbours ImageSource::neighbours(double place, int length) const {
    // At 2 beyond an edge all four taps already fall on the edge pixel. Clamping there changes no
    // result, but keeps the later cast to int in range.
    place = std::clamp<double>(place, -2, length + 2);
    const double before = std::floor(filter == Filter::nearest ? place : place - 0.5);
    const auto t = static_cast<float>(place - 0.5 - before), u = 1 - t;
    Neighbours result;
    for (int tap = 0; tap < 4; tap++)
        result.positions[tap] = std::clamp(static_cast<int>(before) - 1 + tap, 0, length - 1);
    if (filter == Filter::nearest)
        result.weights = {0, 1, 0, 0};
    else if (filter == Filter::linear)
        result.weights = {0, u, t, 0};
    else  // Catmull and Rom's curve
        result.weights = {-0.5f * t * u * u, u * (1 + t - 1.5f * t * t), t * (1 + u - 1.5f * u * u),
                          -0.5f * u * t * t};
    return result;
}

// Serves any transformation, with up to 16 image pixels for one result. Zero weights are skipped,
// so nearest takes one pixel and linear at most four.
void ImageSource::read(int x, int y, int count, float* values) const {
    for (int i = 0; i < count; i++, values += size) {
        const Point p = toReduced.apply(Point{x + i + 0.5, y + 0.5});
        const Neighbours across = neighbours(p.x, image->width()),
                         down = neighbours(p.y, image->height());
        float sums[5] = {};
        for (int dy = 0; dy < 4; dy++)
            for (int dx = 0; dx < 4; dx++) {
                const float weight = across.weights[dx] * down.weights[dy];
                if (weight == 0) continue;
                const std::uint8_t* from =
                    image->row(down.positions[dy]) + across.positions[dx] * size;
                for (int c = 0; c < size; c++) sums[c] += weight * from[c];
            }
        // The curve goes beyond what there can be.
        const float alpha = std::clamp(sums[size - 1] / 255, 0.f, 1.f);
        // Limited by alpha rather than by 1, or the pixel would not be premultiplied any more.
        for (int c = 0; c < size - 1; c++) values[c] = std::clamp(sums[c] / 255, 0.f, alpha);
        values[size - 1] = alpha;
    }
}

const std::uint8_t* ImageSource::bytes(int x, int y, int count, std::uint8_t* buffer) const {
    if (columns.empty()) return nullptr;
    // Turns the size into a template argument, and the range of taps too: outside the cubic filter
    // the outer weights are zero, so taps 1 and 2 suffice.
    const auto read = [&]<int size>() {
        if (filter == Filter::cubic)
            readUpright<size, 0, 3>(x, y, count, buffer);
        else
            readUpright<size, 1, 2>(x, y, count, buffer);
    };
    if (size == 2) read.operator()<2>();
    if (size == 4) read.operator()<4>();
    if (size == 5) read.operator()<5>();
    return buffer;
}

// A whole row lies between the same rows of the picture, which are mixed first.
template <int size, int firstTap, int lastTap>
void ImageSource::readUpright(int x, int y, int count, std::uint8_t* pixels) const {
    // `columns` begins at the left of the constructor's box, so the run must lie within that box
    // and hold at least one pixel.
    const Neighbours down = neighbours(toReduced.d * (y + 0.5) + toReduced.ty, image->height());
    const Neighbours* const across = &columns[x - left];
    // Positions go one way along the row, up or, in a mirrored picture, down. So the least and the
    // greatest are found at its two ends.
    const auto [first, last] =
        std::minmax({across[0].positions[0], across[0].positions[3], across[count - 1].positions[0],
                     across[count - 1].positions[3]});
    std::vector<float> line(static_cast<std::size_t>(last - first + 1) * size);
    for (int tap = firstTap; tap <= lastTap; tap++) {
        const float weight = down.weights[tap];
        const std::uint8_t* from = image->row(down.positions[tap]) + first * size;
        for (std::size_t i = 0; i < line.size(); i++) line[i] += weight * from[i];
    }
    for (int i = 0; i < count; i++, pixels += size) {
        float sums[size] = {};
        for (int tap = firstTap; tap <= lastTap; tap++) {
            const float* from = &line[(across[i].positions[tap] - first) * size];
            for (int c = 0; c < size; c++) sums[c] += across[i].weights[tap] * from[c];
        }
        const float alpha = std::clamp(sums[size - 1], 0.f, 255.f);
        // The cast cuts off the fraction, so adding 0.5 rounds. The greatest value, 255.5, still
        // becomes 255.
        for (int c = 0; c < size; c++)
            pixels[c] = static_cast<std::uint8_t>(std::clamp(sums[c], 0.f, alpha) + 0.5f);
    }
}

SheetSource::SheetSource(const PixelSheet& sheet, const ColorSpace& from, const ColorSpace& to)
    : sheet(sheet), from(from), to(to), conversion(from, to) {}

void SheetSource::read(int x, int y, int count, float* pixels) const {
    convert(x, y, count, pixels);
}

// The answer is the buffer itself, never null, so it must have room for `count` pixels of the
// target space.
const std::uint8_t* SheetSource::bytes(int x, int y, int count, std::uint8_t* buffer) const {
    convert(x, y, count, buffer);
    return buffer;
}

template <class T>
void SheetSource::convert(int x, int y, int count, T* pixels) const {
    const int fromSize = from.componentCount() + 1, toSize = to.componentCount() + 1;
    // Whatever lies outside the sheet, and its clear pixels, stay as filled here.
    std::fill_n(pixels, count * toSize, T{});
    const PixelBox drawn = sheet.box().intersected({x, y, x + count, y + 1});
    if (drawn.isEmpty()) return;

    std::vector<T> row(static_cast<std::size_t>(drawn.width()) * fromSize);
    sheet.read(drawn.left, y, drawn.width(), row.data());
    // The sheet keeps inks as light, while the conversion is given inks. The call near the end
    // turns the results back.
    invertInks(from.model(), std::span<T>(row));

    // Many pixels are transparent, or have the colour of the one before.
    struct Run {
        // Counted from the left of `drawn`; `end` is the first pixel after the run.
        int start, end;
    };
    std::vector<Run> runs;
    std::vector<T> colors;
    // Clear, red, red, blue become the runs 1 to 3 and 3 to 4, so two colours are converted
    // instead of four.
    for (int i = 0; i < drawn.width(); i++) {
        const T* pixel = &row[i * fromSize];
        const T alpha = pixel[fromSize - 1];
        if (alpha == 0) continue;
        // A run that ends at i also proves that there is a pixel before this one to compare with.
        if (!runs.empty() && runs.back().end == i &&
            std::equal(pixel, pixel + fromSize, pixel - fromSize)) {
            runs.back().end++;
            continue;
        }
        runs.push_back({i, i + 1});
        for (int c = 0; c < fromSize - 1; c++) colors.push_back(unpremultiplied(pixel[c], alpha));
    }
    std::vector<T> converted(runs.size() * (toSize - 1));
    conversion.convert(colors, converted, runs.size());

    T* const start = pixels + (drawn.left - x) * toSize;
    const T* color = converted.data();
    for (const Run& run : runs) {
        T* first = start + run.start * toSize;
        const T alpha = row[(run.start + 1) * fromSize - 1];
        for (int c = 0; c < toSize - 1; c++) first[c] = premultiplied(*color++, alpha);
        // Must be in place before the next step, as invertInks subtracts the inks from it.
        first[toSize - 1] = alpha;
        invertInks(to.model(), std::span(first, toSize));
        for (int i = run.start + 1; i < run.end; i++)
            std::copy_n(first, toSize, start + i * toSize);
    }
}

// No buffer is needed, because bytes below ignores it.
void CopiedImageSource::read(int x, int y, int count, float* pixels) const {
    const std::uint8_t* from = bytes(x, y, count, nullptr);
    const int size = image.colorSpace().componentCount() + 1;
    std::transform(from, from + count * size, pixels, [](int value) { return value / 255.f; });
}

// Points into the picture's own pixels without copying, so the run must lie within the picture,
// whose corner is at (left, top).
const std::uint8_t* CopiedImageSource::bytes(int x, int y, int, std::uint8_t*) const {
    const std::size_t size = image.colorSpace().componentCount() + 1;
    return image.pixels().data() +
           (static_cast<std::size_t>(y - top) * image.width() + (x - left)) * size;
}

}  // namespace zerafin
