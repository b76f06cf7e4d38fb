#pragma once

#include <span>

#include "core/model/Artboard.h"
#include "core/model/DrawingObject.h"

namespace zerafin {

// A new artboard with copies of what lies on another one.
struct ArtboardCopy {
    Artboard board;
    DrawingObjects objects;

    // The board gets copies of the layers, each with those of the objects that lie on it.
    ArtboardCopy(Artboard board, std::span<const DrawingLayer> layers,
                 const DrawingObjects& originals);
};

}  // namespace zerafin
