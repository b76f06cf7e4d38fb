/*
 * Names the tools, stacking moves and number fields as enumerations, and pairs the values of two
 * of them with texts. The enumTexts overloads look only at the type of their unnamed argument, so
 * generic code can find the right table from any value of the enumeration.
 */
#pragma once

#include <string_view>
#include <utility>

#include "platform/base/EnumText.h"

// The tools, moves and number fields that a host names when it talks to the editing session.
namespace zerafin {

enum class EditorTool { selection, eyedropper, rectangle, ellipse, line, pen, text };

// Has one row for each tool, so a new tool needs a row here too.
constexpr std::pair<EditorTool, std::string_view> editorToolTexts[] = {
    {EditorTool::selection, "Selection"}, {EditorTool::eyedropper, "Eyedropper"},
    {EditorTool::rectangle, "Rectangle"}, {EditorTool::ellipse, "Ellipse"},
    {EditorTool::line, "Line"},           {EditorTool::pen, "Pen"},
    {EditorTool::text, "Text"},
};
// Returns a reference to the array itself, which keeps its length in the type for callers that
// loop over it.
constexpr const auto& enumTexts(EditorTool) {
    return editorToolTexts;
}

enum class GeometryField { x, y, width, height, z };

constexpr std::pair<GeometryField, std::string_view> geometryFieldTexts[] = {
    {GeometryField::x, "X"},      {GeometryField::y, "Y"}, {GeometryField::width, "W"},
    {GeometryField::height, "H"}, {GeometryField::z, "Z"},
};
constexpr const auto& enumTexts(GeometryField) {
    return geometryFieldTexts;
}

enum class StackDirection { forward, backward, front, back };
enum class ArtboardField { x, y, width, height };
enum class GridField { spacingX, spacingY, originX, originY };

}  // namespace zerafin
