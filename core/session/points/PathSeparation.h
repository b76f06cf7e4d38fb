#pragma once

#include <optional>
#include <string_view>
#include <utility>

#include "core/geometry/CompoundPath.h"
#include "core/model/DrawingObject.h"
#include "core/session/points/PointEditingState.h"
#include "platform/base/EnumText.h"

namespace zerafin {

// What the selected part of an outline becomes when it is cut out.
enum class PathSeparationMode { curve, shape };

constexpr std::pair<PathSeparationMode, std::string_view> pathSeparationModeTexts[] = {
    {PathSeparationMode::curve, "Separate Selected To Curve"},
    {PathSeparationMode::shape, "Separate Selected To Shape"},
};
constexpr const auto& enumTexts(PathSeparationMode) {
    return pathSeparationModeTexts;
}

struct SeparatedPaths {
    CompoundPath remaining, separated;
};

// Cuts out the segments between selected vertices. Both sides have a vertex at each cut: the
// separated one keeps its id. Cut shapes are closed again by straight lines, and take the holes
// that lie in them along. Nothing when a part would be empty, or shapes would overlap. Throws
// PathTooComplex.
std::optional<SeparatedPaths> separating(const CompoundPath&, const IDSet& selectedVertexIDs,
                                         PathSeparationMode);

struct SeparatedObjects {
    DrawingObject remaining, separated;
};
// The same for the selected vertices of an object. What is cut out becomes an object of its own.
// Curves get the paint of the fill for their stroke if they have none.
// Nothing also when a gradient can't stay where it is in both.
std::optional<SeparatedObjects> separatedObjects(const DrawingObject&, const PointEditingState&,
                                                 PathSeparationMode);

}  // namespace zerafin
