#pragma once

#include <vector>

#include "platform/base/Data.h"

namespace zerafin {

// What ReferenceImage::cachedImage will be asked for.
struct NeededPicture {
    Data file;
    int halvings;
};

// Decodes the files side by side. Whoever asks for the pictures next has them at once.
void preparePictures(std::vector<NeededPicture>);

}  // namespace zerafin
