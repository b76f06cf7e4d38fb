#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/base/ClosedRange.h"

// The arithmetic people may type where a number is asked for: "100/3", "2×(12−4)". Everything that
// is no expression with a finite value gives nothing.
namespace zerafin::NumericExpression {

std::optional<double> parse(std::string_view text);

std::optional<double> evaluate(std::string_view text);
std::optional<double> evaluate(std::string_view text, ClosedRange<double> clampingTo);

// Whole values only: 2.5 is refused, not rounded.
std::optional<std::int64_t> integer(std::string_view text);
std::optional<std::int64_t> integer(std::string_view text, ClosedRange<std::int64_t> clampingTo);

}  // namespace zerafin::NumericExpression
