#include "core/text/NativeText.h"

#include <algorithm>
#include <cmath>

namespace zerafin {

bool NativeText::isValid() const {
    constexpr double limit = 1e12;
    const auto isWithinLimit = [](double value) { return std::abs(value) <= limit; };
    return isWithinLimit(bounds.minX()) && isWithinLimit(bounds.minY()) &&
           isWithinLimit(bounds.maxX()) && isWithinLimit(bounds.maxY()) && bounds.extentX() >= 1 &&
           bounds.extentY() >= 1 && areValid(runs);
}

bool NativeText::areValid(const SharedList<TextRun>& runs) {
    return !runs.empty() && runs.size() <= maximumRuns &&
           std::all_of(runs.begin(), runs.end(), [](const TextRun& run) { return run.isValid(); });
}

std::string NativeText::string() const {
    std::string result;
    for (const auto& run : runs) result += run.text;
    return result;
}

}  // namespace zerafin
