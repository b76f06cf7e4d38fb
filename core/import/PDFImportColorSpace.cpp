/*
 * Decides which PDF colour spaces can be kept unconverted, and makes colours in them from operator
 * components. A name used by an operator goes through the page's resources first and falls back to
 * the device spaces; arrays are accepted for ICC profiles and D50 Lab. Names may lead to further
 * names, which a depth count brings to an end. DocumentColors goes along with each lookup, because
 * it holds the meaning of DeviceCMYK and the profiles already decoded.
 */
#include "core/import/PDFImportColorSpace.h"

#include <algorithm>
#include <cmath>

#include "core/color/ICCProfile.h"

namespace zerafin {

namespace {

using Space = SourceColor::Space;

constexpr double maximumNumber = 1e7;
constexpr int maximumDepth = 4;

// The resource that may take the place of a device space.
std::string_view lookupName(std::string_view name) {
    if (name == "DeviceRGB") return "DefaultRGB";
    if (name == "DeviceGray") return "DefaultGray";
    if (name == "DeviceCMYK") return "DefaultCMYK";
    return name;
}

std::vector<ClosedRange<double>> unitRanges(std::size_t count) {
    return std::vector<ClosedRange<double>>(count, {0, 1});
}

// Lab is kept only with a D50 white point and a black point that is absent or zero, since no
// conversion takes place here.
std::optional<PDFImportColorSpace> parseLab(const PDFObject& dictionary) {
    constexpr double d50[] = {0.9642, 1.0, 0.8249};
    const auto white = pdfNumberArray(dictionary, "WhitePoint", 3);
    if (!white || white->size() != 3) return std::nullopt;
    // A white point of .9505 1 1.089 fails at its first number, 0.0137 away from D50.
    for (int i = 0; i < 3; ++i)
        if (std::abs((*white)[i] - d50[i]) > 1e-4) return std::nullopt;
    // A malformed or shorter array also differs from three zeros and is refused.
    if (!dictionary["BlackPoint"].isNull() &&
        pdfNumberArray(dictionary, "BlackPoint", 3) != std::vector<double>(3))
        return std::nullopt;

    // These limits for a and b apply if the dictionary has no Range.
    std::optional range = std::vector<double>{-100, 100, -100, 100};
    if (!dictionary["Range"].isNull()) range = pdfNumberArray(dictionary, "Range", 4);
    if (!range || range->size() != 4) return std::nullopt;
    const auto& r = *range;
    // Each range must have its lower end first and some width: [0 0 -10 10] fails on its first
    // pair.
    if (r[1] <= r[0] || r[3] <= r[2] ||
        std::ranges::any_of(r, [](double v) { return std::abs(v) > 1000; }))
        return std::nullopt;
    return PDFImportColorSpace{
        .space = Space::lab,
        .ranges = {{0, 100}, {r[0], r[1]}, {r[2], r[3]}},
        .note =
            "D50 Lab source values are retained. Zerafin uses its managed Lab preview/gamut "
            "policy; out-of-gamut PDF previews can differ."};
}

// Follows a name to the space it stands for. At depth 0 a device name may still be replaced by its
// Default resource; deeper down it means the device space itself, so a DefaultRGB that names
// DeviceRGB ends there.
std::optional<PDFImportColorSpace> parseNamed(const std::string& name, const ContentStream& content,
                                              const DocumentColors& colors, int depth) {
    if (depth != 0)
        if (auto device = PDFImportColorSpace::device(name, colors)) return device;
    if (depth == maximumDepth) return std::nullopt;
    const PDFObject resource = content.resource("ColorSpace", lookupName(name));
    // Reached by a device name at depth 0 that has no Default resource; other names get nothing.
    if (resource.isNull()) return PDFImportColorSpace::device(name, colors);
    // lookUp starts at 1, so one further name leads to depth 3 and a second to 5, which parse
    // refuses. This also ends a resource that names itself.
    return PDFImportColorSpace::parse(resource, content, colors, depth + 2);
}

}  // namespace

// The count is only an upper limit; callers that need an exact number check the size themselves.
std::optional<std::vector<double>> pdfNumberArray(const PDFObject& dictionary, std::string_view key,
                                                  std::size_t maximumCount) {
    const PDFObject array = dictionary[key];
    if (!array.isArray() || array.size() > maximumCount) return std::nullopt;
    std::vector<double> numbers;
    for (std::size_t i = 0; i < array.size(); ++i) {
        const auto number = array[i].number();
        // Written so that NaN fails too.
        if (!number || !(std::abs(*number) <= maximumNumber)) return std::nullopt;
        numbers.push_back(*number);
    }
    return numbers;
}

std::optional<PDFImportColorSpace> PDFImportColorSpace::parse(const PDFObject& object,
                                                              const ContentStream& content,
                                                              const DocumentColors& colors,
                                                              int depth) {
    if (depth > maximumDepth) return std::nullopt;
    if (const auto name = object.name()) return parseNamed(*name, content, colors, depth);
    // Spaces with more operands, such as Separation, and arrays with a lone name end here.
    if (!object.isArray() || object.size() != 2) return std::nullopt;
    const auto family = object[0].name();
    if (family == "ICCBased" && object[1].isStream()) return iccBased(object[1], true, colors);
    if (family == "Lab" && object[1].isDictionary()) return parseLab(object[1]);
    return std::nullopt;
}

std::optional<PDFImportColorSpace> PDFImportColorSpace::lookUp(std::string_view name,
                                                               const ContentStream& content,
                                                               const DocumentColors& colors) {
    // Starting at depth 1 keeps a device name found in the resource from being redirected again.
    const PDFObject resource = content.resource("ColorSpace", lookupName(name));
    return resource.isNull() ? device(name, colors) : parse(resource, content, colors, 1);
}

std::optional<PDFImportColorSpace> PDFImportColorSpace::device(std::string_view name,
                                                               const DocumentColors& colors) {
    // The space stays at the struct's default, sRGB.
    if (name == "DeviceRGB") return PDFImportColorSpace{.ranges = unitRanges(3)};
    if (name == "DeviceGray")
        return PDFImportColorSpace{.space = Space::gray, .ranges = unitRanges(1)};
    // Without a profile DeviceCMYK cannot be kept; cmykNote then holds the reason.
    if (name == "DeviceCMYK" && colors.cmykProfile)
        return PDFImportColorSpace{Space::iccCMYK, colors.cmykProfile, unitRanges(4),
                                   colors.cmykNote};
    return std::nullopt;
}

std::optional<PDFImportColorSpace> PDFImportColorSpace::iccBased(const PDFObject& stream,
                                                                 bool requireN,
                                                                 const DocumentColors& colors) {
    // The entry is made before decoding and stays empty on failure, so a bad stream is not decoded
    // again.
    const auto [known, isNew] = colors.profiled.try_emplace(stream);
    if (isNew) {
        const auto profile = stream.streamData(SourceColor::maximumProfileBytes + 1);
        if (const auto examined = profile ? ICCProfile::entry(*profile) : nullptr)
            known->second = examined->space;
    }
    if (!known->second) return std::nullopt;
    const ColorSpace& colorSpace = *known->second;
    const Data& profile = colorSpace.iccProfile();  // the same bytes, in memory once

    // These checks stay outside the cache, as callers differ in whether N is required.
    const PDFObject dictionary = stream.streamDictionary(), declared = dictionary["N"];
    const int count = colorSpace.componentCount();
    // A missing N fails only if required. One that is present must match the profile, so an RGB
    // profile with N 4 is refused.
    if (declared.isNull() ? requireN : declared.integer() != count) return std::nullopt;
    // Only 0 to 1 for each component is accepted, because the result gets unit ranges. The limit
    // of 8 numbers is enough for four components.
    if (!dictionary["Range"].isNull()) {
        std::vector<double> usual;
        for (int i = 0; i < count; ++i) usual.insert(usual.end(), {0, 1});
        if (pdfNumberArray(dictionary, "Range", 8) != usual) return std::nullopt;
    }
    const auto make = [&](Space space) {
        return PDFImportColorSpace{.space = space, .profile = profile, .ranges = unitRanges(count)};
    };
    switch (colorSpace.model()) {
        case ColorModel::gray:
            return make(Space::iccGray);
        case ColorModel::rgb:
            return make(Space::iccRGB);
        case ColorModel::cmyk:
            return make(Space::iccCMYK);
        case ColorModel::lab:
            break;
    }
    return std::nullopt;
}

// Settles what DeviceCMYK means for a document: the default profile without output intents, the
// embedded one with a single valid intent, and none otherwise.
DocumentColors PDFImportColorSpace::outputIntentProfile(const PDFDocument& document) {
    const PDFObject intents = document.catalog()["OutputIntents"];
    if (intents.size() == 0)
        return {SourceColor::defaultCMYKProfile(),
                "Unprofiled DeviceCMYK adopts this Mac's generic CMYK profile. This assumption is "
                "embedded in native colors; a different Illustrator working CMYK profile can "
                "change appearance."};
    if (intents.size() > 1)
        return {{}, "Multiple PDF output intents cannot establish one DeviceCMYK profile."};
    // N may be missing here. The cache passed in is a temporary, so the result starts with an
    // empty one.
    const auto space = iccBased(intents[0]["DestOutputProfile"], false, {});
    if (!space || space->space != Space::iccCMYK)
        return {{}, "The PDF output intent does not supply a valid CMYK profile."};
    return {space->profile,
            "DeviceCMYK uses the embedded PDF output-intent profile; that adopted profile is saved "
            "with the editable colors."};
}

// Extra components are dropped and missing ones are not filled in; color insists on equal counts
// before it calls this.
std::vector<double> PDFImportColorSpace::clamped(std::span<const double> components) const {
    std::vector<double> result;
    for (std::size_t i = 0; i < std::min(components.size(), ranges.size()); ++i)
        result.push_back(ranges[i].clamp(components[i]));
    return result;
}

std::optional<SourceColor> PDFImportColorSpace::color(std::span<const double> components,
                                                      double alpha) const {
    if (components.size() != ranges.size()) return std::nullopt;
    // Checked before clamping, which is meant for finite values that are merely out of range: an a
    // of -200 in default Lab becomes -100.
    if (!std::ranges::all_of(components, [](double value) { return std::isfinite(value); }))
        return std::nullopt;
    const SourceColor result{.space = space,
                             .components = SourceColor::Components(clamped(components)),
                             .alpha = alpha,
                             .iccProfile = profile};
    return result.isValid() ? std::optional(result) : std::nullopt;
}

}  // namespace zerafin
