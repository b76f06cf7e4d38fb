#pragma once

#include <algorithm>
#include <optional>

#include "core/model/DrawingObject.h"
#include "platform/base/Data.h"
#include "platform/base/Geometry.h"

namespace zerafin {

// Whether an artboard of that size has an area, and sides that are not too long.
inline bool isArtboardSize(Size size, double longestSide = 1e12) {
    return size.width > 0 && size.width <= longestSide && size.height > 0 &&
           size.height <= longestSide;
}

// What is drawn or exported of one artboard.
struct ArtboardArtwork {
    Size size;
    DrawingObjects objects;  // bottom first
    std::optional<Data> cmykBlendingProfile;

    bool isValid() const {
        return isArtboardSize(size) && std::ranges::all_of(objects, &DrawingObject::isValid);
    }

    ArtboardArtwork removingReferenceImages() const {
        return {size, objects.filtered([](const auto& object) {
                    return !object.geometry.template is<ReferenceImage>();
                }),
                cmykBlendingProfile};
    }
};

}  // namespace zerafin
