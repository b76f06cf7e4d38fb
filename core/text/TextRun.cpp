/*
 * Decides whether the values of a run may be used: its text must be UTF-8, and its font and any
 * spacing valid on their own. Absent optional values pass, and NaN fails.
 */
#include "core/text/TextRun.h"

#include <cmath>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

bool isWithin(double value, double least, double greatest) {
    return value >= least && value <= greatest;  // false for NaN
}

constexpr std::size_t maximumNameBytes = 1024;

}  // namespace

bool FontIntent::isValid() const {
    return !family.empty() && family.size() <= maximumNameBytes &&
           face.size() <= maximumNameBytes && isUTF8(family) && isUTF8(face) &&
           isWithin(weight, -1, 1) && isWithin(size, 1, 4096) &&
           (!targetXHeight || (std::isfinite(*targetXHeight) && *targetXHeight > 0));
}

bool TextSpacing::isValid() const {
    // Optical kerning needs policy 1, so leaving the policy out makes it invalid; the other
    // kernings accept either 1 or none.
    return isWithin(tracking, -1000, 10000) && (!leading || isWithin(*leading, 1, 16384)) &&
           (!opticalPolicy || opticalPolicy == 1) &&
           (kerning != TextKerning::optical || opticalPolicy == 1);
}

bool TextRun::isValid() const {
    return isUTF8(text) && font.isValid() && (!spacing || spacing->isValid());
}

}  // namespace zerafin
