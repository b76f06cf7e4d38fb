#pragma once

#include <optional>

#include "core/model/DrawingObject.h"
#include "platform/base/Data.h"
#include "platform/base/Geometry.h"

namespace zerafin {

// What is drawn or exported of one artboard.
struct ArtboardArtwork {
    Size size;
    DrawingObjects objects;  // bottom first
    std::optional<Data> cmykBlendingProfile;

    ArtboardArtwork removingReferenceImages() const {
        return {size, objects.filtered([](const auto& object) {
                    return !object.geometry.template is<ReferenceImage>();
                }),
                cmykBlendingProfile};
    }
};

}  // namespace zerafin
