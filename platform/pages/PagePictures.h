#pragma once

#include <GfxState.h>
#include <Stream.h>

#include <optional>
#include <vector>

#include "platform/draw/Image.h"
#include "platform/pages/PageColors.h"

namespace zerafin {

// The samples of a picture in a page.
struct PictureSamples {
    Stream& stream;
    int width, height;
};

// How opaque a picture is, in rows of its own number and length.
struct PictureOpacity {
    int width = 0, height = 0;
    std::vector<std::uint8_t> values;
    // The picture's colours were mixed with this one, as far as it isn't opaque.
    std::optional<GfxColor> matte;
};

// Very large pictures come back reduced, to this size.
Size sizeOfPicture(int width, int height);

// Nothing for one that can't be read.
//
// `maskColors` holds the least and the greatest sample of each component that is transparent.
std::optional<Image> readPicture(const PictureSamples&, GfxImageColorMap&, PageColors&,
                                 const int* maskColors = nullptr, const PictureOpacity* = nullptr);
PictureOpacity readOpacity(const PictureSamples&, GfxImageColorMap&);
// Of a picture with one bit a pixel: 1 stands for transparent, or for opaque when inverted.
PictureOpacity readStencil(const PictureSamples&, bool inverted);

// The colour wherever the stencil lets it through.
Image filledStencil(const PictureOpacity&, const Color&);

}  // namespace zerafin
