#pragma once

#include <mutex>
#include <optional>

#include "core/model/DrawingObject.h"
#include "core/model/stroke/StrokeResult.h"

// What an object remembers of its stroke. Copies share it, and it goes with the last of them. There
// are three memories, since each is needed at another time and outlives other changes:
//
//                 made to                   and anew after a change of
//   StrokeBox     find what is in sight     geometry, style or transform
//   KeptStroke    paint and export it       geometry or style
//   TextOutlines  count a text's dashes     the text's runs
//
// KnownStrokes and LetterStrokes remember for the whole process: what changed back, or looks the
// same elsewhere, isn't worked out again.
namespace zerafin {

// How far the stroke reaches in document coordinates.
struct DrawingObject::StrokeBox {
    DrawingGeometry geometry;
    StrokeStyle style;
    ObjectTransform transform;
    Rect box;  // null without a stroke

    explicit StrokeBox(const DrawingObject&);
    bool belongTo(const DrawingObject& object) const {
        return transform == object.transform && style == object.appearance.strokeStyle &&
               geometry == object.geometry;
    }

  private:
    void measure(const DrawingObject&);
};

// The stroke of a text or a compound path. Those of other shapes are found soon enough in
// KnownStrokes.
class DrawingObject::KeptStroke {
  public:
    explicit KeptStroke(const DrawingObject&);
    bool belongTo(const DrawingObject& object) const {
        return style == object.appearance.strokeStyle && geometry == object.geometry;
    }

    // Both throw PathTooComplex.
    const StrokePart& get() const;  // as it is painted
    Path outline() const;

  private:
    DrawingGeometry geometry;
    StrokeStyle style;
    std::optional<StrokePart> stroke;  // nothing when it is too complex

    mutable std::once_flag lettersCleaned;
    mutable std::optional<StrokeResult> clean;
};

// How long the outlines of a text are before it is stretched into its box.
struct DrawingObject::TextOutlines {
    SharedList<TextRun> runs;
    Size size;
    double length;

    explicit TextOutlines(const DrawingObject&);
    bool belongTo(const DrawingObject& object) const {
        return runs == object.geometry.as<NativeText>()->runs;
    }
    bool areWithin(double limit, const NativeText&) const;
};

}  // namespace zerafin
