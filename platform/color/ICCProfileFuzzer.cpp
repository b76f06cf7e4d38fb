/*
 * Turns arbitrary bytes into a colour space and drives colours through it to linear sRGB, back
 * again where the profile leads that way, and then 256 pixels to Display P3. Bytes that give no
 * colour space are passed over; a component that comes back outside 0…1 aborts.
 */
#include <cstdlib>

#include "platform/color/Color.h"

namespace {

using namespace zerafin;

void convertThrough(const Data& profile) {
    const auto space = ColorSpace::icc(profile);
    if (!space) return;

    const double corners[] = {0, 0.3, 0.7, 1};
    for (const double a : corners)
        for (const double b : corners) {
            const Color linear =
                Color{*space, {a, b, 1 - a, b}}.converted(ColorSpace::extendedLinearSRGB());
            if (!space->isDestination()) continue;
            // The test is negated so that NaN aborts too.
            for (const double component : linear.converted(*space).components)
                if (!(component >= 0 && component <= 1)) std::abort();
        }

    std::uint8_t pixels[4 * 256], screen[3 * 256];
    for (int i = 0; i < 4 * 256; ++i) pixels[i] = static_cast<std::uint8_t>(i * 37);
    ColorConversion(*space, ColorSpace::displayP3()).convert(pixels, screen, 256);
}

}  // namespace

// Runs each input as it is, and once more with the length that its header should tell.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    std::vector<std::uint8_t> profile(bytes, bytes + size);
    convertThrough(Data(profile));
    if (size < 4) return 0;
    // Big-endian, as ICC headers hold their size: 532 bytes give 0, 0, 2, 20.
    for (int i = 0; i < 4; ++i) profile[i] = static_cast<std::uint8_t>(size >> (24 - 8 * i));
    convertThrough(Data(profile));
    return 0;
}
