#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "platform/base/Data.h"

namespace zerafin {

enum class ColorModel { gray, rgb, cmyk, lab };

int componentCount(ColorModel);  // without alpha: 1, 3 or 4

// What colour numbers mean. Shared by its copies and compared by value, which takes no time: equal
// profiles are one space, wherever they come from.
//
// Components are 0…1; extended spaces take them beyond. Gray has gamma 2.2. Lab is relative to D50,
// with L 0…100 and unbounded a and b.
class ColorSpace {
  public:
    static const ColorSpace& sRGB();
    static const ColorSpace& displayP3();
    static const ColorSpace& extendedSRGB();
    static const ColorSpace& extendedLinearSRGB();
    static const ColorSpace& genericGray();
    static const ColorSpace& lab();
    // Nothing for bytes that are no usable gray, RGB or CMYK profile. They are checked before the
    // ICC engine sees them.
    static std::optional<ColorSpace> icc(const Data& profile);
    // The profile for CMYK numbers that come without one: the same bytes in every run.
    static const ColorSpace& genericCMYK();

    ColorModel model() const;
    int componentCount() const { return zerafin::componentCount(model()); }
    const std::string& name() const;
    // The bytes of an ICC space; those of an equivalent profile for sRGB, Display P3 and gray; else
    // none.
    const Data& iccProfile() const;
    bool isICC() const;
    // Some profiles, mostly of scanners, only lead out of their space. Nothing can be converted
    // into it.
    bool isDestination() const;

    bool operator==(const ColorSpace&) const = default;

    struct Storage;  // known to this folder only

  private:
    friend class ColorConversion;
    explicit ColorSpace(const Storage*);  // takes it over
    explicit ColorSpace(std::shared_ptr<const Storage> storage) : storage(std::move(storage)) {}
    std::shared_ptr<const Storage> storage;
};

struct Color {
    ColorSpace space;
    std::array<double, 4> components{};  // unused ones are 0
    double alpha = 1;

    Color withAlpha(double) const;
    // Relative colorimetric, with black-point compensation. Extended targets stay unclamped.
    // Throws std::runtime_error for a space that is no destination.
    Color converted(const ColorSpace&) const;
    bool operator==(const Color&) const = default;
};

// Converts many colours at once, with the same results as Color::converted. Safe on any thread.
class ColorConversion {
  public:
    // Throws std::runtime_error when `to` is no destination.
    ColorConversion(const ColorSpace& from, const ColorSpace& to);

    bool isIdentity() const;
    // `count` colours of componentCount() numbers each, without alpha.
    void convert(std::span<const double> from, std::span<double> to, std::size_t count) const;
    void convert(std::span<const float> from, std::span<float> to, std::size_t count) const;
    // 8-bit components, 255 for 1.
    void convert(std::span<const std::uint8_t> from, std::span<std::uint8_t> to,
                 std::size_t count) const;

  private:
    template <class T>
    void convertNumbers(const T* source, T* target, std::size_t count) const;

    ColorSpace from, to;
};

}  // namespace zerafin
