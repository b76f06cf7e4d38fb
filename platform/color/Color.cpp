/*
 * Hands out colour spaces as shared pointers to constant storage, so that comparing two spaces
 * means comparing pointers. The built-in ones are function-local statics, made at first use and
 * kept from then on. ICC spaces go through a table of those in use: a known profile gives the
 * existing space, a new one is checked, opened by the engine and entered. Converting a single
 * colour is handed to ColorConversion.
 */
#include "platform/color/Color.h"

#include <cstdlib>
#include <mutex>
#include <unordered_map>

#include "platform/color/ColorSpaceStorage.h"

namespace zerafin {

namespace embedded {
extern const std::span<const std::uint8_t> srgbProfile, displayP3Profile, grayProfile,
    genericCMYKProfile;
}

namespace {

using Space = std::shared_ptr<const ColorSpace::Storage>;

// The space in use for an equal profile. Where there is none yet, it is `opened` from now on.
Space spaceInUse(const Data& profile, Space opened = nullptr) {
    static std::mutex mutex;
    // Weak pointers, so the table keeps no space alive. Several entries may stand under one hash,
    // since different profiles can share it.
    static std::unordered_multimap<std::size_t, std::weak_ptr<const ColorSpace::Storage>> spaces;
    // Computed before locking, so that other threads do not wait for it.
    const std::size_t hash = profile.hash();
    const std::lock_guard lock(mutex);
    const auto [first, last] = spaces.equal_range(hash);
    // An equal hash is no proof, so the profiles themselves are compared. lock() gives null for a
    // space whose last owner is gone, and its entry is passed over.
    for (auto entry = first; entry != last; ++entry)
        if (Space space = entry->second.lock(); space && space->profile == profile) return space;
    if (opened) {
        // Clearing out dead entries whenever one is added keeps the table from growing with every
        // profile ever opened.
        std::erase_if(spaces, [](const auto& entry) { return entry.second.expired(); });
        spaces.emplace(hash, opened);
    }
    return opened;
}

}  // namespace

int componentCount(ColorModel model) {
    return model == ColorModel::gray ? 1 : model == ColorModel::cmyk ? 4 : 3;
}

ColorSpace::ColorSpace(const Storage* values) : storage(values) {}

const ColorSpace& ColorSpace::sRGB() {
    static const ColorSpace space(
        new Storage{Storage::sRGB, ColorModel::rgb, "sRGB", Data(embedded::srgbProfile)});
    return space;
}

const ColorSpace& ColorSpace::displayP3() {
    static const ColorSpace space(new Storage{Storage::displayP3, ColorModel::rgb, "Display P3",
                                              Data(embedded::displayP3Profile)});
    return space;
}

const ColorSpace& ColorSpace::extendedSRGB() {
    static const ColorSpace space(
        new Storage{Storage::extendedSRGB, ColorModel::rgb, "Extended sRGB", Data()});
    return space;
}

const ColorSpace& ColorSpace::extendedLinearSRGB() {
    static const ColorSpace space(new Storage{Storage::extendedLinearSRGB, ColorModel::rgb,
                                              "Linear sRGB (extended)", Data()});
    return space;
}

const ColorSpace& ColorSpace::genericGray() {
    static const ColorSpace space(new Storage{Storage::gray, ColorModel::gray, "Gray, gamma 2.2",
                                              Data(embedded::grayProfile)});
    return space;
}

const ColorSpace& ColorSpace::lab() {
    static const ColorSpace space(new Storage{Storage::lab, ColorModel::lab, "Lab, D50", Data()});
    return space;
}

const ColorSpace& ColorSpace::genericCMYK() {
    static const ColorSpace space = [] {
        // Taking the same way as any other profile enters it in the table, so a document that
        // embeds these very bytes gets this same space.
        auto generic = icc(Data(embedded::genericCMYKProfile));
        if (!generic) std::abort();  // a faulty build
        return *generic;
    }();
    return space;
}

std::optional<ColorSpace> ColorSpace::icc(const Data& profile) {
    if (Space known = spaceInUse(profile)) return ColorSpace(std::move(known));
    const auto model = soundICCProfileModel(profile.span());
    if (!model) return std::nullopt;
    auto engine = ICCEngine::open(profile, *model);
    if (!engine) return std::nullopt;
    const std::string name = engine->description();
    const Space opened(new Storage{Storage::icc, *model, name, profile, std::move(engine)});
    // The lock was not held while the engine opened the profile, so another thread may have
    // entered an equal one meanwhile. Then that one is returned and ours is dropped, which keeps
    // equal profiles at one pointer.
    return ColorSpace(spaceInUse(profile, opened));
}

ColorModel ColorSpace::model() const {
    return storage->model;
}

const std::string& ColorSpace::name() const {
    return storage->name;
}
const Data& ColorSpace::iccProfile() const {
    return storage->profile;
}
bool ColorSpace::isICC() const {
    return storage->kind == Storage::icc;
}
bool ColorSpace::isDestination() const {
    // Spaces without an engine are the built-in ones, and these can all be converted into.
    return !storage->engine || storage->engine->isDestination();
}

Color Color::withAlpha(double value) const {
    Color result = *this;
    result.alpha = value;
    return result;
}

Color Color::converted(const ColorSpace& target) const {
    // All four components start at 0, so those a target with fewer does not use stay 0, as
    // comparing colours requires.
    Color result{target, {}, alpha};
    ColorConversion(space, target).convert(components, result.components, 1);
    return result;
}

}  // namespace zerafin
