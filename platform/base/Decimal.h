#pragma once

#include <optional>
#include <string_view>

namespace zerafin {

// A number with 24 decimals: what a text says in decimal digits is kept, added and compared
// exactly. There is room for sums of numbers up to 1e12.
class Decimal {
  public:
    Decimal() = default;

    // Digits with an optional sign, point and exponent. Nothing for other texts and beyond 1e12.
    static std::optional<Decimal> parse(std::string_view);
    // The number that the shortest text of a double says.
    static std::optional<Decimal> from(double);

    double value() const;  // the nearest double

    Decimal operator+(Decimal other) const { return Decimal(units + other.units); }
    Decimal operator-(Decimal other) const { return Decimal(units - other.units); }
    auto operator<=>(const Decimal&) const = default;

  private:
    using Units = __int128;
    explicit Decimal(Units units) : units(units) {}

    Units units = 0;  // of 1e-24
};

}  // namespace zerafin
