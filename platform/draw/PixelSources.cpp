#include "platform/draw/PixelSources.h"

#include <cmath>

namespace zerafin {
namespace {

// Colours are mixed in the ramp's own space. Between two stops that are further apart than this,
// more are put where that isn't the space that is painted in.
constexpr double longestConvertedSpan = 1.0 / 256;

}  // namespace

// Averages of a ramp over any part of it, by the sums up to each sample.
class GradientSource::RampAverages {
  public:
    RampAverages(std::span<const Sample> samples, int size) : samples(samples), size(size) {
        sums.resize(samples.size());
        for (std::size_t i = 1; i < samples.size(); i++)
            sums[i] = sumTo(samples[i].location, i - 1);
    }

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
    const ColorConversion conversion(ramp.space(), target);
    const int from = ramp.space().componentCount();

    std::vector<double> components, converted;
    std::vector<std::pair<double, double>> places;  // location and alpha
    const auto add = [&](const ColorRamp::Stop& a, const ColorRamp::Stop& b, double share) {
        const auto mix = [&](double low, double high) { return low + (high - low) * share; };
        places.push_back({mix(a.location, b.location), mix(a.alpha, b.alpha)});
        for (int i = 0; i < from; i++) components.push_back(mix(a.components[i], b.components[i]));
    };
    const auto stops = ramp.stops();
    for (std::size_t i = 0; i < stops.size(); i++) {
        add(stops[i], stops[i], 0);
        if (conversion.isIdentity() || i + 1 == stops.size()) continue;
        const double span = stops[i + 1].location - stops[i].location;
        const int steps = static_cast<int>(std::ceil(std::min(span, 1.0) / longestConvertedSpan));
        for (int step = 1; step < steps; step++) add(stops[i], stops[i + 1], double(step) / steps);
    }
    converted.resize(places.size() * (size - 1));
    conversion.convert(components, converted, places.size());

    samples.resize(places.size());
    for (std::size_t i = 0; i < samples.size(); i++) {
        Sample& sample = samples[i];
        sample.location = static_cast<float>(places[i].first);
        for (int c = 0; c < size - 1; c++) {
            const auto value = static_cast<float>(converted[i * (size - 1) + c]);
            sample.components[c] = target.model() == ColorModel::cmyk ? 1 - value : value;
        }
        sample.components[size - 1] = static_cast<float>(places[i].second);
    }
    softenJumps();
}

// Where the colour jumps, the edge would be jagged. There each place gets the average of the pixel
// around it.
void GradientSource::softenJumps() {
    constexpr float noticeable = 0.05f;
    constexpr float coincident = 1e-5f;  // functions of a page are searched for jumps down to this
    std::vector<float> jumps;
    for (std::size_t i = 0; i + 1 < samples.size(); i++) {
        const Sample &low = samples[i], &high = samples[i + 1];
        float change = 0;
        for (int c = 0; c < size; c++)
            change = std::max(change, std::abs(high.components[c] - low.components[c]));
        if (change >= noticeable && high.location - low.location <= coincident)
            jumps.push_back(high.location);
    }
    if (jumps.empty()) return;

    const auto half =
        static_cast<float>(shape == Shape::linear ? std::hypot(toRamp.a, toRamp.c)
                                                  : std::sqrt(std::abs(toRamp.determinant()))) /
        2;
    const RampAverages averages(samples, size);
    std::vector<Sample> softened;
    for (const Sample& sample : samples) {
        const auto jump = std::ranges::lower_bound(jumps, sample.location - half);
        if (jump == jumps.end() || *jump > sample.location + half) softened.push_back(sample);
    }
    for (const float jump : jumps)
        for (const float location : {jump - half, jump + half})
            softened.push_back(averages.around(location, half));
    std::ranges::stable_sort(softened, {}, &Sample::location);
    samples = std::move(softened);
}

void GradientSource::read(int x, int y, int count, float* pixels) const {
    std::size_t next =
        0;  // the first sample beyond the place, mostly the same as for the last pixel
    for (int i = 0; i < count; i++, pixels += size) {
        const Point p = toRamp.apply(Point{x + i + 0.5, y + 0.5});
        const auto place = static_cast<float>(shape == Shape::linear ? p.x : std::sqrt(dot(p, p)));
        while (next < samples.size() && samples[next].location <= place) next++;
        while (next > 0 && samples[next - 1].location > place) next--;

        const Sample& low = samples[next == 0 ? 0 : next - 1];
        const Sample& high = samples[std::min(next, samples.size() - 1)];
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

ImageSource::ImageSource(const Image& image, const AffineTransform& toImage, const PixelBox& box,
                         Interpolation interpolation, const ColorSpace& target)
    : size(target.componentCount() + 1) {
    // How many pixels of the picture one step in x or y passes, along its rows and its columns.
    const double stepX = std::hypot(toImage.a, toImage.c), stepY = std::hypot(toImage.b, toImage.d);
    int reductionX = 1, reductionY = 1;
    if (interpolation == Interpolation::high) {
        const auto reduction = [](double step, int side) {
            return static_cast<int>(std::clamp<double>(std::floor(step + 1e-6), 1, side));
        };
        reductionX = reduction(stepX, image.width());
        reductionY = reduction(stepY, image.height());
        filter = std::min(stepX, stepY) < 1 - 1e-6 ? Filter::cubic : Filter::linear;
    }
    toPart = toImage.concatenating(AffineTransform::scale(1.0 / reductionX, 1.0 / reductionY));
    const PixelBox whole{0, 0, (image.width() + reductionX - 1) / reductionX,
                         (image.height() + reductionY - 1) / reductionY};
    part = PixelBox::around(toPart.apply(box.rect()).inset(-3, -3), whole);
    // At least one pixel, for what lies beyond the edges.
    part.left = std::min(part.left, whole.right - 1),
    part.right = std::max(part.right, part.left + 1);
    part.top = std::min(part.top, whole.bottom - 1),
    part.bottom = std::max(part.bottom, part.top + 1);
    prepare(image, reductionX, reductionY, target);
}

void ImageSource::prepare(const Image& image, int reductionX, int reductionY,
                          const ColorSpace& target) {
    const ColorConversion conversion(image.colorSpace(), target);
    const int imageSize = image.colorSpace().componentCount() + 1;
    const std::size_t width = part.width();
    pixels.resize(width * part.height() * size);

    std::vector<std::uint32_t> sums(width * imageSize);
    std::vector<std::uint8_t> averages(sums.size());
    std::vector<std::uint8_t> colors(width * (imageSize - 1)), converted(width * (size - 1));
    for (int y = part.top; y < part.bottom; y++) {
        const int firstRow = y * reductionY,
                  lastRow = std::min(firstRow + reductionY, image.height());
        std::ranges::fill(sums, 0);
        for (int row = firstRow; row < lastRow; row++) {
            const std::uint8_t* from =
                image.pixels().data() + static_cast<std::size_t>(row) * image.width() * imageSize;
            for (std::size_t x = 0; x < width; x++) {
                const int first = (part.left + static_cast<int>(x)) * reductionX;
                const int last = std::min(first + reductionX, image.width());
                for (int column = first; column < last; column++)
                    for (int c = 0; c < imageSize; c++)
                        sums[x * imageSize + c] += from[column * imageSize + c];
            }
        }
        for (std::size_t x = 0; x < width; x++) {
            const int first = (part.left + static_cast<int>(x)) * reductionX;
            const std::uint32_t count =
                (std::min(first + reductionX, image.width()) - first) * (lastRow - firstRow);
            for (int c = 0; c < imageSize; c++)
                averages[x * imageSize + c] = (sums[x * imageSize + c] + count / 2) / count;
        }

        std::uint8_t* to = pixels.data() + (y - part.top) * width * size;
        if (conversion.isIdentity()) {
            std::ranges::copy(averages, to);
        } else {
            for (std::size_t x = 0; x < width; x++) {
                const std::uint8_t* from = &averages[x * imageSize];
                const int alpha = from[imageSize - 1];
                for (int c = 0; c < imageSize - 1; c++)
                    colors[x * (imageSize - 1) + c] = unpremultiplied(from[c], alpha);
            }
            conversion.convert(colors, converted, width);
            for (std::size_t x = 0; x < width; x++) {
                const int alpha = averages[(x + 1) * imageSize - 1];
                for (int c = 0; c < size - 1; c++)
                    to[x * size + c] = premultiplied(converted[x * (size - 1) + c], alpha);
                to[x * size + size - 1] = alpha;
            }
        }
        invertInks(target.model(), std::span(to, width * size));
    }
}

const std::uint8_t* ImageSource::pixel(int x, int y) const {
    x = std::clamp(x, part.left, part.right - 1) - part.left;
    y = std::clamp(y, part.top, part.bottom - 1) - part.top;
    return pixels.data() + (static_cast<std::size_t>(y) * part.width() + x) * size;
}

void ImageSource::read(int x, int y, int count, float* values) const {
    // Weights of up to four neighbours, the first of them at floor(place) - 1.
    const auto weights = [&](float share, float(&weight)[4]) {
        const float t = share, u = 1 - share;
        if (filter == Filter::linear) {
            weight[0] = weight[3] = 0, weight[1] = u, weight[2] = t;
        } else {  // Catmull and Rom's curve
            weight[0] = -0.5f * t * u * u, weight[3] = -0.5f * u * t * t;
            weight[1] = u * (1 + t - 1.5f * t * t), weight[2] = t * (1 + u - 1.5f * u * u);
        }
    };
    for (int i = 0; i < count; i++, values += size) {
        Point p = toPart.apply(Point{x + i + 0.5, y + 0.5});
        p = {std::clamp<double>(p.x, part.left - 2, part.right + 2),
             std::clamp<double>(p.y, part.top - 2, part.bottom + 2)};
        if (filter == Filter::nearest) {
            const std::uint8_t* from = pixel(std::floor(p.x), std::floor(p.y));
            for (int c = 0; c < size; c++) values[c] = from[c] / 255.f;
            continue;
        }
        const double column = std::floor(p.x - 0.5), row = std::floor(p.y - 0.5);
        float acrossWeights[4], downWeights[4], sums[5] = {};
        weights(static_cast<float>(p.x - 0.5 - column), acrossWeights);
        weights(static_cast<float>(p.y - 0.5 - row), downWeights);
        for (int dy = 0; dy < 4; dy++) {
            if (downWeights[dy] == 0) continue;
            for (int dx = 0; dx < 4; dx++) {
                const float weight = acrossWeights[dx] * downWeights[dy];
                if (weight == 0) continue;
                const std::uint8_t* from = pixel(column - 1 + dx, row - 1 + dy);
                for (int c = 0; c < size; c++) sums[c] += weight * from[c];
            }
        }
        const float alpha = std::clamp(sums[size - 1] / 255, 0.f, 1.f);
        for (int c = 0; c < size - 1; c++) values[c] = std::clamp(sums[c] / 255, 0.f, alpha);
        values[size - 1] = alpha;
    }
}

SheetSource::SheetSource(const PixelSheet& sheet, const ColorSpace& from, const ColorSpace& to)
    : sheet(sheet), from(from), to(to), conversion(from, to) {}

void SheetSource::read(int x, int y, int count, float* pixels) const {
    convert(x, y, count, pixels);
}

const std::uint8_t* SheetSource::bytes(int x, int y, int count, std::uint8_t* buffer) const {
    convert(x, y, count, buffer);
    return buffer;
}

template <class T>
void SheetSource::convert(int x, int y, int count, T* pixels) const {
    const int fromSize = from.componentCount() + 1, toSize = to.componentCount() + 1;
    std::fill_n(pixels, count * toSize, T{});
    const PixelBox drawn = sheet.box().intersected({x, y, x + count, y + 1});
    if (drawn.isEmpty()) return;

    std::vector<T> row(static_cast<std::size_t>(drawn.width()) * fromSize);
    sheet.read(drawn.left, y, drawn.width(), row.data());
    invertInks(from.model(), std::span<T>(row));

    // Many pixels are transparent, or have the colour of the one before.
    struct Run {
        int start, end;
    };
    std::vector<Run> runs;
    std::vector<T> colors;
    for (int i = 0; i < drawn.width(); i++) {
        const T* pixel = &row[i * fromSize];
        const T alpha = pixel[fromSize - 1];
        if (alpha == 0) continue;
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
        first[toSize - 1] = alpha;
        invertInks(to.model(), std::span(first, toSize));
        for (int i = run.start + 1; i < run.end; i++)
            std::copy_n(first, toSize, start + i * toSize);
    }
}

void CopiedImageSource::read(int x, int y, int count, float* pixels) const {
    const std::uint8_t* from = bytes(x, y, count, nullptr);
    const int size = image.colorSpace().componentCount() + 1;
    std::transform(from, from + count * size, pixels, [](int value) { return value / 255.f; });
}

const std::uint8_t* CopiedImageSource::bytes(int x, int y, int, std::uint8_t*) const {
    const std::size_t size = image.colorSpace().componentCount() + 1;
    return image.pixels().data() +
           (static_cast<std::size_t>(y - top) * image.width() + (x - left)) * size;
}

}  // namespace zerafin
