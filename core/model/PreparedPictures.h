#pragma once

#include <vector>

#include "platform/base/Data.h"

namespace zerafin {

// Decodes the files of reference images side by side. Whoever asks for the pictures next has them
// at once.
void preparePictures(std::vector<Data> files);

}  // namespace zerafin
