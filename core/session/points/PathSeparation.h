#pragma once

#include <string_view>
#include <utility>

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

}  // namespace zerafin
