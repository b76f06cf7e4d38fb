#pragma once

#include "core/color/DocumentPalette.h"

namespace zerafin::BundledPalettes {

// The read-only palette that every document can use, with the same ids in every process.
const DocumentPalette& essentials();

}  // namespace zerafin::BundledPalettes
