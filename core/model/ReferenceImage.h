#pragma once

#include <optional>
#include <string>
#include <tuple>

#include "core/color/SourceColor.h"
#include "platform/base/Data.h"
#include "platform/base/Geometry.h"
#include "platform/draw/Image.h"
#include "platform/json/Coding.h"

namespace zerafin {

class DrawingContext;

// A placed picture, for tracing and for taking colours from.
struct ReferenceImage {
    Rect bounds;  // in document points; the picture is stretched to fill it
    Data data;    // the PNG or JPEG file as it was imported

    static constexpr std::size_t maximumBytes = 16 << 20;

    // Upright, in pixels; read from the header alone, though the file must be complete. Nothing for
    // a picture that is not accepted.
    static std::optional<Size> pixelSize(const Data&);
    // Upright, and halved so often. It stays decoded while the data is in use and there is room for
    // it.
    static std::optional<Image> cachedImage(const Data&, int halvings = 0);
    // Why there is none, for the user.
    static std::string refusalReason(const Data&);

    // Where a new picture is put on an artboard: in the middle, on whole points, and smaller when
    // it doesn't fit.
    static Rect placement(Size pixels, Size artboard);

    bool isValid() const;
    // How often the picture can be halved before it is drawn through a transform.
    int halvings(const DrawingContext&, const AffineTransform&) const;
    // Of the pixel under a point in the same coordinates as the bounds, in sRGB.
    std::optional<SourceColor> sampleColor(Point) const;

    static constexpr auto fields() {
        return std::tuple{json::field("bounds", &ReferenceImage::bounds),
                          json::field("data", &ReferenceImage::data)};
    }
    bool operator==(const ReferenceImage&) const = default;
};

}  // namespace zerafin
