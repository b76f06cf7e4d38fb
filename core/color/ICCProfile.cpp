#include "core/color/ICCProfile.h"

#include "core/color/SourceColor.h"

namespace zerafin {

std::shared_ptr<const ICCProfile> ICCProfile::entry(const Data& profile) {
    constexpr std::size_t minimumBytes = 132, maximumCount = 64, maximumCost = 16 << 20;
    if (profile.size() < minimumBytes || profile.size() > SourceColor::maximumProfileBytes)
        return nullptr;

    static Cache<Data, std::shared_ptr<const ICCProfile>> cache(maximumCount, maximumCost);
    if (const auto known = cache.find(profile)) return *known;

    // Refused profiles are kept too, so that a bad one is examined once.
    const std::shared_ptr<const ICCProfile> examined(new ICCProfile{ColorSpace::icc(profile)});
    cache.store(profile, examined, profile.size());
    return examined;
}

}  // namespace zerafin
