/*
 * Turns PDF colour spaces and colour numbers into our own, keeping the numbers wherever a matching
 * space exists. The constructor settles what plain CMYK means. After that, color() first asks
 * sameSpace(), then treats the remaining kinds one by one, calling itself for the base of a
 * palette or the alternate of an ink, and lets Poppler convert to sRGB only as the last resort.
 * Profiles are read through a cache that blendingSpace() and sameSpace() share.
 */
#include "platform/pages/PageColors.h"

#include <Function.h>

#include <algorithm>
#include <cmath>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

namespace zerafin {
namespace {

constexpr std::size_t maximumProfileBytes = 4 << 20;

std::optional<ColorSpace> profileSpace(const PDFObject& stream) {
    const auto bytes = stream.streamData(maximumProfileBytes);
    return bytes ? ColorSpace::icc(*bytes) : std::nullopt;
}

// Only a single output intent counts, and only if its profile is a CMYK one; with none or several,
// the generic space is used.
ColorSpace documentCMYK(const PDFDocument& document) {
    const PDFObject intents = document.catalog()["OutputIntents"];
    if (intents.size() == 1)
        if (const auto space = profileSpace(intents[0]["DestOutputProfile"]);
            space && space->model() == ColorModel::cmyk)
            return *space;
    return ColorSpace::genericCMYK();
}

// The D50 white of our own Lab space.
bool isD50(const GfxLabColorSpace& lab) {
    const auto near = [](double a, double b) { return std::abs(a - b) < 1e-4; };
    return near(lab.getWhiteX(), 0.9642) && near(lab.getWhiteY(), 1) &&
           near(lab.getWhiteZ(), 0.8249);
}

// Poppler cuts components to multiples of 1/65536, which would turn many a half of 1/255 to the
// next lower one. This is the shortest decimal number that it may have read.
double component(GfxColorComp cut) {
    // For example, 0.3 is stored as 19660, cut from 19660.8. With one decimal, 2.9999 is rounded
    // up to 3, and 0.3 * 65536 is still below 19661, so 0.3 is the result. If four decimals are
    // not enough, the cut value itself is used.
    for (const double parts : {1e1, 1e2, 1e3, 1e4}) {
        const double candidate = std::ceil(cut * parts / gfxColorComp1) / parts;
        if (candidate * gfxColorComp1 < cut + 1) return candidate;
    }
    return colToDbl(cut);
}

// Of a gray or of inks.
double lightOf(const GfxColor& color, int componentCount) {
    if (componentCount == 1) return component(color.c[0]);
    // Black counts in full, the other inks by their share: cyan 0.5 with black 0.2 leaves 1 - 0.15
    // - 0.2 = 0.65. Heavy overprints would fall below 0, hence the limit.
    constexpr double shares[] = {0.3, 0.59, 0.11, 1};
    double light = 1;
    for (int i = 0; i < 4; i++) light -= shares[i] * component(color.c[i]);
    return std::max(light, 0.0);
}

template <class Separation>
GfxColor tinted(const Function* tint, const GfxColor& color, const Separation& space) {
    double in[gfxColorMaxComps] = {}, out[gfxColorMaxComps] = {};
    for (int i = 0; i < space.getNComps(); i++) in[i] = colToDbl(color.c[i]);
    tint->transform(in, out);
    GfxColor result{};
    for (int i = 0; i < gfxColorMaxComps; i++) result.c[i] = dblToCol(out[i]);
    return result;
}

}  // namespace

// The qualified name is needed, since the member of the same name would hide the function.
PageColors::PageColors(const PDFDocument& document)
    : file(document.qpdf()), cmyk(zerafin::documentCMYK(document)) {}

std::optional<ColorSpace> PageColors::profileSpace(Ref ref) {
    if (ref == Ref::INVALID()) return std::nullopt;
    // Failures are kept as well, as an empty entry, so that a useless profile is not read again
    // for every colour.
    const auto [entry, isNew] = profileSpaces.try_emplace(ref.num);
    if (isNew)
        entry->second = zerafin::profileSpace(PDFObject(file.getObject(ref.num, ref.gen).getObj()));
    return entry->second;
}

std::optional<ColorSpace> PageColors::blendingSpace(const PDFPage& page) {
    const PDFObject space = page.dictionary()["Group"]["CS"];
    if (space.name() == "DeviceRGB") return ColorSpace::sRGB();
    if (space.name() == "DeviceCMYK") return cmyk;
    if (space[std::size_t{0}].name() != "ICCBased") return std::nullopt;
    const QPDFObjGen stream = QPDFObjectHandle(space[1].qpdfObject()).getObjGen();
    return profileSpace(Ref{stream.getObj(), stream.getGen()});
}

std::optional<ColorSpace> PageColors::sameSpace(GfxColorSpace& space) {
    // Refusing these spaces sends color() on to lightOf().
    if (measuresLight && space.getNComps() != 3) return std::nullopt;
    switch (space.getMode()) {
        case csDeviceGray:
            return ColorSpace::genericGray();
        case csDeviceRGB:
            return ColorSpace::sRGB();
        case csDeviceCMYK:
            return cmyk;
        case csICCBased: {
            auto& based = static_cast<GfxICCBasedColorSpace&>(space);
            const auto profile = profileSpace(based.getRef());
            // Lab is left out because its components do not run from 0 to 1, and a profile with
            // another number of components could not take the numbers as they are. The alternate
            // space then decides.
            if (profile && profile->model() != ColorModel::lab &&
                profile->componentCount() == based.getNComps())
                return profile;
            return based.getAlt() ? sameSpace(*based.getAlt()) : std::nullopt;
        }
        default:
            return std::nullopt;
    }
}

Color PageColors::color(GfxColorSpace& space, const GfxColor& color) {
    // This comes first, because the tint function of such an ink could still give a visible
    // colour.
    if (space.isNonMarking()) return {ColorSpace::genericGray(), {0}, 0};
    if (const auto same = sameSpace(space)) {
        Color result{*same, {}, 1};
        for (int i = 0; i < same->componentCount(); i++)
            result.components[i] = std::clamp(component(color.c[i]), 0.0, 1.0);
        return result;
    }
    switch (space.getMode()) {
        case csDeviceGray:
        case csDeviceCMYK:
        case csICCBased:
            if (measuresLight && space.getNComps() != 3) {
                const double light = lightOf(color, space.getNComps());
                return {ColorSpace::sRGB(), {light, light, light}, 1};
            }
            break;
        case csCalGray: {
            const double gamma = static_cast<GfxCalGrayColorSpace&>(space).getGamma();
            // The exponent adapts the value to a gamma of 2.2: with gamma 1, 0.25 becomes about
            // 0.53, and with 2.2 it stays.
            return {ColorSpace::genericGray(), {std::pow(component(color.c[0]), gamma / 2.2)}, 1};
        }
        case csLab:
            if (isD50(static_cast<GfxLabColorSpace&>(space)))
                return {ColorSpace::lab(),
                        {colToDbl(color.c[0]), colToDbl(color.c[1]), colToDbl(color.c[2])},
                        1};
            break;
        case csIndexed: {
            auto& indexed = static_cast<GfxIndexedColorSpace&>(space);
            GfxColorSpace& base = *indexed.getBase();
            const int index =
                std::clamp(static_cast<int>(colToDbl(color.c[0]) + 0.5), 0, indexed.getIndexHigh());
            double low[gfxColorMaxComps], range[gfxColorMaxComps];
            base.getDefaultRanges(low, range, indexed.getIndexHigh());
            GfxColor entry{};
            // Each byte of the palette is spread over the range of its component: 51 in a range
            // from 0 to 1 gives 0.2.
            for (int i = 0; i < base.getNComps(); i++)
                entry.c[i] = dblToCol(low[i] + indexed.getLookup()[index * base.getNComps() + i] /
                                                   255.0 * range[i]);
            return this->color(base, entry);
        }
        case csSeparation: {
            auto& spot = static_cast<GfxSeparationColorSpace&>(space);
            // The result is in the alternate space and goes through all the rules again, including
            // measuresLight.
            return this->color(*spot.getAlt(), tinted(spot.getFunc(), color, spot));
        }
        case csDeviceN: {
            auto& spots = static_cast<GfxDeviceNColorSpace&>(space);
            return this->color(*spots.getAlt(), tinted(spots.getTintTransformFunc(), color, spots));
        }
        default:
            break;
    }
    GfxRGB rgb{};
    space.getRGB(&color, &rgb);
    return {ColorSpace::sRGB(), {colToDbl(rgb.r), colToDbl(rgb.g), colToDbl(rgb.b)}, 1};
}

}  // namespace zerafin
