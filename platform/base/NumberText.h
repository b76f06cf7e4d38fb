#pragma once

#include <string>

namespace zerafin {

// The shortest text that reads back as the same number, in plain digits from 0.0001 up to 1e16 and
// with an exponent beyond ("1e-05", "1e+16"). Whole numbers keep their fraction: "612.0".
std::string numberText(double);

// The same without the fraction of whole numbers: "612".
std::string shortNumberText(double);

// With exactly so many decimals, whatever the process's locale is.
std::string fixedText(double, int decimals);

}  // namespace zerafin
