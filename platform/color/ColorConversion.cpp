/*
 * Converts runs of colours between two spaces by way of linear sRGB, in blocks of 256 so that the
 * numbers in between fit on the stack. Doubles, floats and bytes share convertNumbers, whose two
 * steps are chosen by overload: the templates for floating point, the plain functions for bytes.
 * Bytes become floats on the way, by summing tables of light where the channels add up and by the
 * float conversion elsewhere. Those tables are made on first use, by the float conversion, and
 * stay with the space's storage.
 */
#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "platform/color/ByteEncoder.h"
#include "platform/color/ColorSpaceStorage.h"
#include "platform/color/Colorimetry.h"

// Every conversion passes through linear sRGB, unclamped. White is exactly (1, 1, 1) there.
namespace zerafin {

namespace {

using Space = ColorSpace::Storage;

// Counted in colours. The local arrays below hold one block of at most four channels, so no step
// may be given more at once.
constexpr std::size_t blockSize = 256;

// Rounding in the product can leave a row's sum beside 1, and white would then come out slightly
// coloured.
constexpr ColorMatrix srgbFromP3 = keepingWhite(linearSRGBFromXYZ * xyzFromLinearDisplayP3);
constexpr ColorMatrix p3FromSRGB = keepingWhite(linearDisplayP3FromXYZ * xyzFromLinearSRGB);

template <class T>
void multiply(const ColorMatrix& m, const T* from, T* to) {
    // The whole result exists before the first number is written, so from and to may be the same
    // array, as they are in toLinearSRGB.
    const ColorVector result = m * ColorVector{from[0], from[1], from[2]};
    for (int i = 0; i < 3; ++i) to[i] = static_cast<T>(result[i]);
}

template <class T>
T power(T value, double exponent) {
    // std::pow gives NaN for a negative base with a fractional exponent, so the sign is taken off
    // and put back: -0.5 to the power of 2.2 becomes -0.218.
    return std::copysign(std::pow(std::abs(value), static_cast<T>(exponent)), value);
}

// Numbers that are none become 0.
template <class T>
T clamped(T value) {
    // The comparison is false for NaN, which therefore takes the same way as negative values.
    // byteFrom relies on this, because casting NaN to an integer is undefined.
    return value > 0 ? std::min(value, T(1)) : 0;
}

template <class T>
void toLinearSRGB(const Space& space, const T* from, T* rgb, std::size_t count) {
    switch (space.kind) {
        case Space::sRGB:
        case Space::extendedSRGB:
            for (std::size_t i = 0; i < 3 * count; ++i) rgb[i] = linearFromEncoded(from[i]);
            break;
        case Space::displayP3:
            for (std::size_t i = 0; i < 3 * count; i += 3) {
                // The curve comes off before the matrix is applied, since the matrix holds for
                // linear light alone.
                for (int c = 0; c < 3; ++c) rgb[i + c] = linearFromEncoded(from[i + c]);
                multiply(srgbFromP3, rgb + i, rgb + i);
            }
            break;
        case Space::extendedLinearSRGB:
            std::copy_n(from, 3 * count, rgb);
            break;
        case Space::gray:
            // One gray number makes three equal ones: 0.5 becomes about 0.218 in each.
            for (std::size_t i = 0; i < count; ++i)
                std::fill_n(rgb + 3 * i, 3, power(from[i], 2.2));
            break;
        case Space::lab:
            for (std::size_t i = 0; i < 3 * count; i += 3) {
                const ColorVector linear =
                    linearSRGBFromXYZ * xyzFromLab({from[i], from[i + 1], from[i + 2]});
                for (int c = 0; c < 3; ++c) rgb[i + c] = static_cast<T>(linear[c]);
            }
            break;
        case Space::icc:
            if constexpr (std::is_same_v<T, float>) {
                space.engine->toLinearSRGB(from, rgb, count);
            } else {
                // The engine takes floats, so doubles are narrowed and pass through arrays made
                // for a single block.
                float device[4 * blockSize], linear[3 * blockSize];
                std::copy_n(from, space.engine->channelCount() * count, device);
                space.engine->toLinearSRGB(device, linear, count);
                std::copy_n(linear, 3 * count, rgb);
            }
            break;
    }
}

template <class T>
void fromLinearSRGB(const Space& space, const T* rgb, T* to, std::size_t count) {
    switch (space.kind) {
        case Space::sRGB:
            for (std::size_t i = 0; i < 3 * count; ++i) to[i] = clamped(encodedFromLinear(rgb[i]));
            break;
        case Space::extendedSRGB:
            for (std::size_t i = 0; i < 3 * count; ++i) to[i] = encodedFromLinear(rgb[i]);
            break;
        case Space::displayP3:
            for (std::size_t i = 0; i < 3 * count; i += 3) {
                multiply(p3FromSRGB, rgb + i, to + i);
                // Clamping comes after the matrix and the curve, so a colour outside Display P3 is
                // cut channel by channel.
                for (int c = 0; c < 3; ++c) to[i + c] = clamped(encodedFromLinear(to[i + c]));
            }
            break;
        case Space::extendedLinearSRGB:
            std::copy_n(rgb, 3 * count, to);
            break;
        case Space::gray:
            for (std::size_t i = 0; i < count; ++i, rgb += 3) {
                // The Y row of the matrix weighs the channels. Green of 128/255 is 0.2159 in
                // linear light, times 0.7152 gives 0.1544, and the curve makes that a gray of
                // 0.4277.
                const auto& luminance = xyzFromLinearSRGB[1];
                const T light =
                    luminance[0] * rgb[0] + luminance[1] * rgb[1] + luminance[2] * rgb[2];
                to[i] = clamped(power(light, 1 / 2.2));
            }
            break;
        case Space::lab:
            for (std::size_t i = 0; i < 3 * count; i += 3) {
                const ColorVector lab =
                    labFromXYZ(xyzFromLinearSRGB * ColorVector{rgb[i], rgb[i + 1], rgb[i + 2]});
                for (int c = 0; c < 3; ++c) to[i + c] = static_cast<T>(lab[c]);
            }
            break;
        case Space::icc: {
            const auto& engine = *space.engine;
            const std::size_t numbers = engine.channelCount() * count;
            if constexpr (std::is_same_v<T, float>) {
                engine.fromLinearSRGB(rgb, to, count);
            } else {
                float linear[3 * blockSize], device[4 * blockSize];
                std::copy_n(rgb, 3 * count, linear);
                engine.fromLinearSRGB(linear, device, count);
                std::copy_n(device, numbers, to);
            }
            // The engine's results may lie outside 0…1 or be NaN, and they are cut here for
            // doubles and floats alike.
            std::transform(to, to + numbers, to, clamped<T>);
            break;
        }
    }
}

std::uint8_t byteFrom(float value) {
    // Adding a half makes the cast round to nearest: 0.5 gives 127.5 + 0.5 = 128. At most 255.5
    // reaches the cast, which still fits a byte.
    return static_cast<std::uint8_t>(clamped(value) * 255 + 0.5f);
}

void toLinearSRGB(const Space& space, const std::uint8_t* from, float* rgb, std::size_t count) {
    const auto& light = space.lightOfBytes();
    // An empty table means that the channels can't be added up one by one, so the bytes take the
    // float conversion as fractions of 255.
    if (light.empty()) {
        const std::size_t channels = componentCount(space.model);
        float numbers[4 * blockSize];
        for (std::size_t i = 0; i < channels * count; ++i) numbers[i] = from[i] / 255.0f;
        toLinearSRGB(space, numbers, rgb, count);
        return;
    }
    // The table's length tells the number of channels: 256 entries for gray, 768 for RGB.
    const std::size_t channels = light.size() / 256;
    for (std::size_t i = 0; i < count; ++i, from += channels, rgb += 3) {
        // The entries of the first channel include the light of black and those of the others
        // don't, so the sum counts it once.
        Space::Light sum = light[from[0]];
        for (std::size_t channel = 1; channel < channels; ++channel) {
            const auto& more = light[256 * channel + from[channel]];
            // The fourth number is padding and stays 0.
            for (int c = 0; c < 4; ++c) sum[c] += more[c];
        }
        std::copy_n(sum.begin(), 3, rgb);
    }
}

void fromLinearSRGB(const Space& space, float* rgb, std::uint8_t* to, std::size_t count) {
    if (space.kind == Space::sRGB || space.kind == Space::displayP3) {
        static const ByteEncoder encoded;
        for (std::size_t i = 0; i < 3 * count; i += 3) {
            // This overwrites the caller's rgb, which is why the parameter isn't const.
            // convertNumbers fills it anew for each block.
            if (space.kind == Space::displayP3) multiply(p3FromSRGB, rgb + i, rgb + i);
            for (int c = 0; c < 3; ++c) to[i + c] = encoded(rgb[i + c]);
        }
        return;
    }
    float numbers[4 * blockSize];
    fromLinearSRGB(space, rgb, numbers, count);
    std::transform(numbers, numbers + componentCount(space.model) * count, to, byteFrom);
}

}  // namespace

const std::vector<Space::Light>& ColorSpace::Storage::lightOfBytes() const {
    // Storage is shared by const reference, perhaps between threads, so the table is made under a
    // once_flag. An early return counts as done too: the table then stays empty and isn't tried
    // again.
    std::call_once(lightOfBytesMade, [&] {
        if (model != ColorModel::rgb && model != ColorModel::gray) return;
        const std::size_t channels = model == ColorModel::rgb ? 3 : 1;
        const auto lightOf = [&](std::array<float, 3> color) {
            Light light{};
            // Floats select the template here. The overload for bytes would call lightOfBytes
            // again, inside the very call_once that is still running.
            toLinearSRGB(*this, color.data(), light.data(), 1);
            return light;
        };
        const Light black = lightOf({});
        std::vector<Light> table;
        for (std::size_t channel = 0; channel < channels; ++channel)
            for (int byte = 0; byte < 256; ++byte) {
                std::array<float, 3> color{};
                color[channel] = byte / 255.0f;
                Light light = lightOf(color);
                // With K as the light of black, the sum for r, g, b is R + (G - K) + (B - K). A
                // screen that glows at black would otherwise be counted three times.
                for (int c = 0; c < 3 && channel > 0; ++c) light[c] -= black[c];
                table.push_back(light);
            }
        // Some RGB profiles hold a table like those of printers.
        for (const auto& [r, g, b] : {std::array{51, 102, 204}, {255, 255, 255}, {230, 25, 76}}) {
            // A single gray channel has nothing to be added to, so its table holds without a test.
            if (channels == 1) break;
            // Each sample is converted as a whole and compared with the sum of its three entries.
            // A difference above 1e-5 in one channel discards the table.
            const Light whole = lightOf({r / 255.0f, g / 255.0f, b / 255.0f});
            for (int c = 0; c < 3; ++c)
                if (std::abs(table[r][c] + table[256 + g][c] + table[512 + b][c] - whole[c]) >
                    1e-5f)
                    return;
        }
        madeLightOfBytes = std::move(table);
    });
    return madeLightOfBytes;
}

ColorConversion::ColorConversion(const ColorSpace& from, const ColorSpace& to)
    : from(from), to(to) {
    // An identity needs no way into the target, so a space that can't be a destination can still
    // be converted into itself.
    if (!isIdentity() && !to.isDestination())
        throw std::runtime_error("Colours can't be converted into the profile \"" + to.name() +
                                 "\".");
}

bool ColorConversion::isIdentity() const {
    // sRGB numbers mean the same in extended sRGB. The reverse isn't an identity, because sRGB
    // clamps.
    return from == to ||
           (from.storage->kind == Space::sRGB && to.storage->kind == Space::extendedSRGB);
}

template <class T>
void ColorConversion::convertNumbers(const T* source, T* target, std::size_t count) const {
    const std::size_t fromCount = from.componentCount(), toCount = to.componentCount();
    if (isIdentity()) {
        // Numbers are copied as they are here, without clamping those out of range.
        std::copy_n(source, fromCount * count, target);
        return;
    }
    // Bytes are worked on as floats, floats and doubles in their own type.
    std::conditional_t<std::is_integral_v<T>, float, T> rgb[3 * blockSize];
    for (std::size_t block; count > 0;
         count -= block, source += fromCount * block, target += toCount * block) {
        // 700 colours are done as 256, 256 and 188. The pointers advance by different steps when
        // the component counts differ.
        block = std::min(count, blockSize);
        toLinearSRGB(*from.storage, source, rgb, block);
        fromLinearSRGB(*to.storage, rgb, target, block);
    }
}

void ColorConversion::convert(std::span<const double> source, std::span<double> target,
                              std::size_t count) const {
    convertNumbers(source.data(), target.data(), count);
}

void ColorConversion::convert(std::span<const float> source, std::span<float> target,
                              std::size_t count) const {
    convertNumbers(source.data(), target.data(), count);
}

void ColorConversion::convert(std::span<const std::uint8_t> source, std::span<std::uint8_t> target,
                              std::size_t count) const {
    convertNumbers(source.data(), target.data(), count);
}

}  // namespace zerafin
