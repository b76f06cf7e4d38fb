#pragma once

#include <span>

#include "core/model/Paint.h"

// Which colours an artboard accepts: any, or those of the document's palette only.
namespace zerafin::ArtworkColorPolicy {

bool permits(const Paint&, std::span<const PaletteSwatch>, std::span<const GradientSwatch>,
             bool paletteOnly);

// For one stop of a gradient that is being edited: its colour may also stay as it was.
bool permitsStopColor(const GradientStop&, const GradientPaint& edited,
                      std::span<const PaletteSwatch>, std::span<const GradientSwatch>);

bool permitsGradientEdit(const GradientPaint&, const GradientPaint& replaced,
                         const DocumentPalette&, bool paletteOnly);

}  // namespace zerafin::ArtworkColorPolicy
