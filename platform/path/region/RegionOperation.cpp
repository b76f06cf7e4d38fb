/*
 * Combines two paths, or cleans up one, and writes the outline as path elements. Contours are
 * collected by operand, the first before the second, and several steps rely on that order to tell
 * the two apart. A run then removes overlaps within each operand if the fill rule is nonzero,
 * sorts contours into groups, and settles each group either by taking it over or by selecting its
 * region. What comes out gathers in one list, is put back into the order of the input and written.
 * An object is good for one run, since the contours are moved out of it.
 */
#include "platform/path/region/RegionOperation.h"

#include <numeric>

#include "platform/path/region/BoxPairs.h"
#include "platform/path/region/Crop.h"
#include "platform/path/region/SelectedRegion.h"
#include "platform/path/region/UniteByHalves.h"

namespace zerafin::region {

namespace {

// Most paths hold many contours that have nothing to do with each other, and most clips leave a
// shape whole or remove it. So contours are sorted into groups whose boxes overlap, a group is
// reduced to what matters, and only what is left is worked out curve by curve.
class RegionOperation {
  public:
    RegionOperation(Operation operation, FillRule rule) : operation(operation), rule(rule) {}

    void addOperand(const Operand& path, int operand) {
        isNormalized[operand] = path.isNormalized;
        // What lies outside the first operand's box can't matter to an intersection or a
        // subtraction. The box is taken from the contours collected so far, so the first operand
        // has to be added first.
        const bool isLimited = operand == 1 && operation != Operation::unite;
        const Rect limit = isLimited ? boxOf(contours) : Rect::null();
        for (auto rest = path.elements; !rest.empty();) {
            const auto contour = firstContour(rest);
            rest = rest.subspan(contour.size());
            if (contour.size() == 1) continue;  // a lone move
            if (isLimited && !touches(contour, limit)) continue;
            forEachContour(contour, true, [&](std::span<const Segment> sides, bool) {
                addContour(sides, operand);
            });
        }
    }

    void addContour(std::span<const Segment> segments, int operand) {
        Rect box = Rect::null();
        for (const Segment& segment : segments) {
            // One point that can't be measured makes run() return an empty outline. The check
            // comes before the early return below, so contours without area count too.
            for (const Point& p : segment.points) isUsable &= isMeasurable(p);
            box = box.united(segment.controlPointBox());
        }
        if (box.width == 0 || box.height == 0) return;  // no area
        // Relative to the contour's own size, so small shapes keep their detail beside large ones.
        const double tolerance = relativeTolerance * std::max(box.width, box.height);
        std::vector<Segment> sides;
        sides.reserve(segments.size());
        for (const Segment& segment : segments) {
            const Segment side = segment.straightened(tolerance);
            // Lines without length are dropped, but a curve that ends where it starts may be a
            // loop and stays.
            if (!side.isLine || side.start() != side.end()) sides.push_back(side);
        }
        if (!sides.empty())
            contours.push_back({std::move(sides), box, operand, int(contours.size())});
    }

    std::vector<PathElement> run(Windings windings, PathBudget* given) {
        if (contours.empty() || !isUsable) return {};
        // Has to be found out before removeLayers() replaces the contours.
        isClockwise = runsClockwise(contours);
        PathBudget own = ordinaryBudget();
        PathBudget& work = given ? *given : own;
        if (rule == FillRule::nonZero) removeLayers(windings, work);
        for (std::vector<Contour>& group : groups(work)) settle(std::move(group), work);
        return elements();
    }

  private:
    PathBudget ordinaryBudget() const {
        std::size_t segmentCount = 0;
        for (const Contour& contour : contours) segmentCount += contour.segments.size();
        // With 1000 segments this comes to 208,000,000 units of work.
        return PathBudget(200'000'000 + 8000 * long(segmentCount));
    }

    void removeLayers(Windings windings, PathBudget& work) {
        // Contours of the second operand follow those of the first without a gap, so one search
        // finds the border.
        const auto second = std::find_if(contours.begin(), contours.end(),
                                         [](const Contour& c) { return c.operand == 1; });
        std::vector<Contour> parts[2];
        std::move(contours.begin(), second, std::back_inserter(parts[0]));
        std::move(second, contours.end(), std::back_inserter(parts[1]));
        contours.clear();
        for (const int operand : {0, 1}) {
            std::vector<Contour>& part = parts[operand];
            if (!isNormalized[operand] && !part.empty()) {
                // Each operand is worked out as if it were the only one, under the number 0. It
                // gets its own number back below, also when no union is returned and the operand
                // doesn't count as normalized.
                for (Contour& contour : part) contour.operand = 0;
                if (auto united = uniteByHalves(part, runsClockwise(part), windings, work)) {
                    part = std::move(*united);
                    isNormalized[operand] = true;
                }
                for (Contour& contour : part) contour.operand = operand;
            }
            std::ranges::move(part, std::back_inserter(contours));
        }
    }

    std::vector<std::vector<Contour>> groups(PathBudget& work) {
        const Point direction = mainDirection(contours);
        std::vector<Box> boxes;
        for (const Contour& contour : contours) {
            // Neighbours may be apart by a rounding error.
            const Box box = contour.boxAlong(direction);
            const double farthest = std::max(
                {std::abs(box.left), std::abs(box.right), std::abs(box.low), std::abs(box.high)});
            // The first term covers the simplification of the sides, the second the rounding of
            // coordinates far from the origin: it is at least 16 times the spacing of doubles
            // there.
            const double margin =
                4 * relativeTolerance * std::max(box.right - box.left, box.high - box.low) +
                std::ldexp(farthest, -48);
            boxes.push_back(
                {box.left - margin, box.low - margin, box.right + margin, box.high + margin});
        }
        std::vector<int> leader(contours.size());
        std::iota(leader.begin(), leader.end(), 0);
        // Follows the leaders up to the one that leads itself, and shortens the way for later
        // searches as it goes.
        const auto find = [&](int i) {
            while (leader[i] != i) i = leader[i] = leader[leader[i]];
            return i;
        };
        forEachOverlap(boxes, [&](int i, int j) {
            work.spend(1);
            const int a = find(i), b = find(j);
            // The lesser index leads, so a group's leader is its first contour.
            leader[std::max(a, b)] = std::min(a, b);
        });
        std::vector<std::vector<Contour>> result;
        std::vector<int> place(contours.size(), -1);
        // Going through the contours in order keeps the first operand before the second in every
        // group, as settle() and reduced() expect.
        for (int i = 0; i < int(contours.size()); i++) {
            int& group = place[find(i)];
            if (group < 0) {
                group = int(result.size());
                result.emplace_back();
            }
            result[group].push_back(std::move(contours[i]));
        }
        return result;
    }

    void settle(std::vector<Contour> group, PathBudget& work) {
        Selection selection{operation, rule};
        if (operation == Operation::intersect || operation == Operation::subtract)
            group = reduced(std::move(group), selection);
        if (group.empty()) return;

        // The operands are in order, so the same one at the front and the back means that there is
        // no other. If its contours are normalized, or there is a single convex one, no curves
        // have to be cut.
        const int operand = group.front().operand;
        const bool isSettled =
            group.back().operand == operand &&
            (isNormalized[operand] || (group.size() == 1 && group[0].isConvex()));
        if (isSettled) {
            // Asks whether a place inside this operand alone belongs to the result. Contours that
            // reduced() took out still count through the selection's background.
            if (!selection({operand == 0, operand == 1})) return;
            // Decided once for the group, so that holes keep running against their outer contour.
            const bool reverse = runsClockwise(group) != isClockwise;
            for (Contour& contour : group) add(std::move(contour), reverse);
        } else {
            for (Contour& contour : selectRegion(group, selection, work).contours)
                add(std::move(contour), isClockwise);
        }
    }

    // Results run the way of the shapes that they come from.
    static bool runsClockwise(const std::vector<Contour>& group) {
        // The first operand comes before the second whatever the sizes: a box area of 5 there
        // beats 50 in the second. Within an operand the largest box wins, as an outer contour is
        // larger than its holes. The group must not be empty.
        const Contour& largest =
            *std::max_element(group.begin(), group.end(), [](const Contour& a, const Contour& b) {
                return std::pair(-a.operand, a.box.width * a.box.height) <
                       std::pair(-b.operand, b.box.width * b.box.height);
            });
        return largest.doubledArea() < 0;
    }

    bool touches(std::span<const PathElement> contour, const Rect& box) {
        double left = INFINITY, right = -INFINITY, low = INFINITY, high = -INFINITY;
        // A cubic lies within its control points, so their box may keep a contour that isn't
        // needed but drops none that reaches the limit. The points are checked here as well,
        // because a skipped contour never gets to addContour().
        for (const PathElement& element : contour) {
            for (int i = 0; i < element.pointCount(); i++) {
                const Point p = element.points[i];
                isUsable &= isMeasurable(p);
                left = std::min(left, p.x);
                right = std::max(right, p.x);
                low = std::min(low, p.y);
                high = std::max(high, p.y);
            }
        }
        return left <= box.maxX() && right >= box.minX() && low <= box.maxY() && high >= box.minY();
    }

    // An intersection lies in both boxes, and a subtraction in the first: the rest is cropped, and
    // what only surrounds the others is left to the selection.
    std::vector<Contour> reduced(std::vector<Contour> group, Selection& selection) {
        const auto second = std::find_if(group.begin(), group.end(),
                                         [](const Contour& c) { return c.operand == 1; });
        const std::span<Contour> first(group.begin(), second), others(second, group.end());
        // Without a first operand nothing is left of an intersection or a subtraction, and without
        // a second one nothing of an intersection.
        if (first.empty() || (others.empty() && operation == Operation::intersect)) return {};
        Rect area = boxOf(first);
        if (operation == Operation::intersect) area = area.intersected(boxOf(others));
        if (area.isEmpty())
            return operation == Operation::intersect ? std::vector<Contour>{} : std::move(group);

        std::vector<Contour> result;
        for (Contour& contour : group) {
            // A subtraction keeps the first operand's contours as they are, since they make up the
            // result; only what is taken away gets cropped.
            if (operation == Operation::subtract && contour.operand == 0) {
                result.push_back(std::move(contour));
                continue;
            }
            CroppedContour cropped = crop(contour, area);
            if (cropped.comesNear)
                result.push_back(std::move(cropped.contour));
            else if (!cropped.contour.segments.empty())
                selection.background[contour.operand] +=
                    cropped.contour.windingAround({area.midX(), area.midY()});
        }
        return result;
    }

    void add(Contour contour, bool reverse) {
        if (reverse) contour.segments = reversed(contour.segments);
        outline.push_back(std::move(contour));
    }

    std::vector<PathElement> elements() {
        // Groups are settled one after the other, which mixes up the order of the input; the index
        // restores it. Contours with the same index stay in the order in which they were added.
        std::stable_sort(outline.begin(), outline.end(),
                         [](const Contour& a, const Contour& b) { return a.index < b.index; });
        std::vector<PathElement> result;
        for (const Contour& contour : outline) {
            // Each contour in the outline must have at least one segment.
            result.push_back({PathElement::move, {contour.segments[0].start()}});
            for (const Segment& segment : contour.segments) {
                const Point(&p)[4] = segment.points;
                if (!segment.isLine)
                    result.push_back({PathElement::cubic, {p[1], p[2], p[3]}});
                else if (&segment != &contour.segments.back())
                    result.push_back({PathElement::line, {p[3]}});
            }
            result.push_back({PathElement::close, {}});
        }
        return result;
    }

    Operation operation;
    FillRule rule;
    // By operand. Set from the input, or once removeLayers() has succeeded.
    bool isNormalized[2] = {};
    bool isUsable = true;      // all coordinates
    bool isClockwise = false;  // the way of the result's outer contours
    std::vector<Contour> contours;
    std::vector<Contour> outline;
};

}  // namespace

std::vector<PathElement> regionOutline(const Operand& first, const Operand& second,
                                       Operation operation, FillRule rule, PathBudget* budget) {
    RegionOperation region(operation, rule);
    region.addOperand(first, 0);
    region.addOperand(second, 1);
    return region.run(Windings::summed, budget);
}

// All pieces go in as one operand that isn't marked as normalized, so under the nonzero rule run()
// unites them first, here with separate windings instead of summed ones.
std::vector<PathElement> coveredOutline(std::span<const std::vector<Segment>> pieces,
                                        PathBudget* budget) {
    RegionOperation region(Operation::normalize, FillRule::nonZero);
    for (const std::vector<Segment>& piece : pieces) region.addContour(piece, 0);
    return region.run(Windings::separate, budget);
}

}  // namespace zerafin::region
