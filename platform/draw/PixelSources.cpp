#include "platform/draw/PixelSources.h"

#include <cmath>

namespace zerafin {
namespace {

// Colours are mixed in the ramp's own space. Between two stops that are further apart than this,
// more are put where that isn't the space that is painted in.
constexpr double longestConvertedSpan = 1.0 / 256;

}  // namespace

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
    smoothJumps();
}

// Where the colour jumps, the edge would be jagged: it gets as wide as a pixel.
void GradientSource::smoothJumps() {
    constexpr float jump = 0.05f;
    const auto step =
        static_cast<float>(shape == Shape::linear ? std::hypot(toRamp.a, toRamp.c)
                                                  : std::sqrt(std::abs(toRamp.determinant())));
    for (std::size_t i = 0; i + 1 < samples.size(); i++) {
        const Sample &low = samples[i], &high = samples[i + 1];
        float change = 0;
        for (int c = 0; c < size; c++)
            change = std::max(change, std::abs(high.components[c] - low.components[c]));
        if (change < jump || high.location - low.location >= step) continue;
        const float middle = (low.location + high.location) / 2;
        for (std::size_t k = i + 1; k-- > 0 && samples[k].location > middle - step / 2;)
            samples[k].location = middle - step / 2;
        for (std::size_t k = i + 1; k < samples.size() && samples[k].location < middle + step / 2;
             k++)
            samples[k].location = middle + step / 2;
    }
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
        for (int c = 0; c < size - 1; c++) pixels[c] = mixed(c) * alpha;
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
                    colors[x * (imageSize - 1) + c] =
                        alpha == 0 ? 0 : std::min(255, (from[c] * 255 + alpha / 2) / alpha);
            }
            conversion.convert(colors, converted, width);
            for (std::size_t x = 0; x < width; x++) {
                const int alpha = averages[(x + 1) * imageSize - 1];
                for (int c = 0; c < size - 1; c++)
                    to[x * size + c] = (converted[x * (size - 1) + c] * alpha + 127) / 255;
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
    const std::size_t fromSize = from.componentCount() + 1, toSize = to.componentCount() + 1;
    std::fill_n(pixels, count * toSize, 0.f);
    const PixelBox drawn = sheet.box().intersected({x, y, x + count, y + 1});
    if (drawn.isEmpty()) return;

    const std::size_t width = drawn.width();
    std::vector<float> row(width * fromSize), colors, converted(width * (toSize - 1));
    sheet.read(drawn.left, y, drawn.width(), row.data());
    invertInks(from.model(), std::span<float>(row));
    for (std::size_t i = 0; i < row.size(); i++)
        if (const std::size_t c = i % fromSize; c + 1 < fromSize) {
            const float alpha = row[i - c + fromSize - 1];
            colors.push_back(alpha > 0 ? row[i] / alpha : 0);
        }
    conversion.convert(colors, converted, width);

    float* target = pixels + (drawn.left - x) * toSize;
    for (std::size_t i = 0; i < width; i++) {
        const float alpha = row[(i + 1) * fromSize - 1];
        for (std::size_t c = 0; c + 1 < toSize; c++)
            target[i * toSize + c] = converted[i * (toSize - 1) + c] * alpha;
        target[(i + 1) * toSize - 1] = alpha;
    }
    invertInks(to.model(), std::span(target, width * toSize));
}

}  // namespace zerafin
