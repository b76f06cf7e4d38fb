#pragma once

#include <string>

namespace zerafin {

// As the user's country writes it, with at most so many decimals: "1,234.5".
std::string localizedNumber(double, int maximumDecimals);

}  // namespace zerafin
