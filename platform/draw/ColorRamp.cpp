#include "platform/draw/DrawingContext.h"

namespace zerafin {

struct ColorRamp::Storage {
    ColorSpace space;
    std::vector<Stop> stops;
};

ColorRamp::ColorRamp(ColorSpace space, std::vector<Stop> stops)
    : storage(std::make_shared<const Storage>(std::move(space), std::move(stops))) {}

const ColorSpace& ColorRamp::space() const {
    return storage->space;
}
std::span<const ColorRamp::Stop> ColorRamp::stops() const {
    return storage->stops;
}

}  // namespace zerafin
