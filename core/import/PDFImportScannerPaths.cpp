/*
 * Turns path operators into objects. buildPath collects points that are already in page
 * coordinates, setPendingClip notes a clip, and a painting operator ends in paintPath, which
 * fills, strokes and then applies the clip, in that order. Fill and stroke each hand
 * appendPaintedPath a function that makes their area; it checks the paint, cuts and snaps the
 * area, and gives the object to appendObject. pathUnavailable and pendingClip belong to the path
 * under construction and are cleared when it has been painted.
 */
#include <algorithm>
#include <numeric>

#include "core/import/ImportedGeometry.h"
#include "core/import/PDFImportScanner.h"
#include "platform/path/FlatContours.h"

// Paths under construction, what is painted with them, and clips. A stroke becomes the area that it
// covers, and every area is cut by the clip, so that no object needs a clip or a stroke of its own.
namespace zerafin {

namespace {

constexpr double maximumDashCycles = 10'000;
constexpr std::size_t maximumDashLengths = 128;
constexpr double maximumDashLength = 1e7;

}  // namespace

// Points are transformed as they are read, so a later change of the transform doesn't move those
// already in the path. The first letter tells the operators apart, with r standing for re.
void PDFImportScanner::buildPath(std::string_view name) {
    const char kind = name[0];
    if (kind == 'h') return path.close();
    // Stays set when a usable state is restored before the path is painted; paintPath clears it.
    if (state.unavailable) pathUnavailable = true;

    const auto numbers = popNumbers(kind == 'm' || kind == 'l' ? 2 : kind == 'c' ? 6 : 4);
    if (!numbers) return;
    const auto& n = *numbers;
    const auto point = [&](double x, double y) { return state.transform.apply(Point{x, y}); };
    if (kind == 'm') {
        path.move(point(n[0], n[1]));
        ++segments;
        return recordCoverage("path-moves", true);
    }
    if (kind == 'r') {
        // The four corners are transformed one by one, so a turned rectangle stays right. Negative
        // sizes work, too: 9 8 -7 6 re has right = 2 and top = 14, and runs from (9, 8) by (2, 8)
        // and (2, 14) to (9, 14).
        const double right = n[0] + n[2], top = n[1] + n[3];
        path.move(point(n[0], n[1]));
        path.line(point(right, n[1]));
        path.line(point(right, top));
        path.line(point(n[0], top));
        path.close();
        segments += 4;
        return recordCoverage("rectangle-paths", true);
    }
    // Lines and curves without a starting point are ignored and don't count as segments.
    const auto current = path.currentPoint();
    if (!current) return;
    ++segments;
    if (kind == 'l') {
        path.line(point(n[0], n[1]));
        return recordCoverage("line-segments", true);
    }
    if (kind == 'c') path.cubic(point(n[0], n[1]), point(n[2], n[3]), point(n[4], n[5]));
    // For v the current point is also the first control point, and for y the end point is also the
    // second. The current point is in page coordinates already and must not be transformed again.
    if (kind == 'v') path.cubic(*current, point(n[0], n[1]), point(n[2], n[3]));
    if (kind == 'y') path.cubic(point(n[0], n[1]), point(n[2], n[3]), point(n[2], n[3]));
    recordCoverage("bezier-curves", true);
}

// Only noted here, since the clip takes effect after the next painting operator.
void PDFImportScanner::setPendingClip(std::string_view name) {
    pendingClip = name == "W*" ? FillRule::evenOdd : FillRule::nonZero;
}

// A name such as n asks for neither fill nor stroke, yet still goes through paintPath, which
// applies a waiting clip.
void PDFImportScanner::paint(std::string_view name) {
    const char kind = name[0];
    if (kind == 's' || kind == 'b') path.close();
    const bool both = kind == 'B' || kind == 'b';
    paintPath(both || kind == 'f' || kind == 'F', both || kind == 'S' || kind == 's',
              name.ends_with('*'));
}

void PDFImportScanner::paintPath(bool fill, bool stroke, bool evenOdd) {
    const Path current = path.build();
    const bool canImport = currentMarkedContent().canImport;
    // Paint in a hidden scope is dropped without an issue, while a clip set there still works on
    // what follows.
    fill &= canImport;
    stroke &= canImport;

    const bool isAvailable = !state.unavailable && !pathUnavailable;
    if (!isAvailable && (fill || stroke))
        addIssue("Path paint depends on unsupported graphics state and was omitted.");
    const auto record = [this](const char* feature, bool isKept) {
        for (const char* each : {"painted-paths", feature}) recordCoverage(each, isKept);
    };
    if (fill)
        record("filled-paths",
               isAvailable && paintFill(current, evenOdd ? FillRule::evenOdd : FillRule::nonZero));
    // Comes after the fill, so that the stroke lies above it.
    if (stroke) record("stroked-paths", isAvailable && paintStroke(current));
    // With a stroke, the flat shapes are covered by it, and there is nothing to report.
    if (isAvailable && fill && !stroke && losesFlatContours(current)) record("filled-paths", false);
    // Must follow the painting: a path isn't cut by the clip that it sets itself.
    if (pendingClip) applyPendingClip(current);
    pathUnavailable = false;
    pendingClip.reset();
}

bool PDFImportScanner::paintFill(const Path& current, FillRule rule) {
    if (!state.fill.available) {
        addIssue("Fill using " + state.fill.failure + " was omitted.");
        recordOutcome("color/pattern", CoverageStatus::unsupported, state.fill.failure);
        return false;
    }
    return appendPaintedPath([&] { return current.normalized(rule); }, state.fill.color,
                             state.fill.alpha);
}

// Shapes without area are shown as thin lines, unless a stroke covers them. Nobody sees the tiny
// ones that combining shapes leaves behind.
bool PDFImportScanner::losesFlatContours(const Path& current) {
    if (!state.fill.available) return false;
    constexpr double thin = 0.01, leastLength = 1;  // on the page
    try {
        // The lines are given a little width because without area they could not intersect the
        // clip. Those outside the clip aren't missed.
        const Path lines = contoursWithoutArea(current, leastLength);
        if (lines.isEmpty() ||
            !lines.stroked({.width = thin}).intersects(state.clip, FillRule::evenOdd))
            return false;
    } catch (const PathTooComplex&) {
    }
    // Also reached when the shapes are too complex to test; they are then taken as lost.
    addIssue("A filled shape without width or height, which shows as a thin line, was omitted.");
    return true;
}

// The pen belongs to the user's coordinates, so the path is taken back there, stroked, and its
// outline transformed to the page again. If x is stretched tenfold, a vertical line of width 2 at
// x = 5 becomes an area from 40 to 60.
bool PDFImportScanner::paintStroke(const Path& current) {
    const auto userPath = (state.cap == LineCap::square ? withoutPoints(current) : current)
                              .transformed(state.transform.inverted());
    const double cycle = std::accumulate(state.dash.begin(), state.dash.end(), 0.0);
    // Bounds the work before any dash is made: a line of 200 units with a dash of 0.0001 would
    // have 2,000,000 cycles. The negated comparison also catches a quotient that isn't a number.
    const bool hasTooManyDashes = !state.dash.empty() && userPath &&
                                  !(userPath->controlPolygonLength() / cycle <= maximumDashCycles);
    if (!state.stroke.available || state.width <= 0 || hasTooManyDashes) {
        addIssue("Stroke using " + state.stroke.failure +
                 " or a device-dependent hairline was omitted.");
        recordOutcome("stroke color/pattern", CoverageStatus::unsupported, state.stroke.failure);
        return false;
    }
    if (!userPath) return false;
    const auto outline = [&] {
        const Path line =
            state.dash.empty() ? *userPath : userPath->dashed(state.phase, state.dash);
        return line.stroked({state.width, state.cap, state.join, state.miter})
            .transformed(state.transform)
            .value_or(Path());
    };
    return appendPaintedPath(outline, state.stroke.color, state.stroke.alpha);
}

// Once a clip can't be had, later paint might show where it should be hidden. The state is
// therefore refused, and paint stays off until an earlier state is restored.
void PDFImportScanner::applyPendingClip(const Path& current) {
    try {
        if (!pathUnavailable) {
            // The path's own rule is settled by normalizing, so state.clip can be read as even-odd
            // everywhere.
            state.clip =
                current.normalized(*pendingClip).intersection(state.clip, FillRule::evenOdd);
            return recordCoverage("clipping", true);
        }
    } catch (const PathTooComplex&) {
    }
    recordCoverage("clipping", false);
    refuseState(
        "An unsupported clip prevents later editable paint until graphics-state restoration.");
}

// makeArea is called only after the paint has been accepted, and inside the try block, so that a
// stroke or dash that grows too complex is reported here like a fill.
bool PDFImportScanner::appendPaintedPath(const std::function<Path()>& makeArea, SourceColor color,
                                         double alpha) {
    color.alpha *= alpha;
    if (!checkPaintContext(color.space, color.iccProfile, color.alpha)) return false;

    std::optional<CompoundPath> compound;
    try {
        const Path visible =
            snappedToWholeNumbers(makeArea().intersection(state.clip, FillRule::evenOdd));
        // Paint that the clip removes completely counts as kept, as there is nothing to see.
        if (visible.isEmpty()) return true;
        // At the object limit compound stays empty, which leads to the issue below.
        if (objects.size() < maximumObjects) compound = CompoundPath::fromPath(visible);
    } catch (const PathTooComplex&) {
    }
    if (!compound) {
        addIssue("A painted path exceeds supported contour/anchor limits or is degenerate.");
        return false;
    }

    color.previewEncoding = groupPreview;
    // Read before the colour is moved into the object, because the outcome still needs it.
    const SourceColor::Space space = color.space;
    DrawingObject object = importedObject(std::move(*compound), std::move(color), state.blendMode);
    if (!object.isValid()) {
        addIssue("A path cannot be represented as valid editable geometry.");
        return false;
    }
    if (!appendObject(std::move(object))) return false;
    if (state.blendMode != ArtworkBlendMode::normal) recordCoverage("blend-modes", true);
    recordOutcome(
        "solid color",
        space == SourceColor::Space::lab ? CoverageStatus::partial : CoverageStatus::supported,
        "Editable " + std::string(title(space)) + " components/profile and paint alpha retained.");
    return true;
}

void PDFImportScanner::setLineStyle(std::string_view name) {
    const auto numbers = popNumbers(1);
    if (!numbers) return;
    const double value = (*numbers)[0];
    // Other values, such as 1.5 or 3, leave the cap or join as it was and record nothing.
    const bool isStyle = value == 0 || value == 1 || value == 2;
    // Taken as it comes: paintStroke refuses widths of zero or less.
    if (name == "w")
        state.width = value;
    else if (name == "J" && isStyle)
        state.cap = lineCap(static_cast<int>(value));
    else if (name == "j" && isStyle)
        state.join = lineJoin(static_cast<int>(value));
    else if (name == "M" && value >= 1)
        state.miter = value;
    else
        return;
    recordCoverage("stroke-style", true);
}

void PDFImportScanner::setDash(std::string_view) {
    // The phase is the last operand and has to be popped before the array.
    const auto phase = popNumbers(1);
    if (!phase) return;
    const auto refuse = [this](const char* issue) {
        recordCoverage("stroke-style", false);
        refuseState(issue);
    };
    const PDFObject array = scanner->popArray();
    if (!array.isArray() || array.size() > maximumDashLengths)
        return refuse("Unsupported dash array.");
    std::vector<double> lengths;
    for (std::size_t i = 0; i < array.size(); ++i) {
        const auto length = array[i].number();
        // The negation refuses lengths that aren't numbers, along with negative and huge ones.
        if (!length || !(*length >= 0 && *length <= maximumDashLength))
            return refuse("Invalid dash lengths.");
        lengths.push_back(*length);
    }
    // Such a dash would make the cycle zero, and paintStroke divides by it. An empty array is fine
    // and means a solid line.
    if (!lengths.empty() && std::ranges::all_of(lengths, [](double length) { return length == 0; }))
        return refuse("Zero-length dash array.");
    // Pattern and phase are set together, after the last check, so that a refused array leaves
    // neither half changed.
    state.dash = std::move(lengths);
    state.phase = (*phase)[0];
    recordCoverage("stroke-style", true);
}

}  // namespace zerafin
