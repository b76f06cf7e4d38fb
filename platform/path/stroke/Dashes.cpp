/*
 * Cuts contours into dashes by walking along their length and through a repeating pattern at once.
 * Path::dashed checks the pattern and gives the Dasher one contour after another, with a copy of
 * the same starting position for each. Dashes gather in one list, may span several segments, and
 * become a path in build(). A recorded dash has at least one segment, which build() relies on.
 */
#include <cmath>
#include <utility>

#include "platform/path/Segment.h"
#include "platform/path/stroke/ArcLength.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumDashCount = 200'000;

// A place in a pattern: on at even steps, off at odd ones.
class PatternPosition {
  public:
    PatternPosition(std::span<const double> lengths, double intoPattern) : lengths(lengths) {
        // With lengths 5 and 3 and 6 into the pattern, left is -1, then 2 in the gap. At exactly 0
        // the loop is skipped, so that a first dash of no length isn't lost.
        left = lengths[0] - intoPattern;
        while (left <= 0 && intoPattern > 0) left += lengths[step = (step + 1) % lengths.size()];
    }

    bool isOn() const { return step % 2 == 0; }
    void advance() { left = lengths[step = (step + 1) % lengths.size()]; }

    double left;  // until the next change

  private:
    // Only a view: the pattern has to outlive the position and its copies.
    std::span<const double> lengths;
    std::size_t step = 0;
};

// A dash without length still has a direction, for its square caps: it is the shortest line that
// shows it.
Segment speck(const Segment& segment, double t) {
    const Point place = segment.at(t);
    Point direction = segment.derivative(t);
    if (direction == Point{}) direction = segment.end() - segment.start();
    const double size = norm(direction);
    if (!(size > 0)) return Segment::line(place, place);
    // The length is 2^-40 of the larger coordinate, so that adding it to the place isn't rounded
    // away: at (1024, 0) it is 2^-30.
    const double far = std::max({std::abs(place.x), std::abs(place.y), size * 0x1p-60});
    return Segment::line(place, place + direction * (0x1p-40 * far / size));
}

class Dasher {
  public:
    void add(std::span<const Segment> contour, bool isClosed, PatternPosition position) {
        const std::size_t first = dashes.size();
        const bool beganOn = position.isOn();
        std::vector<Segment> dash;
        for (const Segment& segment : contour) {
            const ArcLength distances(segment);
            double from = 0, passed = 0;
            // On a segment 10 long, 4 on and 4 off change at 4 and 8. The dash from 8 takes the
            // last 2, and 2 are left for the next segment. A change right at the end waits for the
            // next segment, with nothing left.
            while (passed + position.left < distances.total()) {
                passed += position.left;
                const double to = distances.parameterAt(passed);
                if (position.isOn()) {
                    // A change at the very start of a segment adds no part. A speck is needed only
                    // if the dash has nothing from earlier segments.
                    if (to > from)
                        dash.push_back(segment.part(from, to));
                    else if (dash.empty())
                        dash.push_back(speck(segment, to));
                    if (dashes.size() == maximumDashCount) throw PathTooComplex();
                    dashes.push_back({std::exchange(dash, {}), false});
                }
                from = to;
                position.advance();
            }
            position.left -= distances.total() - passed;
            if (position.isOn() && from < 1) dash.push_back(segment.part(from, 1));
        }
        if (dash.empty()) return;
        // On a closed contour 40 long, 10 on and 5 off give 0 to 10, 15 to 25 and 30 to 40. The
        // last is put before the first, as one dash from 30 round to 10.
        if (isClosed && beganOn && dashes.size() > first) {
            // The first dash goes on from the last.
            std::vector<Segment>& rest = dashes[first].segments;
            rest.insert(rest.begin(), dash.begin(), dash.end());
        } else {
            // When the contour is closed and began on, no dash was recorded, so the pattern never
            // switched off and the outline stays closed.
            dashes.push_back({std::move(dash), isClosed && beganOn});
        }
    }

    Path build() const {
        PathBuilder builder;
        for (const Dash& dash : dashes) {
            builder.move(dash.segments[0].start());
            for (const Segment& segment : dash.segments) {
                const bool closesItself = dash.isClosed && &segment == &dash.segments.back();
                // close() draws this line itself.
                if (segment.isLine && closesItself)
                    continue;
                else if (segment.isLine)
                    builder.line(segment.end());
                else
                    builder.cubic(segment.points[1], segment.points[2], segment.points[3]);
            }
            if (dash.isClosed) builder.close();
        }
        return builder.build();
    }

  private:
    struct Dash {
        std::vector<Segment> segments;
        bool isClosed;
    };

    std::vector<Dash> dashes;
};

}  // namespace

Path Path::dashed(double phase, std::span<const double> lengths) const {
    std::vector<double> pattern(lengths.begin(), lengths.end());
    // An odd pattern is doubled so that dashes stay at even steps: 3 becomes 3, 3.
    if (pattern.size() % 2 != 0) pattern.insert(pattern.end(), lengths.begin(), lengths.end());
    double period = 0, gaps = 0;
    for (std::size_t i = 0; i < pattern.size(); i++) {
        // NAN makes the period fail the check below for negative lengths. Without gaps, or with an
        // empty pattern, the path is returned as it is.
        period += pattern[i] >= 0 ? pattern[i] : NAN;
        if (i % 2 != 0) gaps += pattern[i];
    }
    if (!(gaps > 0) || !std::isfinite(period) || !std::isfinite(phase)) return *this;

    // The remainder has the sign of the phase: -2 with a period of 8 becomes 6.
    const double intoPattern = std::fmod(phase, period);
    const PatternPosition start(pattern, intoPattern < 0 ? intoPattern + period : intoPattern);
    Dasher dasher;
    forEachContour(elements(), false, [&](std::span<const Segment> contour, bool isClosed) {
        dasher.add(contour, isClosed, start);
    });
    return dasher.build();
}

}  // namespace zerafin
