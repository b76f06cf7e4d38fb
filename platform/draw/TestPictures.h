#pragma once

#include <cmath>
#include <functional>

#include "platform/draw/BitmapContext.h"

// How tests look at pictures.
namespace zerafin {

// Of all bytes of two pictures: the mean difference, and the share that differs by more than 16.
struct PictureDifference {
    double mean = 0, severe = 0;

    PictureDifference(const Image& a, const Image& b) {
        for (std::size_t i = 0; i < a.byteCount(); i++) {
            const int difference = std::abs(a.pixels()[i] - b.pixels()[i]);
            mean += difference;
            severe += difference > 16;
        }
        mean /= a.byteCount();
        severe /= a.byteCount();
    }
};

// What is drawn on white in points, y up, at the given scale.
inline Image pictureOf(int width, int height, double scale,
                       const std::function<void(DrawingContext&)>& draw) {
    const auto context =
        BitmapContext::create(static_cast<int>(std::ceil(width * scale)),
                              static_cast<int>(std::ceil(height * scale)), ColorSpace::sRGB());
    context->setFillColor({ColorSpace::sRGB(), {1, 1, 1}, 1});
    context->fill(Rect{0, 0, double(context->width()), double(context->height())});
    context->scale(scale, scale);
    draw(*context);
    return context->image();
}

}  // namespace zerafin
