#pragma once

#include <optional>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "core/color/SourceColor.h"
#include "platform/base/ClosedRange.h"
#include "platform/base/Geometry.h"
#include "platform/base/SharedList.h"
#include "platform/base/UUID.h"
#include "platform/json/Coding.h"

namespace zerafin {

struct GradientStop {
    static constexpr ClosedRange<double> midpointRange{0.01, 0.99};

    UUID id;
    double location = 0;  // 0 at the start of the gradient, 1 at its end
    SourceColor color;
    double midpoint = 0.5;  // where, on the way to the next stop, both colours weigh the same

    static constexpr auto fields() {
        return std::tuple{json::field("id", &GradientStop::id),
                          json::field("location", &GradientStop::location),
                          json::field("color", &GradientStop::color),
                          json::fieldWithDefault("midpoint", &GradientStop::midpoint)};
    }
    bool operator==(const GradientStop&) const = default;
};

// A gradient in the unit box of the painted object: (0, 0) is the least corner of its bounds, (1,
// 1) the greatest.
struct GradientPaint {
    enum class Kind { linear, radial };
    enum class Interpolation { okLab, sourceComponents };

    static constexpr int maximumStops = 32;

    Interpolation interpolation = Interpolation::okLab;
    double radialAspect = 1;  // the vertical radius for a horizontal one of 1
    // aMin, aMax, bMin, bMax of Lab stops that are mixed in source components; ±100 when absent.
    std::optional<std::vector<double>> sourceLabRange;
    Kind kind = Kind::linear;
    Point start;                     // the centre of a radial gradient
    Point end;                       // on the ellipse of location 1
    SharedList<GradientStop> stops;  // in the order of their locations

    static GradientPaint linear(Point end, SharedList<GradientStop> stops, Point start = {0, 0.5});
    static GradientPaint radial(Point end, SharedList<GradientStop> stops,
                                Point start = {0.5, 0.5});
    // What a first gradient looks like: from the colour to white, with new stop ids.
    static GradientPaint initial(Kind, const SourceColor&);

    bool isValid() const;

    // A point of the unit box in the coordinates of the object's bounds.
    static Point localPoint(Point, const Rect& bounds);
    // The location of a point of the unit box, below 0 before the start and above 1 beyond the end.
    double parameter(Point) const;

    // The edited gradient, or nothing when the edit is refused. Points are those of the unit box.
    // The centre of a radial gradient takes its end along.
    std::optional<GradientPaint> movingGeometryHandle(bool start, Point to) const;
    std::optional<GradientPaint> settingMidpoint(const UUID& afterStop, double to) const;
    std::optional<GradientPaint> movingStop(const UUID& id, double to) const;

    static constexpr auto fields() {
        return std::tuple{json::field("kind", &GradientPaint::kind),
                          json::field("start", &GradientPaint::start),
                          json::field("end", &GradientPaint::end),
                          json::field("stops", &GradientPaint::stops),
                          json::fieldWithDefault("interpolation", &GradientPaint::interpolation),
                          json::fieldWithDefault("radialAspect", &GradientPaint::radialAspect),
                          json::fieldWithDefault("sourceLabRange", &GradientPaint::sourceLabRange)};
    }
    bool operator==(const GradientPaint&) const = default;
};

inline constexpr std::pair<GradientPaint::Kind, std::string_view> gradientKindTexts[] = {
    {GradientPaint::Kind::linear, "linear"},
    {GradientPaint::Kind::radial, "radial"},
};
constexpr const auto& enumTexts(GradientPaint::Kind) {
    return gradientKindTexts;
}

inline constexpr std::pair<GradientPaint::Interpolation, std::string_view>
    gradientInterpolationTexts[] = {
        {GradientPaint::Interpolation::okLab, "oklab"},
        {GradientPaint::Interpolation::sourceComponents, "source-components"},
};
constexpr const auto& enumTexts(GradientPaint::Interpolation) {
    return gradientInterpolationTexts;
}

std::string_view title(GradientPaint::Interpolation);

// Invalid gradients are neither written nor read: both throw NativeDocumentError::invalidContent.
void encode(json::Writer&, const GradientStop&);
void decode(const json::Value&, GradientStop&);
void encode(json::Writer&, const GradientPaint&);
void decode(const json::Value&, GradientPaint&);

// What can be dragged on the canvas while a gradient is edited.
struct GradientHandle {
    enum Kind { stop, midpoint, start, end };

    Kind kind;
    UUID stopID{};  // of the stop, or of the one before the midpoint

    bool operator==(const GradientHandle&) const = default;
};

}  // namespace zerafin
