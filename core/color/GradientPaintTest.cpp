/*
 * Tests the limits of a valid gradient, its JSON form, the location of points and the edits that
 * move handles, midpoints and stops. Stops get small numbers as ids, so that the tests can name a
 * stop by its number and order() can list the numbers after an edit. Refused edits appear as an
 * empty result.
 */
#include "core/color/GradientPaint.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "core/base/NativeDocumentError.h"

namespace zerafin {

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

// The number goes into the last byte, where order() reads it back; it has to fit into 0 to 255.
UUID id(int number) {
    UUID result;
    result.bytes[15] = static_cast<std::uint8_t>(number);
    return result;
}

// Ids count from 1 in the order given, and the locations aren't sorted, so that invalid orders can
// be made as well.
SharedList<GradientStop> stopsAt(std::vector<double> locations) {
    std::vector<GradientStop> stops;
    for (const double location : locations)
        stops.push_back(
            {id(static_cast<int>(stops.size()) + 1), location, SourceColor::rgb(1, 0, 0)});
    return stops;
}

GradientPaint linear() {
    return GradientPaint::linear({1, 0.5}, stopsAt({0, 1}));
}
GradientPaint radial() {
    return GradientPaint::radial({1, 0.5}, stopsAt({0, 1}));
}

// Empty for a refused edit, which can't be mistaken for a gradient, as a valid one has at least
// two stops.
std::vector<int> order(const std::optional<GradientPaint>& gradient) {
    std::vector<int> numbers;
    if (gradient)
        for (const auto& stop : gradient->stops) numbers.push_back(stop.id.bytes[15]);
    return numbers;
}

}  // namespace

TEST(GradientPaint, validityHasExactLimits) {
    using Edit = std::function<void(GradientPaint&)>;
    // Many cases come in pairs, with a value on the limit that passes and one just beyond it that
    // fails.
    const struct {
        const char* name;
        bool isValid;
        Edit edit;
    } cases[] = {
        {"as made", true, [](auto&) {}},
        {"32 stops", true, [](auto& g) { g.stops = stopsAt(std::vector<double>(32, 0.5)); }},
        {"33 stops", false, [](auto& g) { g.stops = stopsAt(std::vector<double>(33, 0.5)); }},
        {"1 stop", false, [](auto& g) { g.stops = stopsAt({0}); }},
        {"the same id twice", false, [](auto& g) { g.stops.edit()[1].id = id(1); }},
        {"no length", false, [](auto& g) { g.end = g.start; }},
        {"least length", true,
         [](auto& g) {
             // Starting at 0 keeps the length at exactly 1e-6; a difference of larger coordinates
             // could be rounded to less.
             g.start = {0, 0}, g.end = {1e-6, 0};
         }},
        {"flat ellipse", true, [](auto& g) { g.radialAspect = 1e-6; }},
        {"no ellipse, though linear", false, [](auto& g) { g.radialAspect = 0; }},
        {"far away", true,
         [](auto& g) {
             // Both coordinates lie on the limit of 1000, which holds for either sign.
             g.end = {-1000, 1000};
         }},
        {"too far away", false,
         [](auto& g) {
             g.end = {1000.001, 0};
         }},
        {"nowhere", false,
         [](auto& g) {
             // NaN has to fail, though it is neither below nor above a limit.
             g.end = {nan, 0};
         }},
        {"Lab range", true,
         [](auto& g) {
             g.sourceLabRange = {-100, 100, -1000, 1000};
         }},
        {"short Lab range", false,
         [](auto& g) {
             g.sourceLabRange = {-100, 100, -100};
         }},
        {"empty Lab range", false,
         [](auto& g) {
             // The bounds of b are equal, which leaves no range between them.
             g.sourceLabRange = {-100, 100, 100, 100};
         }},
        {"hard edge", true,
         [](auto& g) {
             // Negative zero equals 0, so it is neither out of range nor out of order. The two
             // stops at 0.5 form the hard edge.
             g.stops = stopsAt({-0.0, 0.5, 0.5, 1});
         }},
        {"out of order", false,
         [](auto& g) {
             g.stops = stopsAt({0, 0.6, 0.4, 1});
         }},
        {"beyond the end", false,
         [](auto& g) {
             g.stops = stopsAt({0, 1.0000001});
         }},
        {"greatest midpoint", true, [](auto& g) { g.stops.edit()[0].midpoint = 0.99; }},
        {"bad midpoint of the last stop", false,
         [](auto& g) { g.stops.edit()[1].midpoint = 0.995; }},
        {"no colour", false,
         [](auto& g) {
             // An sRGB colour needs three components.
             g.stops.edit()[1].color.components = {1, 0};
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // A new gradient for each case, so that the edits don't add up.
        auto gradient = linear();
        c.edit(gradient);
        EXPECT_EQ(gradient.isValid(), c.isValid);
        // The same rules guard the JSON form: a valid gradient survives writing and reading, an
        // invalid one can't even be written.
        if (c.isValid)
            EXPECT_EQ(json::read<GradientPaint>(json::write(gradient)), gradient);
        else
            EXPECT_THROW(json::write(gradient), NativeDocumentError);
    }
    EXPECT_TRUE(
        GradientPaint::initial(GradientPaint::Kind::radial, SourceColor::legacyInk).isValid());
}

TEST(GradientPaint, writesOnlyWhatDiffersFromTheUsual) {
    // The first stop has the usual midpoint of 0.5, which is left out; the second has 0.25, which
    // is written.
    const std::string stop1 =
        R"({"id":"00000000-0000-0000-0000-000000000001","location":0,"color":{"space":"srgb","alpha":1,"red":1,"green":0,"blue":0}})";
    const std::string stop2 =
        R"({"id":"00000000-0000-0000-0000-000000000002","location":1,"color":{"space":"srgb","alpha":1,"red":1,"green":0,"blue":0},"midpoint":0.25})";
    const std::string start =
        R"({"kind":"linear","start":[0,0.5],"end":[1,0.5],"stops":[)" + stop1 + "," + stop2 + "]";

    auto gradient = linear();
    gradient.stops.edit()[1].midpoint = 0.25;
    EXPECT_EQ(json::write(gradient), start + "}");
    // The usual value may also be spelled out, and reads as the same gradient.
    EXPECT_EQ(json::read<GradientPaint>(start + R"(,"interpolation":"oklab"})"), gradient);

    gradient.interpolation = GradientPaint::Interpolation::sourceComponents;
    gradient.radialAspect = 2;
    gradient.sourceLabRange = {-1, 1, -2, 2};
    EXPECT_EQ(
        json::write(gradient),
        start +
            R"(,"interpolation":"source-components","radialAspect":2,"sourceLabRange":[-1,1,-2,2]})");

    // Null and unknown texts already fail while the fields are decoded, with DecodingError.
    for (const char* wrong :
         {R"(,"radialAspect":null})", R"(,"sourceLabRange":null})", R"(,"interpolation":"rgb"})"})
        EXPECT_THROW(json::read<GradientPaint>(start + wrong), json::DecodingError) << wrong;
    // These values decode well and are refused only by isValid afterwards, hence the other
    // exception.
    for (const char* invalid : {R"(,"radialAspect":0})", R"(,"sourceLabRange":[1,1,0,1]})"})
        EXPECT_THROW(json::read<GradientPaint>(start + invalid), NativeDocumentError) << invalid;
}

TEST(GradientPaint, findsPlacesAlongTheGradient) {
    // x is 10 + 100 * 0.5 = 60, and y is 20 + 50 * 0.5 = 45.
    EXPECT_EQ(GradientPaint::localPoint({0.5, 0.5}, {10, 20, 100, 50}), (Point{60, 45}));
    // With a negative width the least corner is at 110 - 100 = 10, and (0, 0) still has to land
    // there.
    EXPECT_EQ(GradientPaint::localPoint({0, 0}, {110, 20, -100, 50}), (Point{10, 20}));

    auto flat = radial();
    // The horizontal radius is 0.5, from the centre to (1, 0.5), so the vertical one is 0.25. That
    // puts (0.5, 0.75) on the ellipse of location 1.
    flat.radialAspect = 0.5;
    const struct {
        GradientPaint gradient;
        Point point;
        double parameter;
    } cases[] = {
        {linear(), {0.25, 0.9}, 0.25}, {linear(), {1.5, 0.5}, 1.5}, {linear(), {-1, 0}, -1},
        {flat, {0.5, 0.75}, 1},        {flat, {0.75, 0.5}, 0.5},    {flat, {0.5, 0.5}, 0},
    };
    // Exact comparison works because the results of these cases have no rounding error.
    for (const auto& c : cases) EXPECT_EQ(c.gradient.parameter(c.point), c.parameter);
}

TEST(GradientPaint, handlesMoveUnlessTheResultIsInvalid) {
    const auto movedCentre = radial().movingGeometryHandle(true, {0.75, 0.5});
    ASSERT_TRUE(movedCentre);
    EXPECT_EQ(movedCentre->start, (Point{0.75, 0.5}));
    // The centre moved by 0.25 and took the end along, out of the unit box, which is allowed. In a
    // linear gradient the end stays, as the next check shows.
    EXPECT_EQ(movedCentre->end, (Point{1.25, 0.5}));
    EXPECT_EQ(linear().movingGeometryHandle(true, {0.25, 0})->end, linear().end);
    EXPECT_EQ(radial().movingGeometryHandle(false, {0, 0})->start, radial().start);
    // The end on top of the start leaves no length, and 1200 is beyond the greatest coordinate.
    EXPECT_FALSE(linear().movingGeometryHandle(false, linear().start));
    EXPECT_FALSE(linear().movingGeometryHandle(true, {1200, 0}));

    const auto hardEdge = GradientPaint::linear({1, 0.5}, stopsAt({0, 0.5, 0.5, 1}));
    EXPECT_EQ(hardEdge.settingMidpoint(id(1), 0.99)->stops[0].midpoint, 0.99);
    // In order: a midpoint above 0.99, one that is no number, a stop whose successor shares its
    // location, the last stop, and an id that doesn't exist.
    for (const auto& [stop, midpoint] : {std::pair{1, 1.0}, {1, nan}, {2, 0.3}, {4, 0.3}, {9, 0.3}})
        EXPECT_FALSE(hardEdge.settingMidpoint(id(stop), midpoint)) << stop << " " << midpoint;
}

TEST(GradientPaint, movedStopsKeepTheirSide) {
    const auto gradient = GradientPaint::linear({1, 0.5}, stopsAt({0, 0.5, 1}));
    // Dropped on stop 2 at 0.5, stop 3 stays after it and stop 1 before it. Moved further, a stop
    // passes its neighbour: stop 1 at 0.75 follows stop 2. The empty orders are refusals, for a
    // location beyond 1, for NaN and for an unknown id.
    const struct {
        int stop;
        double location;
        std::vector<int> order;
    } cases[] = {
        {3, 0.5, {1, 2, 3}}, {1, 0.5, {1, 2, 3}}, {1, 0.75, {2, 1, 3}}, {3, 0, {1, 3, 2}},
        {2, 1.01, {}},       {2, nan, {}},        {9, 0.5, {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(order(gradient.movingStop(id(c.stop), c.location)), c.order)
            << c.stop << " to " << c.location;
    // The edits worked on copies, so the gradient itself still has its first order.
    EXPECT_EQ(order(gradient), (std::vector{1, 2, 3}));
}

}  // namespace zerafin
