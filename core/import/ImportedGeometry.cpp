/*
 * Helpers that turn page geometry, PDF style numbers and blend modes into the forms that drawing
 * objects and their labels use.
 */
#include "core/import/ImportedGeometry.h"

#include "core/geometry/Coordinates.h"

namespace zerafin {

namespace {

double snapped(double value) {
    return withoutNoise(value, 1e-6);
}

}  // namespace

Path snappedToWholeNumbers(const Path& path) {
    std::vector<PathElement> elements(path.elements().begin(), path.elements().end());
    for (auto& element : elements)
        for (int i = 0; i < element.pointCount(); ++i)
            element.points[i] = {snapped(element.points[i].x), snapped(element.points[i].y)};
    return Path(std::move(elements));
}

DrawingObject importedObject(DrawingGeometry geometry, Paint fill, ArtworkBlendMode blendMode) {
    DrawingObject object{.id = UUID::random(),
                         .geometry = std::move(geometry),
                         .appearance = {.fill = std::move(fill), .stroke = NoPaint{}}};
    object.appearance.setBlendMode(blendMode);
    return object;
}

LineCap lineCap(int number) {
    constexpr LineCap caps[] = {LineCap::butt, LineCap::round, LineCap::square};
    // The array follows PDF's numbering and the index isn't checked, so callers must pass 0 to 2.
    return caps[number];
}

LineJoin lineJoin(int number) {
    constexpr LineJoin joins[] = {LineJoin::miter, LineJoin::round, LineJoin::bevel};
    return joins[number];
}

std::string displayWords(ArtworkBlendMode mode) {
    std::string words(rawValue(mode));
    bool startsWord = true;
    for (char& c : words) {
        // Relies on a lower-case letter at the start and after each hyphen: in "color-burn", c
        // becomes C, the hyphen a space and b a B.
        if (startsWord) c -= 'a' - 'A';
        startsWord = c == '-';
        if (startsWord) c = ' ';
    }
    return words;
}

}  // namespace zerafin
