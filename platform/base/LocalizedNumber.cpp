/*
 * Rounds and writes a number with ICU in its default locale; the decimals are an upper limit, so
 * 2.5 with three allowed gets no padding zeros.
 */
#include "platform/base/LocalizedNumber.h"

#include <unicode/numberformatter.h>

namespace zerafin {

std::string localizedNumber(double value, int maximumDecimals) {
    UErrorCode error = U_ZERO_ERROR;
    std::string text;
    icu::number::NumberFormatter::withLocale(icu::Locale::getDefault())
        .precision(icu::number::Precision::maxFraction(maximumDecimals))
        .formatDouble(value, error)
        .toString(error)
        .toUTF8String(text);
    return text;
}

}  // namespace zerafin
