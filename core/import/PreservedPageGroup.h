#pragma once

#include "core/model/PreservedPDF.h"

namespace zerafin {

// Whether a preserved page still draws its source as one isolated transparency group that blends in
// exactly this CMYK profile.
bool preservedPageHasMatchingCMYKGroup(const PreservedPDF&, const Data& profile);

}  // namespace zerafin
