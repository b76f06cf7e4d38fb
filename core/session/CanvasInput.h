#pragma once

#include <optional>
#include <variant>

#include "core/color/GradientPaint.h"
#include "core/model/ArtboardLayout.h"
#include "core/model/DrawingObject.h"
#include "core/model/Paint.h"
#include "core/model/ResizeHandle.h"
#include "platform/base/Geometry.h"
#include "platform/base/UUID.h"

// What a host tells the session about pointer and keys, and what it hears in return. Points are in
// view coordinates: those of the host's canvas, y down.
namespace zerafin {

// Keys held during a press or drag.
struct GestureModifiers {
    int rawValue = 0;

    static const GestureModifiers pan, shift, option, control, temporarySelection;

    constexpr bool contains(GestureModifiers other) const {
        return (rawValue & other.rawValue) == other.rawValue;
    }
    constexpr GestureModifiers operator|(GestureModifiers other) const {
        return {rawValue | other.rawValue};
    }
    bool operator==(const GestureModifiers&) const = default;
};
inline constexpr GestureModifiers GestureModifiers::pan{1};
inline constexpr GestureModifiers GestureModifiers::shift{2};
inline constexpr GestureModifiers GestureModifiers::option{4};
inline constexpr GestureModifiers GestureModifiers::control{8};
inline constexpr GestureModifiers GestureModifiers::temporarySelection{16};

// What lies under the pointer, or what a press there begins.
namespace canvas {
struct GuideCreation {
    GuideOrientation orientation;
};
struct ArtboardTitle {
    UUID artboardID;
};
struct Pan {};
struct Vertex {};
struct LineEndpoint {};
struct CornerRadius {};
struct Rotation {};
struct Drawing {};
struct Empty {};
}  // namespace canvas

using CanvasTarget =
    std::variant<canvas::GuideCreation, GradientHandle, canvas::ArtboardTitle, ArtboardResizeTarget,
                 LayoutGuide, ResizeHandle, DrawingObject, canvas::Pan, canvas::Vertex,
                 canvas::LineEndpoint, canvas::CornerRadius, canvas::Rotation, canvas::Drawing,
                 canvas::Empty>;

// What the host has to do after a press, apart from drawing anew.
struct CanvasPressResult {
    struct Handled {};
    struct BlankArtboardClick {
        UUID artboardID;
    };
    // Editors to open.
    struct EditGuide {
        LayoutGuide guide;
    };
    struct EditCorner {
        UUID objectID;
        double radius;
        Point anchor;  // in view coordinates
    };
    struct EditGradientStop {
        PaintChannel channel;
        UUID stopID;
    };
    struct EditText {
        UUID objectID;
        bool selectAll;
    };
    struct AlignmentClick {};  // the session did nothing

    std::variant<Handled, BlankArtboardClick, EditGuide, EditCorner, EditGradientStop, EditText,
                 AlignmentClick>
        action;
};

// What a host knows of a press, besides its place.
struct CanvasPress {
    GestureModifiers modifiers;
    int clickCount = 1;
    std::optional<UUID> titleArtboardID;            // the artboard whose title is under the pointer
    std::optional<GuideOrientation> guideCreation;  // the press came from a ruler
};

}  // namespace zerafin
