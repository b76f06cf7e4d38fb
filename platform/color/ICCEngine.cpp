/*
 * Checks the layout of ICC profiles and converts between their device numbers and linear sRGB,
 * through an ICCTable where one can be read and a Little CMS transform otherwise. Opening an
 * engine prepares the way from the device and the matrices that put the profile's white on 1, 1,
 * 1; the way to the device is opened on first use. Device numbers become XYZ, then linear sRGB,
 * and then have their black moved to 0. The opposite direction undoes these steps in reverse
 * order.
 */
#include "platform/color/ICCEngine.h"

#include <lcms2.h>
#include <lcms2_plugin.h>

#include <algorithm>
#include <cstdlib>
#include <set>
#include <string_view>
#include <utility>

#include "platform/base/Text.h"

namespace zerafin {

namespace {

using Profile = std::unique_ptr<void, decltype([](void* profile) { cmsCloseProfile(profile); })>;

constexpr std::size_t blockSize = 256;

// Without a cache inside, one transform serves many threads.
constexpr cmsUInt32Number transformFlags = cmsFLAGS_NOCACHE | cmsFLAGS_NOOPTIMIZE;

// Without a named colour space the engine takes inks as 0…1 too, not in percent.
constexpr cmsUInt32Number deviceFormat(int channels) {
    return FLOAT_SH(1) | COLORSPACE_SH(PT_ANY) | CHANNELS_SH(channels) | BYTES_SH(4);
}

// A few bytes can announce gigabytes of names or curves, which the engine would clear first. Real
// profiles need no more than a few times their own size.
cmsContext boundedContext() {
    constexpr cmsUInt32Number maximumAllocation = 32 << 20;
    // One context serves all profiles and lives until the program ends.
    static const cmsContext context = [] {
        static cmsPluginMemHandler memory = {
            .base = {cmsPluginMagicNumber, LCMS_VERSION, cmsPluginMemHandlerSig, nullptr},
            .MallocPtr = [](cmsContext, cmsUInt32Number size) -> void* {
                // The limit is 32 MiB. A refused request looks to the library like memory that has
                // run out.
                return size <= maximumAllocation ? std::malloc(size) : nullptr;
            },
            .FreePtr = [](cmsContext, void* block) { std::free(block); },
            .ReallocPtr = [](cmsContext, void* block, cmsUInt32Number size) -> void* {
                // As with a failed realloc, the old block stays valid and still belongs to the
                // caller.
                return size <= maximumAllocation ? std::realloc(block, size) : nullptr;
            },
        };
        return cmsCreateContext(&memory, nullptr);
    }();
    return context;
}

Profile openProfile(const Data& bytes) {
    return Profile(cmsOpenProfileFromMemTHR(boundedContext(), bytes.data(),
                                            static_cast<cmsUInt32Number>(bytes.size())));
}

std::string describe(cmsHPROFILE profile) {
    wchar_t text[256] = {};
    // The size is wanted in bytes, not in characters.
    cmsGetProfileInfo(profile, cmsInfoDescription, "en", "US", text, sizeof text);
    std::u16string units;
    for (const wchar_t* c = text; c != std::end(text) && *c; ++c)
        units += static_cast<char16_t>(*c);
    return utf8(units);
}

// Little CMS makes every black point a neutral one: Y says it all.
float blackOf(cmsHPROFILE profile, ICCTable::Direction direction) {
    cmsCIEXYZ black{};
    // A profile can hold separate tables for the two directions, so each is asked for its own
    // black.
    const auto detect =
        direction == ICCTable::toXYZ ? cmsDetectBlackPoint : cmsDetectDestinationBlackPoint;
    detect(&black, profile, INTENT_RELATIVE_COLORIMETRIC, 0);
    return black.Y > 0 ? static_cast<float>(black.Y) : 0;  // a damaged profile's may be no number
}

constexpr ColorMatrix diagonal(const ColorVector& v) {
    return {{{v[0], 0, 0}, {0, v[1], 0}, {0, 0, v[2]}}};
}

void multiply(const ColorMatrix& m, const float* from, float* to, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i, from += 3, to += 3) {
        // The result is complete before it is written, so the conversions below can work in place.
        const ColorVector result = m * ColorVector{from[0], from[1], from[2]};
        for (int c = 0; c < 3; ++c) to[c] = static_cast<float>(result[c]);
    }
}

// White, 1, stays exactly where it is.
void scaleAroundWhite(float scale, const float* from, float* to, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) to[i] = from[i] * scale + (1 - scale);
}

}  // namespace

std::optional<ColorModel> soundICCProfileModel(std::span<const std::uint8_t> profile) {
    constexpr std::size_t tableStart = 132, maximumTagCount = 4096;
    // From here on the fixed offsets, up to 131, can be read without further checks.
    if (profile.size() < tableStart) return std::nullopt;

    const auto number = [&](std::size_t at) {
        // The first byte is widened before its shift, because an int would overflow from 0x80 on.
        return std::size_t{profile[at]} << 24 | profile[at + 1] << 16 | profile[at + 2] << 8 |
               profile[at + 3];
    };
    const auto isOneOf = [&](std::size_t at, std::initializer_list<std::string_view> signatures) {
        const std::string_view found(reinterpret_cast<const char*>(&profile[at]), 4);
        return std::find(signatures.begin(), signatures.end(), found) != signatures.end();
    };
    // The size in the header must match exactly, so a profile with bytes left over is refused as
    // well as a shortened one.
    if (number(0) != profile.size() || !isOneOf(36, {"acsp"}) ||
        !isOneOf(12, {"scnr", "mntr", "prtr", "spac"}) || !isOneOf(20, {"XYZ ", "Lab "}))
        return std::nullopt;

    const std::size_t tagCount = number(128);
    // The limit comes before the multiplication: 132 + 12 · 4096 is 49284, so the end of the table
    // can't overflow.
    if (tagCount > maximumTagCount) return std::nullopt;
    const std::size_t tableEnd = tableStart + 12 * tagCount;
    if (tableEnd > profile.size()) return std::nullopt;
    // Ordered by offset, then by size, and equal pairs are kept once. Tags that share all of their
    // bytes therefore count as one place.
    std::set<std::pair<std::size_t, std::size_t>> places;  // offsets and sizes
    for (std::size_t tag = tableStart; tag < tableEnd; tag += 12) {
        const std::size_t offset = number(tag + 4), size = number(tag + 8);
        // The order matters: once the offset is known to lie within the profile, the subtraction
        // can't wrap. Adding offset and size instead could overflow where std::size_t has 32 bits.
        if (offset < tableEnd || offset > profile.size() || size > profile.size() - offset)
            return std::nullopt;
        places.emplace(offset, size);
    }
    // Tags may share all of their bytes, as equal curves do, but not a part of them.
    std::size_t end = tableEnd;
    for (const auto& [offset, size] : places) {
        // Places 200…220 and 210…230 are refused, since 210 lies before 220. The same offset with
        // two different sizes fails too, unless the smaller size is 0.
        if (offset < end) return std::nullopt;
        end = offset + size;
    }

    if (isOneOf(16, {"GRAY"})) return ColorModel::gray;
    if (isOneOf(16, {"RGB "})) return ColorModel::rgb;
    if (isOneOf(16, {"CMYK"})) return ColorModel::cmyk;
    return std::nullopt;
}

void ICCEngine::Releaser::operator()(void* transform) const {
    cmsDeleteTransform(transform);
}

// An empty Way reports failure. The black point is measured for either kind of steps, and the
// profiles close on return, which the transform outlives.
ICCEngine::Way ICCEngine::open(ICCTable::Direction direction) const {
    const Profile device = openProfile(profile), xyz(cmsCreateXYZProfileTHR(boundedContext()));
    if (!device || !xyz) return {};
    const float black = blackOf(device.get(), direction);
    if (auto table = ICCTable::read(device.get(), direction)) return {std::move(*table), black};

    const auto format = deviceFormat(channels);
    const bool isFromDevice = direction == ICCTable::toXYZ;
    Transform transform(isFromDevice
                            ? cmsCreateTransform(device.get(), format, xyz.get(), TYPE_XYZ_FLT,
                                                 INTENT_RELATIVE_COLORIMETRIC, transformFlags)
                            : cmsCreateTransform(xyz.get(), TYPE_XYZ_FLT, device.get(), format,
                                                 INTENT_RELATIVE_COLORIMETRIC, transformFlags));
    if (!transform) return {};
    return {std::move(transform), black};
}

// The way must have been opened: on an empty one std::get throws std::bad_variant_access.
void ICCEngine::convert(const Way& way, const float* from, float* to, std::size_t count) {
    if (const auto* table = std::get_if<ICCTable>(&way.steps))
        table->convert(from, to, count);
    else
        cmsDoTransform(std::get<Transform>(way.steps).get(), from, to,
                       static_cast<cmsUInt32Number>(count));
}

std::unique_ptr<const ICCEngine> ICCEngine::open(const Data& profile, ColorModel model) {
    std::unique_ptr<ICCEngine> engine(new ICCEngine(profile, componentCount(model)));
    engine->toXYZ = engine->open(ICCTable::toXYZ);
    if (std::holds_alternative<std::monostate>(engine->toXYZ.steps)) return nullptr;
    engine->name = describe(openProfile(profile).get());

    // Four numbers suffice for each model, and a model with fewer channels ignores the rest.
    const float zeros[4] = {}, ones[4] = {1, 1, 1, 1};
    float xyzOfZeros[3], xyzOfWhite[3];
    convert(engine->toXYZ, zeros, xyzOfZeros, 1);
    convert(engine->toXYZ, model == ColorModel::cmyk ? zeros : ones, xyzOfWhite, 1);
    // A damaged profile may open and still yield NaN or infinity, so one real conversion is tried
    // before the engine is handed out.
    if (!std::all_of(xyzOfZeros, xyzOfZeros + 3, [](float v) { return std::isfinite(v); }))
        return nullptr;

    // Profiles round their white a little; whoever converts white must get white.
    ColorVector white = {cmsD50X, cmsD50Y, cmsD50Z};
    bool isNearWhite = true;
    // Within 0.01 of D50 in each coordinate the profile's own white is taken for white. Beyond
    // that, or if it is NaN, D50 stays, so that a profile with a truly different white isn't bent.
    for (int i = 0; i < 3; ++i)
        isNearWhite = isNearWhite && std::abs(xyzOfWhite[i] - white[i]) < 0.01;
    if (isNearWhite) white = {xyzOfWhite[0], xyzOfWhite[1], xyzOfWhite[2]};
    ColorVector toStandard, fromStandard;
    for (int i = 0; i < 3; ++i)
        toStandard[i] = d50White[i] / white[i], fromStandard[i] = white[i] / d50White[i];
    // Read from right to left: the profile's white moves onto d50White, D50 is adapted to D65, and
    // XYZ becomes linear sRGB. The correction must come last, to take in the rounding of the whole
    // product.
    engine->rgbFromXYZ = keepingWhite(linearSRGBFromXYZ * d65FromD50 * diagonal(toStandard), white);
    // This one needs no such correction, because fromLinearSRGB writes the device's white itself.
    engine->xyzFromRGB = diagonal(fromStandard) * d50FromD65 * xyzFromLinearSRGB;
    return engine;
}

const ICCEngine::Way& ICCEngine::toDevice() const {
    // Threads that share the engine wait for a single opening. An empty way is kept too, so a
    // failed opening isn't repeated.
    std::call_once(toDeviceOpened, [&] { toDeviceWay = open(ICCTable::fromXYZ); });
    return toDeviceWay;
}

void ICCEngine::toLinearSRGB(const float* device, float* rgb, std::size_t count) const {
    convert(toXYZ, device, rgb, count);
    // XYZ and linear sRGB both have three numbers for each colour, so rgb serves as the buffer for
    // both.
    multiply(rgbFromXYZ, rgb, rgb, count);
    // Undoes the black: with 0.01 the scale is 1 / 0.99, and 0.01 becomes 0.0101 + 1 - 1.0101 = 0.
    scaleAroundWhite(1 / (1 - toXYZ.black), rgb, rgb, 3 * count);
}

void ICCEngine::fromLinearSRGB(const float* rgb, float* device, std::size_t count) const {
    const float deviceWhite = channels == 4 ? 0 : 1;
    float xyz[3 * blockSize];
    for (std::size_t block; count > 0;
         count -= block, rgb += 3 * block, device += channels * block) {
        block = std::min(count, blockSize);
        // The reverse of toLinearSRGB: with a black of 0.01, 0 rises to 0.01, the darkest that the
        // device can show, before the matrix is applied.
        scaleAroundWhite(1 - toDevice().black, rgb, xyz, 3 * block);
        multiply(xyzFromRGB, xyz, xyz, block);
        convert(toDevice(), xyz, device, block);
        // Printer tables put a trace of ink on white paper.
        for (std::size_t i = 0; i < block; ++i) {
            const auto isWhite = [](float v) { return std::abs(v - 1) < 1e-6f; };
            // rgb is still the input, since the steps above wrote to xyz. For the same reason
            // device must not overlap it.
            if (std::all_of(rgb + 3 * i, rgb + 3 * i + 3, isWhite))
                std::fill_n(device + channels * i, channels, deviceWhite);
        }
    }
}

}  // namespace zerafin
