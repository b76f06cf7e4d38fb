#pragma once

#include <optional>
#include <vector>

#include "platform/path/Segment.h"

namespace zerafin::region {

// The distance between two curves that run along each other, measured across the direction that
// they keep to. It changes smoothly, however near they are, so that a few looks at it tell what
// chords show only after thousands of cuts: where they cross.
class CurveGap {
  public:
    // The same place along both curves.
    struct Place {
        double t, u;   // parameters of the first and the second curve
        double gap;    // the second curve's distance to the left of the first one, as that runs
        double slope;  // what the gap gains for each unit of t
    };

    // Nothing when the curves turn away from a common direction, or are nowhere side by side.
    static std::optional<CurveGap> between(const Segment& first, const Segment& second);

    // The places at either end of the stretch that they have in common.
    Place start() const { return from; }
    Place end() const { return to; }
    Place at(double t) const;
    // The gap at the start or the end if the curves ran straight, from their own ends there to the
    // next place where they are cut, or to their other ends.
    double betweenChords(const Place&, const Place& next) const;
    // Where the curves change sides, as the first one runs. Being apart by less than the tolerance
    // is being on no side. Nothing when the gap changes too wildly to tell, as it may near cusps.
    std::optional<std::vector<Place>> crossings(double tolerance);

  private:
    CurveGap(const Segment& first, const Segment& second, Point direction)
        : first(first), second(second), direction(direction) {}

    Place place(double t, double u) const;  // u as the directed curve has it
    void search(const Place&, const Place&);
    void passStretch(const Place&, const Place&, double least, double greatest);
    Place crossing(Place, Place) const;

    Segment first, second;  // both along the direction
    bool isSecondReversed = false;
    Point direction;
    Place from, to;

    // Of the search.
    int stepsLeft = 0;
    double tolerance = 0;
    int side = 0;
    Place sideEnd;  // up to where the curves were surely on that side
    std::vector<Place> found;
};

}  // namespace zerafin::region
