/*
 * Computes the part of blending that differs between modes, for 8-bit and float components alike.
 * `Scale` says how a component is widened, rounded back and brought together with coverage. The
 * structs with a `term` take one component at a time and return sa·da·B on the scale of `one *
 * one`, to be added to the rest of the sum before `narrow`. Modes that need three channels at once
 * go through `blendWhole`, which takes and returns plain colours, so the alphas have to be applied
 * around it.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "platform/draw/DrawingContext.h"

// The blend modes of PDF on premultiplied components.
//
// With s and d the components of source and backdrop, and sa and da their alphas, a pixel becomes
// s·(1 − da) + d·(1 − sa) + sa·da·B(d/da, s/sa). The last term is what the modes differ in.
namespace zerafin::blending {

// Numbers as they are kept. A product of two stays in `Wide`, where `one * one` stands for 1.
template <class T>
struct Scale;
template <>
struct Scale<std::uint8_t> {
    using Wide = int;
    static constexpr Wide one = 255;
    // Holds for products from 0 to 255 · 255. For 100 · 200 the sum is 20128, adding its upper
    // part 78 gives 20206, and the last shift leaves 78, as 20000 / 255 is 78.4.
    static std::uint8_t narrow(Wide product) {  // divided by 255 and rounded, exactly
        const Wide sum = product + 128;
        return static_cast<std::uint8_t>((sum + (sum >> 8)) >> 8);
    }
    static std::uint8_t fromUnit(float value) {
        return static_cast<std::uint8_t>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f);
    }
    static float toUnit(std::uint8_t value) { return value / 255.f; }
    static Wide coverage(std::uint8_t value) { return value; }
};
template <>
struct Scale<float> {
    using Wide = float;
    static constexpr Wide one = 1;
    static float narrow(Wide product) { return product; }
    // Not clamped, unlike the 8-bit one: values beyond 0 to 1 pass through.
    static float fromUnit(float value) { return value; }
    static float toUnit(float value) { return value; }
    static Wide coverage(std::uint8_t value) { return value * (1 / 255.f); }
};

struct Multiply {
    template <class W>
    static W term(W s, W d, W, W) {
        return s * d;
    }
};
struct Screen {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        return s * da + d * sa - s * d;
    }
};
struct Darken {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        // Compares s/sa with d/da without dividing, so an alpha of 0 needs no case of its own.
        return std::min(s * da, d * sa);
    }
};
struct Lighten {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        return std::max(s * da, d * sa);
    }
};
struct Difference {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        return std::abs(s * da - d * sa);
    }
};
struct Exclusion {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        return s * da + d * sa - 2 * s * d;
    }
};
struct HardLight {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        // Split where s/sa is one half, a doubled multiply below and a screen above. Both give d ·
        // sa there, so there is no step.
        return 2 * s <= sa ? 2 * s * d : sa * da - 2 * (da - d) * (sa - s);
    }
};
struct Overlay {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        return HardLight::term(d, s, da, sa);
    }
};
struct ColorDodge {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        // A black backdrop stays black even under a full source, so this comes before the test of
        // s against sa, which in turn keeps the divisor above zero. With both alphas 255, s = 155
        // and d = 50 give 65025 · 50 / 100 = 32512, about half.
        if (d <= 0) return 0;
        return s >= sa ? sa * da : std::min(sa * da, sa * sa * d / (sa - s));
    }
};
struct ColorBurn {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        // White stays white even where s is 0, so it is tested first. This also takes the case da
        // = 0, where the term is 0.
        if (d >= da) return sa * da;
        return s <= 0 ? 0 : sa * da - std::min(sa * da, sa * sa * (da - d) / s);
    }
};
struct SoftLight {
    template <class W>
    static W term(W s, W d, W sa, W da) {
        if (sa <= 0 || da <= 0) return 0;
        const float source = static_cast<float>(s) / sa, backdrop = static_cast<float>(d) / da;
        // Both branches give 0.5 at 0.25, so the curve is continuous.
        const float root = backdrop <= 0.25f ? ((16 * backdrop - 12) * backdrop + 4) * backdrop
                                             : std::sqrt(backdrop);
        const float mixed = source <= 0.5f ? backdrop - (1 - 2 * source) * backdrop * (1 - backdrop)
                                           : backdrop + (2 * source - 1) * (root - backdrop);
        return static_cast<W>(mixed * sa * da);
    }
};

using RGB = std::array<float, 3>;

inline float luminosity(const RGB& c) {
    return 0.3f * c[0] + 0.59f * c[1] + 0.11f * c[2];
}
inline float saturation(const RGB& c) {
    const auto [low, high] = std::minmax({c[0], c[1], c[2]});
    return high - low;
}

// The weights of `luminosity` add up to 1, so one shift on three channels moves it by just that
// much. What then leaves 0 to 1 is pulled towards the gray of the same luminosity. Red (1, 0, 0)
// brought to 0.59 becomes (1.29, 0.29, 0.29), then about (1, 0.41, 0.41).
inline RGB withLuminosity(RGB c, float wanted) {
    const float shift = wanted - luminosity(c);
    for (float& value : c) value += shift;
    const float middle = luminosity(c);
    const auto [low, high] = std::minmax({c[0], c[1], c[2]});
    // Rounding may put a gray a little beyond black or white, where there is nothing to scale.
    if (low < 0 && low < middle)
        for (float& value : c) value = middle + (value - middle) * middle / (middle - low);
    if (high > 1 && high > middle)
        for (float& value : c) value = middle + (value - middle) * (1 - middle) / (high - middle);
    return c;
}

// The lowest channel lands on 0, the highest on `wanted`, the middle one in proportion: (0.2, 0.6,
// 1) with 0.4 gives (0, 0.2, 0.4). A gray has nothing to stretch and becomes black; `blendWhole`
// sets the luminosity afterwards.
inline RGB withSaturation(const RGB& c, float wanted) {
    const auto [low, high] = std::minmax({c[0], c[1], c[2]});
    if (high <= low) return {};
    RGB result;
    for (int i = 0; i < 3; i++) result[i] = (c[i] - low) * wanted / (high - low);
    return result;
}

// Both colours unpremultiplied.
inline RGB blendWhole(BlendMode mode, const RGB& source, const RGB& backdrop) {
    switch (mode) {
        case BlendMode::hue:
            return withLuminosity(withSaturation(source, saturation(backdrop)),
                                  luminosity(backdrop));
        case BlendMode::saturation:
            return withLuminosity(withSaturation(backdrop, saturation(source)),
                                  luminosity(backdrop));
        case BlendMode::color:
            return withLuminosity(source, luminosity(backdrop));
        default:
            return withLuminosity(backdrop, luminosity(source));
    }
}

}  // namespace zerafin::blending
