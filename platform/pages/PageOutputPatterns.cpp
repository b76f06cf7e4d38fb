#include <Gfx.h>

#include <cmath>

#include "platform/pages/CircleGradient.h"
#include "platform/pages/FunctionGradient.h"
#include "platform/pages/PageOutput.h"
#include "platform/pages/TileSource.h"

// Patterns and gradients.
namespace zerafin {

// Draws elsewhere for a while.
class PageOutput::CanvasChange {
  public:
    CanvasChange(PageOutput& output, Bitmap& canvas, const AffineTransform& pageToDevice)
        : output(output),
          canvas(std::exchange(output.canvas, &canvas)),
          pageToDevice(std::exchange(output.pageToDevice, pageToDevice)) {}
    ~CanvasChange() {
        output.canvas = canvas;
        output.pageToDevice = pageToDevice;
    }
    CanvasChange(const CanvasChange&) = delete;

  private:
    PageOutput& output;
    Bitmap* const canvas;
    const AffineTransform pageToDevice;
};

namespace {

// What a tile holds knows nothing of the page that is painted with it.
void useInitialState(GfxState& state) {
    state.setFillOpacity(1);
    state.setStrokeOpacity(1);
    state.setBlendMode(gfxBlendNormal);
    state.setLineWidth(1);
    state.setLineCap(0);
    state.setLineJoin(0);
    state.setMiterLimit(10);
    state.setLineDash({}, 0);
    state.setRender(0);
    state.setCharSpace(0);
    state.setWordSpace(0);
    state.setHorizScaling(100);
    state.setLeading(0);
    state.setRise(0);
}

}  // namespace

// One tile, and what its neighbours have that reaches over their edges.
Image PageOutput::drawTile(GfxState* state, Gfx& interpreter, GfxTilingPattern& pattern,
                           const AffineTransform& toUser, const AffineTransform& toTiles, int width,
                           int height) {
    constexpr double farthest = 8;
    const double* box = pattern.getBBox();
    const auto reach = [&](double length) {
        return static_cast<int>(std::clamp(std::ceil(std::abs(length)), 1.0, farthest));
    };
    const int columns = reach((box[2] - box[0]) * toTiles.a);
    const int rows = reach((box[3] - box[1]) * toTiles.d);

    Bitmap tile(width, height, *canvas->colorSpace(), BitmapContext::Depth::bits8);
    const CanvasChange change(*this, tile,
                              toUser.concatenating(transformOf(state->getCTM()))
                                  .inverted()
                                  .concatenating(toTiles)
                                  .concatenating(AffineTransform::scale(width, height)));
    useInitialState(*state);
    for (int row = 1 - rows; row <= 0; row++) {
        for (int column = 1 - columns; column <= 0; column++) {
            const AffineTransform place = toUser.translated(column / toTiles.a, row / toTiles.d);
            const double matrix[] = {place.a, place.b, place.c, place.d, place.tx, place.ty};
            interpreter.drawForm(pattern.getContentStream(), pattern.getResDict(), matrix, box);
        }
    }
    return tile.image();
}

// Drawn one by one, tiles show seams, and there may be very many of them.
bool PageOutput::tilingPatternFill(GfxState* state, Gfx* interpreter, Catalog*,
                                   GfxTilingPattern* pattern, const double* transform, int left,
                                   int low, int right, int high, double stepX, double stepY) {
    useFill(state);
    const AffineTransform toUser = transformOf(transform);
    const AffineTransform toPixels = toUser.concatenating(canvas->toPixels());
    if (toPixels.determinant() == 0 || !toPixels.inverted().isFinite()) return true;
    const double width = std::hypot(toPixels.a, toPixels.b) * stepX;
    const double height = std::hypot(toPixels.c, toPixels.d) * stepY;
    const double count = (double{1} * right - left) * (double{1} * high - low);
    const bool isLarge = width > canvas->width() / 2.0 || height > canvas->height() / 2.0;
    if (count <= (isLarge ? 16 : 1)) return false;

    const double* box = pattern->getBBox();
    const AffineTransform toTiles =
        AffineTransform::translation(-std::min(box[0], box[2]), -std::min(box[1], box[3]))
            .concatenating(AffineTransform::scale(1 / stepX, 1 / stepY));
    const auto pixelCount = [](double length, int limit) {
        return static_cast<int>(
            std::clamp(std::ceil(length * TileSource::fineness), 1.0, double(limit)));
    };
    const Image tile =
        drawTile(state, *interpreter, *pattern, toUser, toTiles, pixelCount(width, canvas->width()),
                 pixelCount(height, canvas->height()));
    canvas->fillClip(TileSource(tile, toPixels.inverted().concatenating(toTiles)));
    return true;
}

bool PageOutput::beginLayerIfNeeded(GfxState* state) {
    useFill(state);
    const bool isNeeded = !canvas->paintsPlainly() || canvas->hasSoftMask() || canvas->knocksOut();
    if (isNeeded) canvas->beginLayer();
    useInitialState(*state);
    return isNeeded;
}

// A pattern is painted as one, although its tiles may overlap.
void PageOutput::updatePatternOpacity(GfxState* state) {
    patternHasLayer.push_back(beginLayerIfNeeded(state));
}

void PageOutput::clearPatternOpacity(GfxState*) {
    if (patternHasLayer.back()) canvas->endLayer();
    patternHasLayer.pop_back();
}

// The shading's colours from 0 to 1 along its axis. Functions may jump: such places are narrowed
// down.
ColorRamp PageOutput::ramp(GfxUnivariateShading& shading) {
    constexpr int count = 256;
    constexpr double jump = 0.1, narrowest = 1e-5;
    GfxColorSpace& space = *shading.getColorSpace();
    const auto same = colors.sameSpace(space);
    const ColorSpace target = same.value_or(ColorSpace::sRGB());

    std::vector<ColorRamp::Stop> stops;
    const auto sample = [&](double location) {
        GfxColor color{};
        const double low = shading.getDomain0(), high = shading.getDomain1();
        shading.getColor(low + (high - low) * location, &color);
        return ColorRamp::Stop{location, colors.color(space, color).converted(target).components,
                               1};
    };
    const std::function<void(const ColorRamp::Stop&)> add = [&](const ColorRamp::Stop& next) {
        double change = 0;
        if (!stops.empty())
            for (int c = 0; c < target.componentCount(); c++)
                change =
                    std::max(change, std::abs(next.components[c] - stops.back().components[c]));
        if (change > jump && next.location - stops.back().location > narrowest)
            add(sample((stops.back().location + next.location) / 2)), add(next);
        else
            stops.push_back(next);
    };
    for (int i = 0; i <= count; i++) add(sample(double(i) / count));
    return {target, std::move(stops)};
}

// All that follows, until Poppler restores the state that it has saved for a gradient.
void PageOutput::paintAsOne(GfxState* state) {
    if (!stateHasLayer.back()) stateHasLayer.back() = beginLayerIfNeeded(state);
}

// Leaves the mesh to Poppler, which fills many small shapes. They may overlap.
bool PageOutput::beginMesh(GfxState* state) {
    paintAsOne(state);
    return false;
}

bool PageOutput::functionShadedFill(GfxState* state, GfxFunctionShading* shading) {
    useFill(state);
    const AffineTransform toUser = transformOf(shading->getMatrix());
    const AffineTransform toPixels = toUser.concatenating(canvas->toPixels());
    if (toPixels.determinant() == 0 || !toPixels.inverted().isFinite()) return true;
    double left, low, right, high;
    shading->getDomain(&left, &low, &right, &high);
    const auto domain =
        Path::rectangle(Rect::fromEdges(left, low, right, high)).transformed(toUser);
    if (!domain) return true;
    canvas->save();
    canvas->clip(*domain, FillRule::nonZero);
    canvas->fillClip(
        FunctionGradient(*shading, colors, toPixels.inverted(), *canvas->colorSpace()));
    canvas->restore();
    return true;
}

bool PageOutput::axialShadedFill(GfxState* state, GfxAxialShading* shading, double, double) {
    Point start, end;
    shading->getCoords(&start.x, &start.y, &end.x, &end.y);
    if (start == end) return true;
    useFill(state);
    canvas->save();
    // Without extension, what lies before the start or behind the end stays free.
    const Point along = end - start, aside{-along.y, along.x};
    constexpr double far = 1e5;
    const Point from = shading->getExtend0() ? start - along * far : start;
    const Point to = shading->getExtend1() ? end + along * far : end;
    if (!shading->getExtend0() || !shading->getExtend1()) {
        PathBuilder strip;
        strip.move(from - aside * far), strip.line(to - aside * far);
        strip.line(to + aside * far), strip.line(from + aside * far), strip.close();
        canvas->clip(strip.build(), FillRule::nonZero);
    }
    canvas->drawLinearGradient(ramp(*shading), start, end);
    canvas->restore();
    return true;
}

bool PageOutput::radialShadedFill(GfxState* state, GfxRadialShading* shading, double, double) {
    Point start, end;
    double startRadius, endRadius;
    shading->getCoords(&start.x, &start.y, &startRadius, &end.x, &end.y, &endRadius);
    const ColorRamp colors = ramp(*shading);
    if (start != end || startRadius >= endRadius) {
        useFill(state);
        if (canvas->transform().determinant() != 0)
            canvas->fillClip(CircleGradient(colors, {start, startRadius}, {end, endRadius},
                                            shading->getExtend0(), shading->getExtend1(),
                                            canvas->toPixels(), *canvas->colorSpace()));
        return true;
    }
    std::vector<ColorRamp::Stop> stops(colors.stops().begin(), colors.stops().end());
    const double inner = startRadius / endRadius;
    for (ColorRamp::Stop& stop : stops) stop.location = inner + (1 - inner) * stop.location;

    useFill(state);
    canvas->save();
    const auto circle = [&](double radius) {
        return Path::ellipse({start.x - radius, start.y - radius, 2 * radius, 2 * radius});
    };
    if (!shading->getExtend1()) canvas->clip(circle(endRadius), FillRule::nonZero);
    if (!shading->getExtend0() && startRadius > 0) {
        PathBuilder ring;
        ring.append(circle(startRadius)), ring.append(circle(endRadius * 1e5));
        canvas->clip(ring.build(), FillRule::evenOdd);
    }
    canvas->drawRadialGradient({colors.space(), std::move(stops)}, start, endRadius);
    canvas->restore();
    return true;
}

}  // namespace zerafin
