#pragma once

#include <string>
#include <unordered_map>

#include "core/geometry/BooleanPaths.h"
#include "core/model/DrawingObject.h"
#include "platform/base/IDSet.h"

// Objects made of the areas of others. The functions that make some throw BooleanPathError.
namespace zerafin {

// Whether an object has an area to combine: its fill, or its stroke when it has no fill.
bool isBooleanOperand(const DrawingObject&);

// What comes of combining objects.
struct CombinedShapes {
    // What takes the place of an object: others, or nothing. Those that aren't named stay.
    std::unordered_map<UUID, DrawingObjects> replacements;
    std::string outcome;  // for the user

    DrawingObjects replacing(const DrawingObjects&) const;
    IDSet replacing(const IDSet& selection) const;
};

// The operands are given back to front. A result has the appearance of one of them: its stroke is
// as wide on the page as before, and its gradients stay where they are.
CombinedShapes uniteShapes(const DrawingObjects& operands);
CombinedShapes subtractFromBackmost(const DrawingObjects& operands);
CombinedShapes subtractFrontmostFromEach(const DrawingObjects& operands);
CombinedShapes divideShapes(const DrawingObjects& operands);

// The object with its stroke, and the fill below it, as one filled shape.
DrawingObject convertingStrokeToShape(const DrawingObject&);

}  // namespace zerafin
