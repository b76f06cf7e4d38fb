#pragma once

#include <vector>

#include "core/model/DrawingObject.h"

namespace zerafin {

// The outline of artwork that is resized by a frame. Lines only keep the places of their ends in
// it, not their thickness, so the box around the artwork grows at another rate than the frame.
class ThickOutline {
  public:
    void add(const Rect& box);  // of what grows with the frame, wherever its edges come to lie
    void add(const DrawingObject&);

    // What `from` has to become as a frame, so that the artwork, which it surrounds, comes to fill
    // `to`, or as nearly as its lines allow.
    Rect frame(const Rect& from, const Rect& to) const;

    // The box around the artwork when the frame becomes another one. On whole pixels, the edges of
    // shapes and the ends of lines are put there.
    Rect box(const Rect& from, const Rect& to, bool wholeEdges, bool wholeEnds) const;

    bool hasLines() const { return !lines.empty(); }

  private:
    struct Line {
        LineGeometry geometry;
        double against;   // how far its body reaches against its normal
        bool canBeWhole;  // those of compound shapes are left where they come to lie
    };
    struct Reach;
    struct Extents;
    Extents extents(const Rect& from, const Rect& to, bool wholeEdges, bool wholeEnds) const;

    Rect shapes = Rect::null();    // that can have whole edges
    Rect freeform = Rect::null();  // and those that can't
    std::vector<Line> lines;
};

}  // namespace zerafin
