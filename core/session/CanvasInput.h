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

    static const GestureModifiers pan,  // the drag moves the view
        shift,                          // adds to the selection, keeps angles and proportions
        option,                         // drags a copy, or works from the centre
        control,                        // nothing attracts, and sizes are free
        temporarySelection;             // the selection tool as long as the key is held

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
    // Nothing. There may be a drag now, which goes on with updateGesture() and endGesture().
    struct Handled {};
    // The same, for hosts that care: nothing but this artboard is there.
    struct BlankArtboardClick {
        UUID artboardID;
    };

    // Open an editor for a value. No drag has begun.
    struct EditGuide {  // setGuidePosition()
        LayoutGuide guide;
    };
    struct EditCorner {  // setCornerRadius()
        UUID objectID;
        double radius;
        Point anchor;  // in view coordinates
    };
    struct EditGradientStop {  // setGradientStop()
        PaintChannel channel;
        UUID stopID;
    };
    // When the user has finished typing, call setTextRuns() once, or delete the object if no text
    // is left. Until then, draw it with NativeText::replacingRuns(); TextLayout::cached() tells
    // where the caret goes. A new text is a step of the history before it is typed.
    struct EditText {
        UUID objectID;
        bool selectAll;  // of a new text, which says "Text"
    };

    // The option key was held and nothing has happened yet, whatever is selected. If the pointer
    // moves, beginGesture() at the place of the press drags a copy; if it is released there,
    // pickAlignmentTarget() takes what lies under it.
    struct AlignmentClick {};

    std::variant<Handled, BlankArtboardClick, EditGuide, EditCorner, EditGradientStop, EditText,
                 AlignmentClick>
        action;
};

// What a host knows of a press, besides its place.
struct CanvasPress {
    GestureModifiers modifiers;
    int clickCount = 1;                   // 2 for the second press of a double click
    std::optional<UUID> titleArtboardID;  // the artboard whose title is under the pointer
    // While `temporarySelection` is held, the press draws a new guide out of the canvas.
    std::optional<GuideOrientation> guideCreation;
};

}  // namespace zerafin
