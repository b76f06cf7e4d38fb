#include "platform/pages/PageOutput.h"

#include <Function.h>
#include <Gfx.h>

#include <cmath>

#include "platform/pages/CircleGradient.h"
#include "platform/pages/PageDrawingLimit.h"
#include "platform/pages/PagePictures.h"
#include "platform/pages/TileSource.h"
#include "platform/path/Segment.h"

namespace zerafin {
namespace {

Path pathOf(const GfxPath& source) {
    PathBuilder path;
    for (int i = 0; i < source.getNumSubpaths(); i++) {
        const GfxSubpath& contour = *source.getSubpath(i);
        const auto point = [&](int k) { return Point{contour.getX(k), contour.getY(k)}; };
        path.move(point(0));
        for (int k = 1; k < contour.getNumPoints(); k++) {
            if (contour.getCurve(k) && k + 2 < contour.getNumPoints()) {
                path.cubic(point(k), point(k + 1), point(k + 2));
                k += 2;
            } else {
                path.line(point(k));
            }
        }
        if (contour.isClosed()) path.close();
    }
    return path.build();
}

AffineTransform transformOf(const double* m) {
    return {m[0], m[1], m[2], m[3], m[4], m[5]};
}

// Dashes too fine to be seen, or more of them than anybody draws, make a whole line.
bool canBeDashed(const Path& path, const std::vector<double>& lengths, double scale) {
    constexpr double finest = 0.05, maximumCount = 100'000;
    double period = 0, way = 0;
    for (const double length : lengths) period += length;
    forEachSegment(path.elements(), false, [&](const Segment& side) {
        for (int i = 0; i < 3; i++) way += length(side.points[i + 1] - side.points[i]);
    });
    return period * scale > finest && way / period < maximumCount;
}

// What the pen covers, to be filled under the non-zero rule.
Path strokeArea(GfxState& state, const AffineTransform& toDevice, const Path& path) {
    constexpr LineCap caps[] = {LineCap::butt, LineCap::round, LineCap::square};
    constexpr LineJoin joins[] = {LineJoin::miter, LineJoin::round, LineJoin::bevel};
    StrokeOptions options;
    options.width = state.getLineWidth();
    options.cap = caps[std::clamp(state.getLineCap(), 0, 2)];
    options.join = joins[std::clamp(state.getLineJoin(), 0, 2)];
    options.miterLimit = state.getMiterLimit();
    const double scale = std::sqrt(std::abs(toDevice.determinant()));
    if (!(scale > 0)) return {};
    if (!(options.width > 0)) options.width = 1 / scale;  // the thinnest line of the device

    double phase;
    const std::vector<double>& lengths = state.getLineDash(&phase);
    const Path line = canBeDashed(path, lengths, scale) ? path.dashed(phase, lengths) : path;
    return line.strokePieces(options);
}

BlendMode blendModeOf(GfxBlendMode mode) {
    switch (mode) {
        case gfxBlendNormal:
            return BlendMode::normal;
        case gfxBlendMultiply:
            return BlendMode::multiply;
        case gfxBlendScreen:
            return BlendMode::screen;
        case gfxBlendOverlay:
            return BlendMode::overlay;
        case gfxBlendDarken:
            return BlendMode::darken;
        case gfxBlendLighten:
            return BlendMode::lighten;
        case gfxBlendColorDodge:
            return BlendMode::colorDodge;
        case gfxBlendColorBurn:
            return BlendMode::colorBurn;
        case gfxBlendHardLight:
            return BlendMode::hardLight;
        case gfxBlendSoftLight:
            return BlendMode::softLight;
        case gfxBlendDifference:
            return BlendMode::difference;
        case gfxBlendExclusion:
            return BlendMode::exclusion;
        case gfxBlendHue:
            return BlendMode::hue;
        case gfxBlendSaturation:
            return BlendMode::saturation;
        case gfxBlendColor:
            return BlendMode::color;
        case gfxBlendLuminosity:
            return BlendMode::luminosity;
    }
    return BlendMode::normal;
}

}  // namespace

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

PageOutput::PageOutput(const PDFDocument& document, XRef& file)
    : colors(document, file), file(file) {}

void PageOutput::draw(Bitmap& bitmap, bool isGroup, const std::optional<ColorSpace>& space,
                      const std::function<void()>& interpret) {
    canvas = &bitmap;
    pageToDevice = bitmap.transform();
    antialiasing = true;
    text.build(), clippingText.build();
    letterColors.clear();
    groups.clear();
    colors.measuresLight = false;
    group.reset();
    if (!isGroup) return interpret();
    bitmap.beginGroup(mixingSpace(space));
    interpret();
    bitmap.paint(bitmap.endGroup());
}

// Between profiles of one colour model it isn't worth converting back and forth.
std::optional<ColorSpace> PageOutput::mixingSpace(const std::optional<ColorSpace>& wanted) const {
    const bool isOther = wanted && wanted->model() != canvas->colorSpace()->model();
    return isOther && wanted->model() != ColorModel::lab ? wanted : std::nullopt;
}

void PageOutput::saveState(GfxState*) {
    PageDrawingLimit::check();
    canvas->save();
}

void PageOutput::useTransform(GfxState* state) {
    PageDrawingLimit::check();
    canvas->setTransform(transformOf(state->getCTM()).concatenating(pageToDevice));
}

Color PageOutput::fillColor(GfxState* state) {
    if (!letterColors.empty() && letterColors.back()) return *letterColors.back();
    return colors.color(*state->getFillColorSpace(), *state->getFillColor());
}

void PageOutput::useFill(GfxState* state) {
    useTransform(state);
    canvas->setAntialiasing(antialiasing);
    canvas->setBlendMode(blendModeOf(state->getBlendMode()));
    canvas->setAlpha(state->getFillOpacity());
    if (state->getFillColorSpace()->getMode() != csPattern) canvas->setFillColor(fillColor(state));
}

void PageOutput::useStroke(GfxState* state) {
    useFill(state);
    if (!letterColors.empty() && letterColors.back()) return;
    canvas->setAlpha(state->getStrokeOpacity());
    if (state->getStrokeColorSpace()->getMode() != csPattern)
        canvas->setFillColor(colors.color(*state->getStrokeColorSpace(), *state->getStrokeColor()));
}

void PageOutput::fill(GfxState* state) {
    useFill(state);
    canvas->fill(pathOf(*state->getPath()), FillRule::nonZero);
}

void PageOutput::eoFill(GfxState* state) {
    useFill(state);
    canvas->fill(pathOf(*state->getPath()), FillRule::evenOdd);
}

void PageOutput::strokePath(GfxState* state, const Path& path) {
    useStroke(state);
    canvas->fill(strokeArea(*state, canvas->transform(), path), FillRule::nonZero);
}

void PageOutput::stroke(GfxState* state) {
    strokePath(state, pathOf(*state->getPath()));
}

void PageOutput::clip(GfxState* state) {
    useTransform(state);
    canvas->clip(pathOf(*state->getPath()), FillRule::nonZero);
}

void PageOutput::eoClip(GfxState* state) {
    useTransform(state);
    canvas->clip(pathOf(*state->getPath()), FillRule::evenOdd);
}

void PageOutput::clipToStrokePath(GfxState* state) {
    useTransform(state);
    canvas->clip(strokeArea(*state, canvas->transform(), pathOf(*state->getPath())),
                 FillRule::nonZero);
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

    const double* corners = pattern->getBBox();
    const Rect box = Rect::fromEdges(corners[0], corners[1], corners[2], corners[3]).standardized();
    const AffineTransform toTiles =
        AffineTransform::translation(-box.x, -box.y)
            .concatenating(AffineTransform::scale(1 / stepX, 1 / stepY));
    const auto pixelCount = [](double length, int limit) {
        return static_cast<int>(
            std::clamp(std::ceil(length * TileSource::fineness), 1.0, 1.0 * limit));
    };
    Bitmap tile(pixelCount(width, canvas->width()), pixelCount(height, canvas->height()),
                *canvas->colorSpace(), BitmapContext::Depth::bits8);

    // What reaches over the edge of a tile shows on its neighbours.
    constexpr double farthest = 8;
    const int columns = static_cast<int>(std::clamp(std::ceil(box.width / stepX), 1.0, farthest));
    const int rows = static_cast<int>(std::clamp(std::ceil(box.height / stepY), 1.0, farthest));
    state->setFillOpacity(1);
    state->setStrokeOpacity(1);
    state->setBlendMode(gfxBlendNormal);
    {
        const CanvasChange change(
            *this, tile,
            toUser.concatenating(transformOf(state->getCTM()))
                .inverted()
                .concatenating(toTiles)
                .concatenating(AffineTransform::scale(tile.width(), tile.height())));
        for (int row = 1 - rows; row <= 0; row++) {
            for (int column = 1 - columns; column <= 0; column++) {
                const AffineTransform place = toUser.translated(column * stepX, row * stepY);
                const double matrix[] = {place.a, place.b, place.c, place.d, place.tx, place.ty};
                interpreter->drawForm(pattern->getContentStream(), pattern->getResDict(), matrix,
                                      corners);
            }
        }
    }
    canvas->fillClip(TileSource(tile.image(), toPixels.inverted().concatenating(toTiles)));
    return true;
}

// A pattern is painted as one, although its tiles may overlap.
void PageOutput::updatePatternOpacity(GfxState* state) {
    useFill(state);
    patternHasLayer.push_back(!canvas->paintsPlainly() || canvas->hasSoftMask());
    if (!patternHasLayer.back()) return;
    canvas->beginLayer();
    state->setFillOpacity(1);
    state->setStrokeOpacity(1);
    state->setBlendMode(gfxBlendNormal);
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

bool PageOutput::beginType3Char(GfxState*, double, double, double, double, CharCode, const Unicode*,
                                int) {
    letterColors.push_back(letterColors.empty() ? std::nullopt : letterColors.back());
    return false;  // still to be drawn
}

void PageOutput::type3D1(GfxState* state, double, double, double, double, double, double) {
    if (letterColors.empty() || letterColors.back() ||
        state->getFillColorSpace()->getMode() == csPattern)
        return;
    letterColors.back() = fillColor(state);
}

void PageOutput::beginString(GfxState* state, const GooString*) {
    font = nullptr;
    const auto& wanted = state->getFont();
    if (!wanted || wanted->getType() == fontType3) return;
    const auto [entry, isNew] = fonts.try_emplace(wanted->getID()->num);
    if (isNew) entry->second = PageFont::load(*wanted, file);
    font = entry->second;
}

void PageOutput::drawChar(GfxState* state, double x, double y, double, double, double originX,
                          double originY, CharCode code, int, const Unicode* characters,
                          int length) {
    if (!font || state->getRender() == 3) return;
    const double* m = state->getTextMat();
    const double height = state->getFontSize(), width = height * state->getHorizScaling();
    const AffineTransform placement{m[0] * width,  m[1] * width, m[2] * height,
                                    m[3] * height, x - originX,  y - originY};
    if (const auto outline = font->outline(
            code, std::span(characters, characters ? std::max(length, 0) : 0), placement))
        text.append(*outline);
}

void PageOutput::endString(GfxState* state) {
    if (text.isEmpty()) return;
    const Path string = text.build();
    const int mode = state->getRender();
    if (mode == 0 || mode == 2 || mode == 4 || mode == 6) {
        useFill(state);
        canvas->fill(string, FillRule::nonZero);
    }
    if (mode == 1 || mode == 2 || mode == 5 || mode == 6) strokePath(state, string);
    if (mode >= 4) clippingText.append(string, transformOf(state->getCTM()));
}

void PageOutput::endTextObject(GfxState* state) {
    // Poppler fills letters with a pattern by filling the clip that they leave. Letters that are
    // small drawings of their own have done it already.
    const bool isDone = state->getRender() >= 4 && state->getFont() &&
                        state->getFont()->getType() == fontType3 &&
                        state->getFillColorSpace()->getMode() == csPattern;
    if (clippingText.isEmpty() && !isDone) return;
    canvas->setTransform(pageToDevice);
    canvas->clip(clippingText.build(), FillRule::nonZero);
}

// Fills the unit square.
void PageOutput::placePicture(const Image& image, bool interpolate) {
    // Much enlarged, pixels are meant to be seen, unless the page says otherwise.
    constexpr double muchEnlarged = 4;
    const double area = std::abs(canvas->transform().determinant());
    const bool isSmooth =
        interpolate || area < muchEnlarged * muchEnlarged * image.width() * image.height();
    canvas->setInterpolation(isSmooth ? Interpolation::high : Interpolation::none);
    canvas->draw(image, {0, 0, 1, 1});
}

void PageOutput::drawPicture(GfxState* state, Object* ref, bool isInline, bool interpolate,
                             const std::function<std::optional<Image>()>& read) {
    const bool canBeKept = !isInline && ref && ref->isRef() && !colors.measuresLight;
    std::optional<Image> image = canBeKept ? pictures.find(ref->getRefNum()) : std::nullopt;
    if (!image) {
        image = read();
        if (!image) return;
        if (canBeKept) pictures.store(ref->getRefNum(), *image, image->byteCount());
    }
    useFill(state);
    placePicture(*image, interpolate);
}

void PageOutput::drawImage(GfxState* state, Object* ref, Stream* stream, int width, int height,
                           GfxImageColorMap* map, bool interpolate, const int* maskColors,
                           bool isInline) {
    drawPicture(state, ref, isInline, interpolate, [&] {
        return readPicture({*stream, width, height}, *map, colors, maskColors);
    });
}

void PageOutput::drawMaskedImage(GfxState* state, Object* ref, Stream* stream, int width,
                                 int height, GfxImageColorMap* map, bool interpolate, Stream* mask,
                                 int maskWidth, int maskHeight, bool maskInvert, bool) {
    drawPicture(state, ref, false, interpolate, [&] {
        const PictureOpacity opacity = readStencil({*mask, maskWidth, maskHeight}, maskInvert);
        return readPicture({*stream, width, height}, *map, colors, nullptr, &opacity);
    });
}

void PageOutput::drawSoftMaskedImage(GfxState* state, Object* ref, Stream* stream, int width,
                                     int height, GfxImageColorMap* map, bool interpolate,
                                     Stream* mask, int maskWidth, int maskHeight,
                                     GfxImageColorMap* maskMap, bool) {
    drawPicture(state, ref, false, interpolate, [&] {
        const PictureOpacity opacity = readOpacity({*mask, maskWidth, maskHeight}, *maskMap);
        return readPicture({*stream, width, height}, *map, colors, nullptr, &opacity);
    });
}

void PageOutput::drawImageMask(GfxState* state, Object*, Stream* stream, int width, int height,
                               bool invert, bool interpolate, bool) {
    const PictureOpacity stencil = readStencil({*stream, width, height}, invert);
    if (stencil.values.empty()) return;
    useFill(state);
    placePicture(filledStencil(stencil, fillColor(state)), interpolate);
}

// A stencil filled with a pattern: the pattern is drawn through it.
void PageOutput::setSoftMaskFromImageMask(GfxState* state, Object*, Stream* stream, int width,
                                          int height, bool invert, bool, double*) {
    canvas->save();
    const PictureOpacity stencil = readStencil({*stream, width, height}, invert);
    useTransform(state);
    canvas->beginLayer();
    if (!stencil.values.empty())
        placePicture(filledStencil(stencil, {ColorSpace::genericGray(), {0}, 1}), false);
    canvas->setSoftMask(canvas->endGroup(), std::nullopt, nullptr);
}

void PageOutput::unsetSoftMaskFromImageMask(GfxState*, double*) {
    canvas->restore();
}

// Asked only for groups that mix with what lies below. Knockout groups are among them: that their
// parts hide each other is not shown.
bool PageOutput::checkTransparencyGroup(GfxState* state, bool) {
    if (state->getBlendMode() != gfxBlendNormal)
        nextKind = GroupKind::isolated;
    else if (state->getFillOpacity() != 1 || canvas->hasSoftMask())
        nextKind = GroupKind::onBackdrop;
    else
        nextKind = GroupKind::open;
    return nextKind != GroupKind::open;
}

void PageOutput::beginTransparencyGroup(GfxState*, const double*, GfxColorSpace* space,
                                        bool isolated, bool, bool forSoftMask) {
    const GroupKind kind = isolated || forSoftMask ? GroupKind::isolated : nextKind;
    groups.push_back({space, kind, colors.measuresLight});
    colors.measuresLight |= forSoftMask;
    if (colors.measuresLight && kind == GroupKind::isolated)
        canvas->beginGroup(mixingSpace(ColorSpace::sRGB()));
    else if (kind == GroupKind::isolated)
        canvas->beginGroup(mixingSpace(space ? colors.sameSpace(*space) : std::nullopt));
    else if (kind == GroupKind::onBackdrop)
        canvas->beginGroupOnBackdrop();
}

void PageOutput::endTransparencyGroup(GfxState*) {
    colors.measuresLight = groups.back().measuredLight;
    if (groups.back().kind != GroupKind::open) group = canvas->endGroup();
}

void PageOutput::paintTransparencyGroup(GfxState* state, const double*) {
    const bool isOpen = groups.back().kind == GroupKind::open;
    groups.pop_back();
    if (isOpen) return;
    useFill(state);
    canvas->paint(*std::exchange(group, std::nullopt));
}

void PageOutput::setSoftMask(GfxState*, const double*, bool alpha, Function* transfer,
                             GfxColor* backdrop) {
    GfxColorSpace* space = groups.back().space;
    groups.pop_back();
    std::optional<Bitmap::Luminosity> luminosity;
    if (!alpha) {
        GfxGray gray = 0;
        if (space && backdrop) space->getGray(backdrop, &gray);
        luminosity = {colToDbl(gray)};
    }
    const auto apply = [&](double level) {
        double result = 0;
        transfer->transform(&level, &result);
        return result;
    };
    canvas->setSoftMask(*std::exchange(group, std::nullopt), luminosity,
                        transfer ? std::function<double(double)>(apply) : nullptr);
}

}  // namespace zerafin
