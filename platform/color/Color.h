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

// What colour numbers mean. Shared by its copies and compared by value.
//
// Extended spaces take components beyond 0…1. Gray and Lab are the ones of the colour model above:
// gamma 2.2, and D50 with L 0…100.
class ColorSpace {
  public:
    static const ColorSpace& sRGB();
    static const ColorSpace& displayP3();
    static const ColorSpace& extendedSRGB();
    static const ColorSpace& extendedLinearSRGB();
    static const ColorSpace& genericGray();
    static const ColorSpace& lab();
    // Nothing for bytes that are no usable gray, RGB, CMYK or Lab profile. They are checked before the
    // ICC engine sees them.
    static std::optional<ColorSpace> icc(const Data& profile);
    // The profile for CMYK numbers that come without one: the same bytes in every run.
    static const ColorSpace& genericCMYK();

    ColorModel model() const;
    int componentCount() const;  // without alpha: 1, 3 or 4
    const std::string& name() const;
    // The bytes of an ICC space; those of an equivalent profile for sRGB, Display P3 and gray.
    const Data& iccProfile() const;

    bool operator==(const ColorSpace&) const;

  private:
    friend class ColorConversion;
    struct Storage;
    explicit ColorSpace(std::shared_ptr<const Storage> storage) : storage(std::move(storage)) {}
    std::shared_ptr<const Storage> storage;
};

struct Color {
    ColorSpace space;
    std::array<double, 4> components{};  // unused ones are 0
    double alpha = 1;

    Color withAlpha(double) const;
    // Relative colorimetric, without black-point compensation. Extended targets stay unclamped.
    Color converted(const ColorSpace&) const;
    bool operator==(const Color&) const = default;
};

// Converts many colours at once, with the same results as Color::converted. Safe on any thread.
class ColorConversion {
  public:
    ColorConversion(const ColorSpace& from, const ColorSpace& to);

    bool isIdentity() const;
    // `count` colours of componentCount() numbers each, without alpha.
    void convert(std::span<const double> from, std::span<double> to, std::size_t count) const;
    void convert(std::span<const float> from, std::span<float> to, std::size_t count) const;
    // 8-bit components, 255 for 1.
    void convert(std::span<const std::uint8_t> from, std::span<std::uint8_t> to, std::size_t count) const;

  private:
    struct Steps;
    std::shared_ptr<const Steps> steps;
};

}  // namespace zerafin
