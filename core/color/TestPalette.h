/*
 * Fixtures for palette tests: three plain colours, a palette with one swatch of each, and a way to
 * read the order of its swatches as one string.
 */
#pragma once

#include "core/color/DocumentPalette.h"
#include "core/model/TestObjects.h"

namespace zerafin::test {

inline const SourceColor red = SourceColor::rgb(1, 0, 0), green = SourceColor::rgb(0, 1, 0),
                         blue = SourceColor::rgb(0, 0, 1);

inline DocumentPalette threeColors() {
    return {.name = "Three",
            .swatches = {{id(1), "R", red}, {id(2), "G", green}, {id(3), "B", blue}}};
}

// Of all swatches, one after the other.
inline std::string names(const DocumentPalette& palette) {
    // threeColors() gives "RGB", an empty palette gives an empty string.
    std::string all;
    for (const auto& swatch : palette.swatches) all += swatch.name;
    return all;
}

}  // namespace zerafin::test
