/*
 * Reads a PDF axial or radial shading into gradient stops and two points, and refuses whatever an
 * editable gradient could not repeat exactly. parse checks the dictionary, has FunctionReader
 * flatten the colour function into stops, and then reads the geometry with readAxis or
 * readCircles. Each unmet condition throws PDFAppearanceFailure through require, so a shading that
 * is returned has passed them all. gradient later fits the result to the box and opacity of one
 * object, and leaves the shading unchanged for the next.
 */
#include "core/import/PDFImportShading.h"

#include <algorithm>

#include "core/import/PDFAppearanceFailure.h"
#include "core/model/Paint.h"

namespace zerafin {

namespace {

// The outermost function has depth 0, so stitching functions can nest three deep with plain ones
// at depth 3.
constexpr int maximumFunctionDepth = 3;
// Counts the parts of one stitching function. It also limits its arrays, to 15 bounds and 32
// encode numbers.
constexpr std::size_t maximumFunctions = 16;

const std::vector<double> unit = {0, 1};

// Each call makes a new identifier, so stops rebuilt by readStitching never share one.
GradientStop stop(double location, const SourceColor& color) {
    return {UUID::random(), location, color};
}

// Reads one function and those that it is stitched from into stops.
class FunctionReader {
  public:
    // Keeps a reference, so the colour space must outlive the reader.
    explicit FunctionReader(const PDFImportColorSpace& space) : space(space) {}

    // Returns stops in ascending order from 0 to 1. readStitching relies on this when it scales a
    // part into its own interval.
    std::vector<GradientStop> read(const PDFObject& function, int depth = 0) const {
        require(depth <= maximumFunctionDepth && pdfNumberArray(function, "Domain", 2) == unit,
                "Unsupported shading function domain/depth.");
        // A range equal to that of the colour space changes nothing, because color() already
        // refuses components outside it.
        require(function["Range"].isNull() || hasDefaultRange(function),
                "Clamped/non-default shading function ranges require preserved appearance.");
        const auto type = function["FunctionType"].integer();
        require(type.has_value(), "Missing shading function type.");
        if (type == 2) return readExponential(function);
        if (type == 3) return readStitching(function, depth);
        throw PDFAppearanceFailure(
            "Sampled, calculator/PostScript or unknown shading functions require preserved "
            "appearance.");
    }

  private:
    // Flattens the ranges into pairs as PDF writes them: three components from 0 to 1 give 0 1 0 1
    // 0 1. The limit of 8 numbers is enough for four components.
    bool hasDefaultRange(const PDFObject& function) const {
        std::vector<double> expected;
        for (const auto& range : space.ranges)
            expected.insert(expected.end(), {range.lower, range.upper});
        return pdfNumberArray(function, "Range", 8) == expected;
    }

    // An absent C0 or C1 stands for a single number, which suits a space with one component. In a
    // space with three, color() then refuses it for its count.
    static std::vector<double> readComponents(const PDFObject& function, const char* key,
                                              double absent) {
        if (function[key].isNull()) return {absent};
        const auto components = pdfNumberArray(function, key, 4);
        require(components.has_value(), "Malformed shading function components.");
        return *components;
    }

    // Components that clamping would change are refused, not clamped: 1.2 in a range from 0 to 1
    // throws. The count is compared first, so clamped() always gets as many components as there
    // are ranges.
    SourceColor color(const std::vector<double>& components) const {
        const bool fits =
            components.size() == space.ranges.size() && space.clamped(components) == components;
        const auto color = fits ? space.color(components, 1) : std::nullopt;
        require(color.has_value(), "Unsupported shading function components.");
        return *color;
    }

    // With N equal to 1 the function is a straight blend from C0 to C1, so two stops describe it
    // fully. Another exponent would bend the blend between them.
    std::vector<GradientStop> readExponential(const PDFObject& function) const {
        require(function["N"].number() == 1,
                "Nonlinear exponential shading functions require preserved appearance.");
        const auto first = readComponents(function, "C0", 0),
                   last = readComponents(function, "C1", 1);
        return {stop(0, color(first)), stop(1, color(last))};
    }

    // Places the stops of each part between its neighbouring breaks. With Bounds [0.4] the breaks
    // are 0, 0.4 and 1, and a stop at 0.5 in the second part lands at 0.4 + 0.6 * 0.5 = 0.7.
    std::vector<GradientStop> readStitching(const PDFObject& function, int depth) const {
        const PDFObject parts = function["Functions"];
        const auto bounds = pdfNumberArray(function, "Bounds", maximumFunctions - 1);
        const auto encode = pdfNumberArray(function, "Encode", 2 * maximumFunctions);
        // Must come first in the condition below, since parts.size() - 1 would wrap around for an
        // empty array.
        const bool hasParts = parts.size() >= 1 && parts.size() <= maximumFunctions;
        require(hasParts && bounds && bounds->size() == parts.size() - 1 && encode &&
                    encode->size() == 2 * parts.size(),
                "Invalid or excessive stitching function.");
        std::vector<double> breaks = {0};
        breaks.insert(breaks.end(), bounds->begin(), bounds->end());
        breaks.push_back(1);
        // Finds neighbours that are equal or falling. Breaks must rise strictly, which also keeps
        // the bounds between 0 and 1 and gives each part a width.
        require(std::ranges::adjacent_find(breaks, std::greater_equal()) == breaks.end(),
                "Invalid or excessive stitching function.");

        std::vector<GradientStop> stops;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const double from = (*encode)[2 * i], to = (*encode)[2 * i + 1];
            // Encode 0 1 runs a part forwards and 1 0 backwards. Other pairs would show a piece of
            // the part or reach beyond it, and its stops could not simply be scaled.
            const bool isReversed = from == 1 && to == 0;
            require(parts[i].isDictionary() && (isReversed || (from == 0 && to == 1)),
                    "Non-unit stitching encodings require preserved appearance.");
            auto part = read(parts[i], depth + 1);
            // The order is turned here and the locations are mirrored below. Both are needed:
            // stops at 0 and 0.3 become 0.7 and 1, still ascending.
            if (isReversed) std::ranges::reverse(part);
            for (auto& each : part) {
                const double location = isReversed ? 1 - each.location : each.location;
                // The last stop of one part and the first of the next share a location, so a jump
                // in colour at a bound is kept.
                stops.push_back(
                    stop(breaks[i] + (breaks[i + 1] - breaks[i]) * location, each.color));
            }
            // Checked after each part, so nested functions cannot build a long list first. Sixteen
            // exponential parts give exactly 32 stops.
            require(stops.size() <= GradientPaint::maximumStops,
                    "Shading exceeds 32 editable stops.");
        }
        return stops;
    }

    const PDFImportColorSpace& space;
};

// An absent entry fails the size test and is refused, in line with PDF's default of not extending.
bool extendsBothWays(const PDFObject& extend) {
    return extend.size() == 2 && extend[0].boolean() == true && extend[1].boolean() == true;
}

void readAxis(PDFImportShading& shading, const std::vector<double>& c) {
    require(c.size() == 4, "Invalid shading coordinates.");
    shading.start = {c[0], c[1]};
    shading.end = {c[2], c[3]};
    // Points that coincide would leave the gradient without a direction.
    require(length(shading.end - shading.start) > 1e-6, "Degenerate axial gradient.");
}

// The numbers are centre and radius of the inner circle, then of the outer. Both centres must be
// equal and the inner radius 0: 50 50 0 50 50 20 gives start (50, 50) and end (70, 50).
void readCircles(PDFImportShading& shading, const std::vector<double>& c) {
    require(c.size() == 6, "Invalid shading coordinates.");
    require(c[2] == 0 && c[5] > 1e-6 && c[3] == c[0] && c[4] == c[1],
            "Off-center or annular radial shading requires preserved appearance.");
    shading.kind = GradientPaint::Kind::radial;
    shading.start = {c[0], c[1]};
    shading.end = {c[0] + c[5], c[1]};
}

}  // namespace

PDFImportShading PDFImportShading::parse(const PDFObject& dictionary, const ContentStream& content,
                                         const DocumentColors& colors) {
    const auto type = dictionary["ShadingType"].integer();
    require(type == 2 || type == 3,
            "Only axial (type 2) and concentric radial (type 3) shading is editable; "
            "meshes/function-based shading need preserved PDF appearance.");
    const PDFObject spaceObject = dictionary["ColorSpace"];
    const auto space = PDFImportColorSpace::parse(spaceObject, content, colors);
    require(space.has_value(), "The shading color space/profile is unsupported or invalid.");
    const auto name = spaceObject.name();
    // A definition written in place has no name and passes. Among names just the three device
    // spaces do, even if the space itself could be parsed.
    require(!name || name == "DeviceRGB" || name == "DeviceGray" || name == "DeviceCMYK",
            "Named shading color-space aliases are not validated by this renderer; use preserved "
            "appearance or a direct PDF color-space definition.");
    require(dictionary["Domain"].isNull() || pdfNumberArray(dictionary, "Domain", 2) == unit,
            "Non-default shading domains require preserved appearance.");
    require(extendsBothWays(dictionary["Extend"]),
            "Non-extended or one-sided shading requires preserved appearance; editable gradients "
            "currently extend at both ends.");
    require(
        dictionary["Function"].isDictionary(),
        "Function arrays and sampled/PostScript shading functions require preserved appearance.");

    PDFImportShading shading{.colorSpace = *space};
    // The temporary reader refers to *space, which lives until parse returns.
    shading.stops = FunctionReader(*space).read(dictionary["Function"]);
    const auto coordinates = pdfNumberArray(dictionary, "Coords", 6);
    require(coordinates.has_value(), "Invalid shading coordinates.");
    // The type decides how many coordinates are required: 4 for axial, 6 for radial.
    type == 2 ? readAxis(shading, *coordinates) : readCircles(shading, *coordinates);

    if (!dictionary["BBox"].isNull()) {
        const auto box = pdfNumberArray(dictionary, "BBox", 4);
        // Corners must be in ascending order; a box with swapped or equal edges is refused, not
        // normalized.
        require(box && box->size() == 4 && (*box)[0] < (*box)[2] && (*box)[1] < (*box)[3],
                "Invalid shading bounding box.");
        shading.bounds = Rect::fromEdges((*box)[0], (*box)[1], (*box)[2], (*box)[3]);
    }
    return shading;
}

std::optional<GradientPaint> PDFImportShading::gradient(const Rect& box, double opacity,
                                                        const AffineTransform& placement) const {
    GradientPaint paint{.interpolation = GradientPaint::Interpolation::sourceComponents,
                        .kind = kind,
                        .start = start,
                        .end = end};
    // Copies each stop, so the opacity multiplies the alpha in the paint and the shading can be
    // used again with another.
    for (GradientStop each : stops) {
        each.color.alpha *= opacity;
        paint.stops.push_back(std::move(each));
    }
    // Blending in source components needs the a and b ranges of a Lab space. Index 0 is lightness
    // and is left out.
    if (colorSpace.space == SourceColor::Space::lab) {
        const auto &a = colorSpace.ranges[1], &b = colorSpace.ranges[2];
        paint.sourceLabRange = {{a.lower, a.upper, b.lower, b.upper}};
    }
    // Relative to the unit box the points mean their own coordinates, so this leads them from user
    // space to the object's box.
    return remappedPaint(paint, {0, 0, 1, 1}, box, placement);
}

}  // namespace zerafin
