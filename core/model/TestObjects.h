/*
 * Builds small drawing objects with predictable ids, so that tests can name an object by its
 * number. The helpers for shapes and text go through object, which adds the default appearance.
 */
#pragma once

#include "core/model/DrawingObject.h"

// Small objects for tests.
namespace zerafin::test {

// The low 16 bits go into the last two bytes: 1001 becomes 3 and 233. Numbers 65,536 apart get the
// same id.
inline UUID id(int number) {
    UUID id;
    id.bytes[14] = static_cast<std::uint8_t>(number >> 8);
    id.bytes[15] = static_cast<std::uint8_t>(number);
    return id;
}

inline DrawingObject object(int number, DrawingGeometry geometry) {
    // Must be taken before the geometry is moved away in the next line.
    const auto appearance = defaultAppearance(geometry);
    return {.id = id(number), .geometry = std::move(geometry), .appearance = appearance};
}

inline DrawingObject rectangle(int number, const Rect& bounds, double cornerRadius = 0) {
    return object(number,
                  DrawingGeometry(RectangleGeometry{bounds}).withCornerRadius(cornerRadius));
}

// Of 32 points.
inline DrawingObject blackText(const std::string& characters,
                               const std::string& family = "Liberation Sans") {
    auto letters =
        object(1, NativeText::placed({10, 10}, {{characters, {.family = family}}}, false));
    letters.appearance.fill = SourceColor::rgb(0, 0, 0);
    letters.appearance.stroke = Paint();
    return letters;
}

inline PathVertex vertex(int number, Point position) {
    return {id(number), position};
}

// The vertex ids are the same for each line made here, so two lines in a test share them.
inline LineGeometry line(Point start, Point end, double thickness = 1) {
    return {vertex(1001, start), vertex(1002, end), thickness};
}

}  // namespace zerafin::test
