#include "core/render/BoundedPreview.h"

#include <algorithm>
#include <cmath>

#include "platform/draw/BitmapContext.h"

namespace zerafin {

namespace {

constexpr double maximumSide = 512;

}  // namespace

std::optional<Image> boundedPreview(Size artboard,
                                    const std::function<void(DrawingContext&)>& draw) {
    const double longer = std::max(artboard.width, artboard.height);
    if (!(std::min(artboard.width, artboard.height) > 0) || !std::isfinite(longer))
        return std::nullopt;
    const double scale = std::min(maximumSide / longer, 1.0);
    const auto pixels = [&](double side) {
        return std::max(1, static_cast<int>(std::ceil(side * scale)));
    };
    const int width = pixels(artboard.width), height = pixels(artboard.height);
    const auto context = BitmapContext::create(width, height, ColorSpace::sRGB());
    if (!context) return std::nullopt;
    // Stretched by less than a pixel, so that the artboard's edges lie between pixels: what ends or
    // is cut there would be softened once or twice, by chance.
    context->scale(width / artboard.width, height / artboard.height);
    draw(*context);
    return context->image();
}

Size shownSize(const PDFPage& page) {
    const Size box = page.cropBox().size();
    return page.rotation() % 180 == 0 ? box : Size{box.height, box.width};
}

void drawShownPage(const PDFPage& page, DrawingContext& context) {
    const Size size = shownSize(page);
    const Rect target{0, 0, size.width, size.height};
    context.clip(Path::rectangle(target), FillRule::nonZero);
    context.concatenate(page.drawingTransform(page.cropBox(), target));
    context.draw(page);
}

}  // namespace zerafin
