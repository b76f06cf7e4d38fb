/*
 * Paints tiling patterns and function, axial and radial shadings onto the current canvas. Large
 * tiles are run through Poppler's interpreter one by one; others are drawn once into a bitmap, for
 * which the canvas and the page's transform are swapped, and then repeated across the clip. Axial
 * and radial shadings become a ramp of colour stops, while function shadings are asked for their
 * colours by a gradient of their own. The page's fill has to be taken over from the state before a
 * tile is drawn, because drawing one resets the state's opacity and blend mode.
 */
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
    // The old canvas and transform move into the members while the new ones take their place. The
    // bitmap is kept as a pointer only, so it has to outlive this object.
    CanvasChange(PageOutput& output, Bitmap& canvas, const AffineTransform& pageToDevice)
        : output(output),
          canvas(std::exchange(output.canvas, &canvas)),
          pageToDevice(std::exchange(output.pageToDevice, pageToDevice)) {}
    ~CanvasChange() {
        output.canvas = canvas;
        output.pageToDevice = pageToDevice;
    }
    // A copy would put the old canvas back a second time, perhaps in the middle of another change.
    CanvasChange(const CanvasChange&) = delete;

  private:
    PageOutput& output;
    Bitmap* const canvas;
    const AffineTransform pageToDevice;
};

namespace {

// What a tile holds knows nothing of the page that is painted with it.
void useInitialState(GfxState& state) {
    // Nothing here puts the old values back. Whoever still needs the page's opacity or blend mode
    // has to hand them to the canvas first, as the callers do with useFill.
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

// The centre stays where it is: about 0.5, a scale of 2 takes 1 to 1.5. In a chain of
// concatenating, the leftmost transform is applied first.
AffineTransform scaleAbout(Point center, double x, double y) {
    return AffineTransform::translation(-center.x, -center.y)
        .concatenating(AffineTransform::scale(x, y))
        .concatenating(AffineTransform::translation(center.x, center.y));
}

// Moves the edges of a box onto the nearest between pixels.
AffineTransform toWholePixels(const Rect& box) {
    // The tiny addition makes 2.4999999 and 2.5 both go to 3. Without it, rounding errors could
    // send the shared edge of two neighbours to different pixels.
    const auto edge = [](double place) { return std::floor(place + 0.5 + 1e-6); };
    const double left = edge(box.minX()), low = edge(box.minY());
    const double width = edge(box.maxX()) - left, height = edge(box.maxY()) - low;
    if (width == 0 || height == 0) return {};
    // A box from 10.4 to 20.6 gets the edges 10 and 21: it is stretched by 11 / 10.2 from its
    // origin and then moved by -0.4. The division is sound, as a box without extent has returned
    // above.
    return scaleAbout(box.origin(), width / box.extentX(), height / box.extentY())
        .concatenating(AffineTransform::translation(left - box.minX(), low - box.minY()));
}

// Whether tiles can be drawn one by one. Their sides don't tell: the columns and rows of flat ones
// lie close together, however long those are.
bool areFewInView(const AffineTransform& pixelsToTiles) {
    constexpr double narrowest = 16, leastProduct = 128 * 128;  // in pixels
    constexpr double farthest = 1e12;  // in tiles; much further out, they can't be counted
    // The distance in pixels between neighbouring column lines, measured at right angles to them,
    // so slanted tiles count as narrow as they are. Tiles of 100 by 200 pass with a product of
    // 20000; tiles of 20 by 500 don't, as 10000 is below 16384.
    const double columnWidth = 1 / std::hypot(pixelsToTiles.a, pixelsToTiles.c);
    const double rowHeight = 1 / std::hypot(pixelsToTiles.b, pixelsToTiles.d);
    return std::min(columnWidth, rowHeight) > narrowest && columnWidth * rowHeight > leastProduct &&
           std::hypot(pixelsToTiles.tx, pixelsToTiles.ty) < farthest;
}

}  // namespace

// Draws what can be seen in an area of the plane on which the tiles begin at whole numbers. They
// leave no seams: upright ones meet between pixels, and others overlap a little.
void PageOutput::drawTiles(GfxState* state, Gfx& interpreter, GfxTilingPattern& pattern,
                           const AffineTransform& toUser, const AffineTransform& toTiles,
                           const Rect& area) {
    // Goes by the current pageToDevice, so the same code draws onto the page or, during a
    // CanvasChange, into the bitmap of a tile.
    const AffineTransform toDevice = transformOf(state->getCTM()).concatenating(pageToDevice);
    const AffineTransform tilesToDevice =
        toTiles.inverted().concatenating(toUser).concatenating(toDevice);
    const auto isUnseen = [](double length) { return std::abs(length) < 0.01; };
    // Quarter turns count as upright, too, since their edges also run along rows and columns of
    // pixels.
    const bool isUpright = (isUnseen(tilesToDevice.b) && isUnseen(tilesToDevice.c)) ||
                           (isUnseen(tilesToDevice.a) && isUnseen(tilesToDevice.d));
    constexpr double overlap = 1.5;  // in pixels
    // Grows a tile about its own middle by 1.5 pixels in all: one that is 100 pixels wide is
    // scaled by 1.015 and gains 0.75 on either side.
    const AffineTransform enlarged =
        scaleAbout(toTiles.inverted().apply(Point{0.5, 0.5}),
                   1 + overlap / std::hypot(tilesToDevice.a, tilesToDevice.b),
                   1 + overlap / std::hypot(tilesToDevice.c, tilesToDevice.d));

    constexpr double farthest = 8;
    const double* box = pattern.getBBox();
    const auto reach = [&](double length) {  // over the tile's neighbours, too
        return std::clamp(std::ceil(std::abs(length)), 1.0, farthest);
    };
    // Starts early enough for tiles whose box is larger than their step. If the box spans 2.5
    // steps and the area begins at 4.2, reach is 3 and the first column is 2, which still extends
    // to 4.5. Boxes of more than eight steps are followed no further than that, which bounds the
    // work.
    const double firstColumn = std::floor(area.minX()) + 1 - reach((box[2] - box[0]) * toTiles.a);
    const double firstRow = std::floor(area.minY()) + 1 - reach((box[3] - box[1]) * toTiles.d);
    for (double row = firstRow; row < area.maxY(); row++) {
        for (double column = firstColumn; column < area.maxX(); column++) {
            AffineTransform place = toUser.translated(column / toTiles.a, row / toTiles.d);
            // The edges are rounded in device space, but drawForm wants a matrix that leads to
            // user space, hence the way there and back. Neighbours round the same shared edge and
            // so get the same pixel border.
            if (isUpright)
                place = place.concatenating(toDevice)
                            .concatenating(toWholePixels(tilesToDevice.apply({column, row, 1, 1})))
                            .concatenating(toDevice.inverted());
            else
                place = enlarged.concatenating(place);
            // Overlapping tiles are painted in rising order of rows, and of columns within a row,
            // so later ones cover earlier ones.
            const double matrix[] = {place.a, place.b, place.c, place.d, place.tx, place.ty};
            interpreter.drawForm(pattern.getContentStream(), pattern.getResDict(), matrix, box);
        }
    }
}

Image PageOutput::drawTile(GfxState* state, Gfx& interpreter, GfxTilingPattern& pattern,
                           const AffineTransform& toUser, const AffineTransform& toTiles, int width,
                           int height) {
    // Must be declared before the change, so that it is destroyed after the canvas has been put
    // back. Its space is still that of the page's canvas.
    Bitmap tile(width, height, *canvas->colorSpace(), BitmapContext::Depth::bits8);
    // Chosen so that the state's matrix cancels out: drawTiles puts toUser and that matrix in
    // front, which leaves toTiles and the scale. The tile from 0 to 1 thus fills the bitmap
    // exactly.
    const CanvasChange change(*this, tile,
                              toUser.concatenating(transformOf(state->getCTM()))
                                  .inverted()
                                  .concatenating(toTiles)
                                  .concatenating(AffineTransform::scale(width, height)));
    useInitialState(*state);
    // Only one tile is in view, but its neighbours are drawn as well where their boxes reach into
    // it. With a reach of 3, that means columns -2, -1 and 0.
    drawTiles(state, interpreter, pattern, toUser, toTiles, {0, 0, 1, 1});
    return tile.image();
}

// Small tiles are drawn once, as a picture: there may be very many of them. What is small mustn't
// depend on how much of the page is in view: what comes into view later has to look the same.
bool PageOutput::tilingPatternFill(GfxState* state, Gfx* interpreter, Catalog*,
                                   GfxTilingPattern* pattern, const double* transform, int left,
                                   int low, int right, int high, double stepX, double stepY) {
    // Counted as double, since the differences and their product could overflow an int. For a
    // single tile, false leaves the drawing to Poppler.
    const double count = (double{1} * right - left) * (double{1} * high - low);
    if (count <= 1) return false;
    useFill(state);
    const AffineTransform toUser = transformOf(transform);
    const AffineTransform toPixels = toUser.concatenating(canvas->toPixels());
    if (toPixels.determinant() == 0 || !toPixels.inverted().isFinite()) return true;
    const double* box = pattern->getBBox();
    // Puts the lowest corner of the box at 0 and makes each step 1. With a box from 5 and a step
    // of 20, the place 25 becomes 1.
    const AffineTransform toTiles =
        AffineTransform::translation(-std::min(box[0], box[2]), -std::min(box[1], box[3]))
            .concatenating(AffineTransform::scale(1 / stepX, 1 / stepY));
    const AffineTransform pixelsToTiles = toPixels.inverted().concatenating(toTiles);

    // In pixels. Larger ones are drawn sooner than their picture is painted.
    constexpr double largestArea = 512 * 512;
    const double width = std::hypot(toPixels.a, toPixels.b) * stepX;
    const double height = std::hypot(toPixels.c, toPixels.d) * stepY;
    if (width * height > largestArea && areFewInView(pixelsToTiles)) {
        // Has to come before updatePatternOpacity, or a layer might be left open.
        if (canvas->clipPixels().isEmpty()) return true;
        updatePatternOpacity(state);
        drawTiles(state, *interpreter, *pattern, toUser, toTiles,
                  pixelsToTiles.apply(canvas->clipPixels().rect()));
        clearPatternOpacity(state);
        return true;
    }
    // Keeps either side of the picture within 16384 pixels, even where a tile is very long and
    // thin.
    constexpr double longest = (1 << 14) / double{TileSource::fineness};  // of mere lines
    const Size sides{std::min(width, longest), std::min(height, longest)};
    // Flat tiles have two long sides. Their picture is no larger than that of others.
    const double fineness =
        TileSource::fineness * std::min(1.0, std::sqrt(largestArea / (sides.width * sides.height)));
    const auto pixelCount = [&](double length) {
        // Even a tile thinner than a pixel needs a bitmap of at least one.
        return static_cast<int>(std::max(1.0, std::ceil(length * fineness)));
    };
    const Image tile = drawTile(state, *interpreter, *pattern, toUser, toTiles,
                                pixelCount(sides.width), pixelCount(sides.height));
    canvas->fillClip(TileSource(tile, pixelsToTiles));
    return true;
}

bool PageOutput::beginLayerIfNeeded(GfxState* state) {
    // The canvas must know the page's fill before it is asked whether it paints plainly.
    // Afterwards the state is reset, so that what is drawn inside doesn't apply the page's opacity
    // again. If this returns true, the caller has to end the layer.
    useFill(state);
    const bool isNeeded = !canvas->paintsPlainly() || canvas->hasSoftMask() || canvas->knocksOut();
    if (isNeeded) canvas->beginLayer();
    useInitialState(*state);
    return isNeeded;
}

// A pattern is painted as one, although its tiles may overlap.
void PageOutput::updatePatternOpacity(GfxState* state) {
    // A stack, because a tile may itself be painted with patterns. Each call needs its
    // clearPatternOpacity, in reverse order.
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
        // Locations run from 0 to 1 whatever the domain: with one from 2 to 4, the location 0.5
        // asks for the colour at 3.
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
        // The middle is added first, with all that it needs, so stops stay in order and the next
        // one is then compared with a closer neighbour. Samples lie 1 / 256 apart, so even a sharp
        // jump is halved no more than nine times before the distance falls below 1e-5.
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
    // Once the current saved state has a layer, further calls leave it alone, so there is no
    // second one to end.
    if (!stateHasLayer.back()) stateHasLayer.back() = beginLayerIfNeeded(state);
}

bool PageOutput::functionShadedFill(GfxState* state, GfxFunctionShading* shading) {
    useFill(state);
    const AffineTransform toUser = transformOf(shading->getMatrix());
    const AffineTransform toPixels = toUser.concatenating(canvas->toPixels());
    if (toPixels.determinant() == 0 || !toPixels.inverted().isFinite()) return true;
    double left, low, right, high;
    shading->getDomain(&left, &low, &right, &high);
    // The domain is a rectangle in the shading's own coordinates. It is clipped as a path because
    // it may be slanted on the page.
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
    // An axis without length has no direction along which colours could change, so nothing is
    // painted.
    if (start == end) return true;
    useFill(state);
    canvas->save();
    // Without extension, what lies before the start or behind the end stays free.
    const Point along = end - start, aside{-along.y, along.x};
    constexpr double far = 1e5;
    // Far away in terms of the axis: if it runs from 0 to 10, an extended end lies at 1000010, and
    // the strip reaches 1000000 to either side. If both ends are extended, no strip is needed.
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
    // From here on, this name hides the member that ramp has just used to convert colours.
    const ColorRamp colors = ramp(*shading);
    // Only circles about one centre that grow outwards can be drawn as a plain radial gradient.
    // All others, also equal or shrinking ones, go through CircleGradient, which needs a canvas
    // transform that can be inverted.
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
    // The plain gradient starts at the centre rather than at the inner circle, so the stops move
    // outwards. With radii 2 and 8, inner is 0.25 and the stop at 0.5 goes to 0.625, which is
    // radius 5, midway between the circles.
    for (ColorRamp::Stop& stop : stops) stop.location = inner + (1 - inner) * stop.location;

    useFill(state);
    canvas->save();
    const auto circle = [&](double radius) {
        return Path::ellipse({start.x - radius, start.y - radius, 2 * radius, 2 * radius});
    };
    if (!shading->getExtend1()) canvas->clip(circle(endRadius), FillRule::nonZero);
    if (!shading->getExtend0() && startRadius > 0) {
        PathBuilder ring;
        // By the even-odd rule, the inner circle is a hole in a huge one. The outer circle is that
        // large so as not to cut off an extended end.
        ring.append(circle(startRadius)), ring.append(circle(endRadius * 1e5));
        canvas->clip(ring.build(), FillRule::evenOdd);
    }
    canvas->drawRadialGradient({colors.space(), std::move(stops)}, start, endRadius);
    canvas->restore();
    return true;
}

}  // namespace zerafin
