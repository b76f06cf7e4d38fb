#pragma once

#include <optional>

#include "core/model/DrawingObject.h"
#include "core/text/OutlineView.h"

// Objects in the outline view, in board coordinates.
namespace zerafin::ArtworkOutline {

// What is drawn, and what the pointer hits in this view. Empty when there is no such path.
Path path(const DrawingGeometry&, const ObjectTransform&);
Path path(const DrawingObject&);

// Black or white, whichever stands out from the background.
Color color(const SourceColor& background);

// For objects that can't be edited like the others: what to tell people.
std::optional<std::string_view> limitation(const DrawingObject&);

// With a frame and a caption where there is a limitation.
void draw(const DrawingObject&, double zoom, DrawingContext&, const Color&);

}  // namespace zerafin::ArtworkOutline
