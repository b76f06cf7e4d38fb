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

ImageSource::ImageSource(const Image& picture, const AffineTransform& toImage, const PixelBox& box,
                         Interpolation interpolation, const ColorSpace& target)
    : size(target.componentCount() + 1) {
    // How many pixels of the picture one step in x or y passes, along its rows and its columns.
    const double stepX = std::hypot(toImage.a, toImage.c), stepY = std::hypot(toImage.b, toImage.d);
    int reductionX = 1, reductionY = 1;
    if (interpolation == Interpolation::high) {
        const auto reduction = [](double step, int side) {
            return static_cast<int>(std::clamp<double>(std::floor(step + 1e-6), 1, side));
        };
        reductionX = reduction(stepX, picture.width());
        reductionY = reduction(stepY, picture.height());
        filter = std::min(stepX, stepY) < 1 - 1e-6 ? Filter::cubic : Filter::linear;
    }
    toReduced = toImage.concatenating(AffineTransform::scale(1.0 / reductionX, 1.0 / reductionY));
    image = picture.reduced().find(picture, {reductionX, reductionY, target});
    const Rect seen = toReduced.apply(box.rect());
    const auto row = [&](double y) {
        return static_cast<int>(std::clamp<double>(y, 0, image->height() - 1));
    };
    image->prepare(picture, row(seen.minY() - 3), row(seen.maxY() + 3) + 1);
}

const std::uint8_t* ImageSource::pixel(int x, int y) const {
    return image->row(std::clamp(y, 0, image->height() - 1)) +
           static_cast<std::size_t>(std::clamp(x, 0, image->width() - 1)) * size;
}

ImageSource::Neighbours ImageSource::neighbours(double place) const {
    const double cell = std::floor(place - 0.5);
    const auto t = static_cast<float>(place - 0.5 - cell), u = 1 - t;
    const int first = static_cast<int>(cell) - 1;
    if (filter == Filter::linear) return {first, {0, u, t, 0}};
    // Catmull and Rom's curve.
    return {first,
            {-0.5f * t * u * u, u * (1 + t - 1.5f * t * t), t * (1 + u - 1.5f * u * u),
             -0.5f * u * t * t}};
}

// From numbers up to 255. Curves go beyond what there can be.
void ImageSource::finish(const float* sums, float* pixel) const {
    const float alpha = std::clamp(sums[size - 1] / 255, 0.f, 1.f);
    for (int c = 0; c < size - 1; c++) pixel[c] = std::clamp(sums[c] / 255, 0.f, alpha);
    pixel[size - 1] = alpha;
}

void ImageSource::read(int x, int y, int count, float* values) const {
    if (toReduced.b == 0 && toReduced.c == 0 && filter != Filter::nearest)
        return readUpright(x, y, count, values);
    for (int i = 0; i < count; i++, values += size) {
        Point p = toReduced.apply(Point{x + i + 0.5, y + 0.5});
        p = {std::clamp<double>(p.x, -2, image->width() + 2),
             std::clamp<double>(p.y, -2, image->height() + 2)};
        if (filter == Filter::nearest) {
            const std::uint8_t* from = pixel(std::floor(p.x), std::floor(p.y));
            for (int c = 0; c < size; c++) values[c] = from[c] / 255.f;
            continue;
        }
        const Neighbours across = neighbours(p.x), down = neighbours(p.y);
        float sums[5] = {};
        for (int dy = 0; dy < 4; dy++) {
            if (down.weights[dy] == 0) continue;
            for (int dx = 0; dx < 4; dx++) {
                const float weight = across.weights[dx] * down.weights[dy];
                if (weight == 0) continue;
                const std::uint8_t* from = pixel(across.first + dx, down.first + dy);
                for (int c = 0; c < size; c++) sums[c] += weight * from[c];
            }
        }
        finish(sums, values);
    }
}

// A whole row lies between the same rows of the picture, which are mixed first.
void ImageSource::readUpright(int x, int y, int count, float* values) const {
    const auto column = [&](int i) {
        return std::clamp<double>(toReduced.a * (x + i + 0.5) + toReduced.tx, -2,
                                  image->width() + 2);
    };
    const auto inside = [&](int i) { return std::clamp(i, 0, image->width() - 1); };
    const int left = inside(neighbours(std::min(column(0), column(count - 1))).first);
    const int right = inside(neighbours(std::max(column(0), column(count - 1))).first + 3);
    const Neighbours down = neighbours(
        std::clamp<double>(toReduced.d * (y + 0.5) + toReduced.ty, -2, image->height() + 2));

    std::vector<float> line(static_cast<std::size_t>(right - left + 1) * size);
    for (int dy = 0; dy < 4; dy++) {
        const float weight = down.weights[dy];
        if (weight == 0) continue;
        const std::uint8_t* from = pixel(left, down.first + dy);
        for (std::size_t i = 0; i < line.size(); i++) line[i] += weight * from[i];
    }
    for (int i = 0; i < count; i++, values += size) {
        const Neighbours across = neighbours(column(i));
        float sums[5] = {};
        for (int dx = 0; dx < 4; dx++) {
            if (across.weights[dx] == 0) continue;
            const float* from = line.data() + (inside(across.first + dx) - left) * size;
            for (int c = 0; c < size; c++) sums[c] += across.weights[dx] * from[c];
        }
        finish(sums, values);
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
