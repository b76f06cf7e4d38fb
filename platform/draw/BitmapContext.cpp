/*
 * Draws shapes, pictures, gradients and groups of these into sheets of premultiplied pixels. As a
 * rule a drawing call is mapped to pixels, scanned into coverage within the clip's box, multiplied
 * by the clip and the soft mask, and passed to paintOnSheet, which makes room in the current sheet
 * and blends there. Beginning a layer stores sheet and state and goes on with a fresh sheet;
 * ending it restores both before the layer is painted as one. Drawing in parts lets threads share
 * one sheet, each clipped to its own rows.
 */
#include <cmath>
#include <new>
#include <thread>

#include "platform/base/Parallel.h"
#include "platform/draw/Bitmap.h"
#include "platform/draw/Blending.h"
#include "platform/draw/Rectangles.h"

namespace zerafin {
namespace {

constexpr int longestSide = 32767;               // of the scan converter's sheets
constexpr std::int64_t leastBandArea = 1 << 15;  // in pixels, for a thread to be worth its start

// Edges this close to a pixel's are on it: the scan converter rounds to 1/256.
std::optional<PixelBox> wholePixels(const Rect& rect, const PixelBox& limits) {
    // Written so that NaN fails too. The tolerance is half of a 256th: 10.001 counts as 10, while
    // 10.003 leaves the caller to draw with partial coverage.
    for (const double edge : {rect.minX(), rect.minY(), rect.maxX(), rect.maxY()})
        if (!(std::abs(edge - std::round(edge)) < 1.0 / 512)) return std::nullopt;
    return PixelBox::around(Rect::fromEdges(std::round(rect.minX()), std::round(rect.minY()),
                                            std::round(rect.maxX()), std::round(rect.maxY())),
                            limits);
}

// The picture's own pixels, where they fall on those that are painted on.
std::optional<PixelBox> placeOfCopy(const Image& image, const AffineTransform& imageToPixels) {
    if (imageToPixels.b != 0 || imageToPixels.c != 0) return std::nullopt;
    const Rect whole{0, 0, double(image.width()), double(image.height())};
    constexpr int far = 1 << 20;
    const auto box = wholePixels(imageToPixels.apply(whole), {-far, -far, far, far});
    const bool isCopy = box && imageToPixels.a > 0 && imageToPixels.d > 0 &&
                        box->width() == image.width() && box->height() == image.height();
    return isCopy ? box : std::nullopt;
}

std::uint8_t product(int a, int b) {
    return blending::Scale<std::uint8_t>::narrow(a * b);
}

// Changes the shape's coverage in place, so whoever needs it as it was must copy it first. The
// mask has to reach over the shape's whole box.
void multiply(const CoverageScanner::Shape& shape, const Mask& mask) {
    for (int y = shape.box.top; y < shape.box.bottom; y++) {
        std::uint8_t* row = shape.row(shape.box.left, y);
        const std::uint8_t* other = mask.coverage().row(shape.box.left, y);
        std::transform(row, row + shape.box.width(), other, row, product);
    }
}

Mask maskOf(const CoverageScanner::Shape& shape) {
    Mask mask{shape.box, {}};
    mask.bytes.reserve(static_cast<std::size_t>(shape.box.width()) * shape.box.height());
    for (int y = shape.box.top; y < shape.box.bottom; y++) {
        const std::uint8_t* row = shape.row(shape.box.left, y);
        mask.bytes.insert(mask.bytes.end(), row, row + shape.box.width());
    }
    return mask;
}

// Adds to the mask what is covered in the box.
void unite(Mask& mask, const PixelBox& box, const Coverage& coverage) {
    // The box must lie within the mask's. What stays uncovered is multiplied, so two halves give
    // about three quarters: 255 - 127 * 127 / 255 is some 192. A coverage without rows stands for
    // a box covered in full.
    for (int y = box.top; y < box.bottom; y++) {
        std::uint8_t* to =
            &mask.bytes[static_cast<std::size_t>(y - mask.box.top) * mask.box.width() +
                        (box.left - mask.box.left)];
        const std::uint8_t* from = coverage.row(box.left, y);
        for (int x = 0; x < box.width(); x++)
            to[x] = from ? 255 - product(255 - to[x], 255 - from[x]) : 255;
    }
}

}  // namespace

std::unique_ptr<BitmapContext> BitmapContext::create(int width, int height, const ColorSpace& space,
                                                     Depth depth) {
    if (width < 1 || height < 1 || width > longestSide || height > longestSide ||
        space.model() == ColorModel::lab)
        return nullptr;
    try {
        return std::make_unique<Bitmap>(width, height, space, depth);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

Bitmap::Bitmap(int width, int height, const ColorSpace& space, Depth depth)
    : ownSpace(space),
      depth(depth),
      size{0, 0, width, height},
      scanner(width, height, 0, height),
      sheet(PixelSheet::create(space.model(), depth)),
      space(space) {
    sheet->grow(size);
    state.clip = {size, nullptr, size, Rect::fromEdges(0, 0, width, height)};
}

// Makes the context for one band of drawInParts(). It paints on the same sheet, but its clip ends
// at the band's rows, so no two bands touch one pixel. Open layers and saved states are not taken
// over.
Bitmap::Bitmap(const Bitmap& whole, const PixelBox& rows)
    : ownSpace(whole.ownSpace),
      depth(whole.depth),
      size(whole.size),
      scanner(size.width(), size.height(), rows.top, rows.bottom),
      sheet(whole.sheet),
      space(whole.space),
      state(whole.state) {
    state.clip.box = rows;
    state.clip.free = state.clip.free.intersected(rows);
}

// Layers begun since the matching save are closed first and their pixels dropped, not painted.
// With one state saved, a layer begun afterwards has savedStates 1 and goes; one begun before has
// 0 and stays open.
void Bitmap::restore() {
    if (saved.empty()) return;
    while (!layers.empty() && layers.back().savedStates >= saved.size()) endGroup();
    state = std::move(saved.back());
    saved.pop_back();
}

std::optional<Rect> Bitmap::pixelRectangle(const Rect& rect) const {
    const AffineTransform map = toPixels();
    const bool keepsAxes = (map.b == 0 && map.c == 0) || (map.a == 0 && map.d == 0);
    const Rect mapped = map.apply(rect);
    return keepsAxes && mapped.isFinite() ? std::optional(mapped) : std::nullopt;
}

// While the clips so far are upright rectangles, their exact intersection is kept and the mask
// made anew from it; otherwise the new coverage is multiplied with the old mask. This matters for
// common edges: two clips ending at 0.5 leave a pixel half covered, where multiplying would leave
// a quarter.
void Bitmap::clip(const Path& path, FillRule rule) {
    Clip& clip = state.clip;
    const auto traced = tracedRectangle(path);
    const auto mapped = traced ? pixelRectangle(*traced) : std::nullopt;
    if (mapped && clip.rectangle) {
        const Rect remaining = clip.rectangle->intersected(*mapped);
        if (remaining == clip.rectangle) return;
        clip.rectangle = remaining;
        if (remaining.isNull()) {
            clip = {{}, nullptr, {}, remaining};
        } else if (const auto pixels = wholePixels(remaining, clip.box)) {
            clip = {*pixels, nullptr, *pixels, remaining};
        } else {
            clip.mask = nullptr;
            // The rectangle is in pixels already, hence no transform. Inset by one and rounded
            // outwards, it gives the pixels covered in full: 0.5 to 10.5 becomes 1.5 to 9.5, thus
            // pixels 1 to 9.
            useClipMask(
                scanner.fill(Path::rectangle(remaining), {}, rule, state.antialiasing, clip.box),
                PixelBox::around(remaining.inset(1, 1), clip.box));
        }
        return;
    }
    clip.rectangle.reset();
    if (const auto pixels = mapped ? wholePixels(*mapped, clip.box) : std::nullopt) {
        // The old mask stays and may now reach beyond the box, so its rows have to be looked up by
        // position, not from its start.
        clip.box = *pixels;
        clip.free = clip.free.intersected(clip.box);
        return;
    }
    const PixelBox free = mapped ? PixelBox::around(mapped->inset(1, 1), clip.box) : PixelBox();
    const auto shape = scanner.fill(path, toPixels(), rule, state.antialiasing, clip.box);
    // Has to come before useClipMask(), which replaces the old mask.
    if (clip.limits(shape.box)) multiply(shape, *clip.mask);
    useClipMask(shape, free.intersected(clip.free));
}

void Bitmap::clip(Mask mask) {
    Clip& clip = state.clip;
    clip.box = clip.box.intersected(mask.box);
    Mask both;
    if (!clip.box.isEmpty() && clip.limits(clip.box)) {
        coverage(clip, &mask, both);
        mask = std::move(both);
    }
    clip = {clip.box, std::make_shared<Mask>(std::move(mask)), {}, std::nullopt};
}

void Bitmap::useClipMask(const CoverageScanner::Shape& shape, const PixelBox& free) {
    state.clip = {shape.box, std::make_shared<Mask>(maskOf(shape)), free, state.clip.rectangle};
}

Rect Bitmap::clipBoundingBox() const {
    const PixelBox& box = state.clip.box;
    if (box.isEmpty()) return Rect::null();
    return toUser(Rect::fromEdges(box.left, height() - box.bottom, box.right, height() - box.top));
}

// The backdrop is taken first, as this may put another sheet in place of the current one; only
// then can the sheet's box be read.
PixelSheet& Bitmap::sheetFor(const PixelBox& box) {
    if (state.mode != BlendMode::normal && !layers.empty()) takeBackdrop(layers.size() - 1);
    const PixelBox now = sheet->box();
    if (now.contains(box)) return *sheet;
    PixelBox wanted = now.united(box);
    if (!now.isEmpty()) {  // more is likely to follow on the same side
        const int dx = wanted.width() / 2, dy = wanted.height() / 2;
        if (wanted.left < now.left) wanted.left -= dx;
        if (wanted.top < now.top) wanted.top -= dy;
        if (wanted.right > now.right) wanted.right += dx;
        if (wanted.bottom > now.bottom) wanted.bottom += dy;
        // Only a layer's sheet can be too small, as the bottom one has its full size from the
        // constructor. The clip from before the layer bounds what is drawn in it.
        wanted = wanted.intersected(layers.back().state.clip.box);
    }
    sheet->grow(wanted);
    return *sheet;
}

// Gives premultiplied components, then alpha: red at alpha 0.5, with 0.5 in the state, becomes
// 0.25, 0, 0, 0.25. Inks are inverted last, since sheets hold the light they leave.
std::array<float, 5> Bitmap::pixel(const Color& color) const {
    const Color converted = color.converted(space);
    const double alpha = color.alpha * state.alpha;
    const int count = space.componentCount();
    std::array<float, 5> result{};
    for (int i = 0; i < count; i++) result[i] = static_cast<float>(converted.components[i] * alpha);
    result[count] = static_cast<float>(alpha);
    invertInks(space.model(), std::span<float>(result));
    return result;
}

// sourceIn also clears pixels that the drawing leaves bare. So the drawing goes into a layer,
// where the mode is normal again, and endLayer() then applies sourceIn to the whole clip.
template <class Draw>
void Bitmap::inLayerIfNeeded(Draw draw) {
    if (state.mode != BlendMode::sourceIn) return draw();
    beginLayer();
    draw();
    endLayer();
}

template <class Paint>
void Bitmap::paintOnSheet(const PixelBox& box, const Coverage& shape, Paint paint) {
    PixelSheet& target = sheetFor(box);
    if (!needsShapes()) return paint(target);
    if (auto& whole = layers.back().shape) unite(*whole, box, shape);
    if (!knocksOut()) return paint(target);
    // In a knockout layer an object replaces the earlier ones instead of lying on them. So it is
    // painted on a copy of the backdrop, and exchange() gets the backdrop without and with it.
    const auto before = copy(backdrop(layers.size() - 1), box);
    const auto after = copy(before.get(), box);
    paint(*after);
    target.exchange(*before, *after, box, shape);
}

// Uses up the shape, whose coverage is multiplied first by the clip, then by the soft mask. The
// copy for the group's shape is made between the two, so that it has the clip but not the soft
// mask. Without a source, the state's colour is used, and pixel() has the alpha in it.
void Bitmap::paint(const CoverageScanner::Shape& shape, const PixelSource* source, bool isClipped) {
    if (shape.box.isEmpty()) return;
    if (!isClipped && state.clip.limits(shape.box)) multiply(shape, *state.clip.mask);
    std::optional<Mask> unmasked;
    if (state.softMask) {
        if (needsShapes()) unmasked = maskOf(shape);
        multiply(shape, *state.softMask);
    }
    paintOnSheet(
        shape.box, unmasked ? unmasked->coverage() : shape.coverage(), [&](PixelSheet& target) {
            if (source)
                target.paint(shape.box, shape.coverage(), *source, state.alpha, state.mode);
            else
                target.paint(shape.box, shape.coverage(), pixel(state.color), state.mode);
        });
}

// The result may point into the clip's mask, the given mask or the last argument, so these must
// outlive it. The last is filled only when there are two masks to multiply.
Coverage Bitmap::coverage(const Clip& clip, const Mask* mask, Mask& both) {
    if (!mask) return clip.coverage();
    if (!clip.mask) return mask->coverage();
    both.box = clip.box;
    both.bytes.resize(static_cast<std::size_t>(clip.box.width()) * clip.box.height());
    std::uint8_t* to = both.bytes.data();
    for (int y = clip.box.top; y < clip.box.bottom; y++, to += clip.box.width()) {
        const std::uint8_t* row = clip.mask->coverage().row(clip.box.left, y);
        std::transform(row, row + clip.box.width(), mask->coverage().row(clip.box.left, y), to,
                       product);
    }
    return both.coverage();
}

void Bitmap::fill(std::span<const PlacedPath> paths, FillRule rule) {
    inLayerIfNeeded([&] {
        // Cut by a rectangle, a shape is covered exactly, also where both have a common edge.
        const Clip& clip = state.clip;
        // A clip and a shape both ending at 0.5 leave half a pixel this way; their product would
        // be a quarter. The clip is read in here because a layer begun for sourceIn has changed
        // it.
        const Rect* window = clip.mask && clip.rectangle ? &*clip.rectangle : nullptr;
        paint(scanner.fill(paths, toPixels(), rule, state.antialiasing, clip.box, window), nullptr,
              window);
    });
}

void Bitmap::fill(const Rect& rect) {
    if (rect.isNull()) return;
    const auto mapped = pixelRectangle(rect);
    const auto pixels = mapped ? wholePixels(*mapped, state.clip.box) : std::nullopt;
    if (!pixels || state.clip.limits(*pixels) || state.softMask ||
        state.mode == BlendMode::sourceIn)
        return fill(Path::rectangle(rect), FillRule::nonZero);
    if (pixels->isEmpty()) return;
    paintOnSheet(*pixels, {}, [&](PixelSheet& target) {
        target.paint(*pixels, {}, pixel(state.color), state.mode);
    });
}

void Bitmap::drawGradient(const ColorRamp& ramp, GradientSource::Shape shape,
                          const AffineTransform& rampToUser) {
    const AffineTransform map = rampToUser.concatenating(toPixels());
    // The source goes from pixels back to the ramp, so the map needs an inverse. Equal start and
    // end points or a radius of 0 draw nothing.
    if (ramp.stops().empty() || map.determinant() == 0 || !map.inverted().isFinite()) return;
    fillClip(GradientSource(ramp, shape, map.inverted(), space));
}

void Bitmap::fillClip(const PixelSource& source) {
    const PixelBox& box = state.clip.box;
    if (box.isEmpty()) return;
    Mask both;
    const Coverage covered = coverage(state.clip, both);
    paintOnSheet(box, state.clip.coverage(), [&](PixelSheet& target) {
        target.paint(box, covered, source, state.alpha, state.mode);
    });
}

// The ramp's 0 to 1 becomes the x axis of a square frame: from (2, 0) to (10, 0) the map is 8, 0,
// 0, 8, 2, 0, and 0.5 falls on x = 6.
void Bitmap::drawLinearGradient(const ColorRamp& ramp, Point start, Point end) {
    const Point along = end - start;
    drawGradient(ramp, GradientSource::Shape::linear,
                 {along.x, along.y, -along.y, along.x, start.x, start.y});
}

void Bitmap::drawRadialGradient(const ColorRamp& ramp, Point center, double radius) {
    drawGradient(ramp, GradientSource::Shape::radial, {radius, 0, 0, radius, center.x, center.y});
}

void Bitmap::draw(const Image& image, const Rect& rect) {
    const Rect frame = rect.standardized();
    const Size extent = image.extent();
    // Rows run down from the picture's top while y runs up: a picture 2 high in a frame from 0 to
    // 2 gets the factor -1 and the offset 2.
    const AffineTransform imageToUser{frame.width / extent.width,    0,       0,
                                      -frame.height / extent.height, frame.x, frame.maxY()};
    const AffineTransform map = imageToUser.concatenating(toPixels());
    if (rect.isEmpty() || map.determinant() == 0 || !map.inverted().isFinite()) return;
    const auto place = placeOfCopy(image, map);
    // Pixels that fall on pixels are copied, not resampled. CMYK is left out, as sheets keep it
    // inverted, and so is sourceIn, which has to reach beyond the picture.
    if (place && image.colorSpace() == space && space.model() != ColorModel::cmyk &&
        state.mode != BlendMode::sourceIn) {
        const PixelBox box = place->intersected(state.clip.box);
        if (box.isEmpty()) return;
        Mask both;
        const Coverage covered = coverage(state.clip, both);
        const CopiedImageSource source(image, place->left, place->top);
        return paintOnSheet(box, state.clip.coverage(), [&](PixelSheet& target) {
            target.paint(box, covered, source, state.alpha, state.mode);
        });
    }
    inLayerIfNeeded([&] {
        const auto shape = scanner.fill(Path::rectangle(frame), toPixels(), FillRule::nonZero,
                                        state.antialiasing, state.clip.box);
        if (shape.box.isEmpty()) return;
        const ImageSource source(image, map.inverted(), shape.box, state.interpolation, space);
        paint(shape, &source);
    });
}

void Bitmap::beginGroup(const std::optional<ColorSpace>& wanted) {
    auto fresh = PixelSheet::create(wanted.value_or(space).model(), depth);
    std::unique_ptr<Mask> shape;
    if (needsShapes()) {
        const PixelBox& box = state.clip.box;
        shape = std::make_unique<Mask>(Mask{box, {}});
        if (!box.isEmpty()) shape->bytes.resize(std::size_t(box.width()) * box.height());
    }
    layers.push_back({nullptr, space, false, false, state, saved.size(), false, std::move(shape)});
    layers.back().below = std::exchange(sheet, std::move(fresh));
    space = wanted.value_or(space);
    // The clip limits the layer as a whole.
    state.clip = {state.clip.box, nullptr, state.clip.box, state.clip.rectangle};
    // These wait in the layer's stored state and act once, when the layer is painted. Applied here
    // too, alpha 0.5 would come out as 0.25.
    state.softMask = nullptr;
    state.alpha = 1;
    state.mode = BlendMode::normal;
}

void Bitmap::beginLayer(const std::optional<ColorSpace>& wanted) {
    beginGroup(wanted);
    // Such a layer is for many things, and would grow again and again.
    if (wanted) sheet->grow(state.clip.box);
}

// The sheet still starts empty. The backdrop is copied in once a blend mode other than normal
// needs it, or by knockOut().
void Bitmap::beginGroupOnBackdrop() {
    beginGroup();
    layers.back().mixesWithBelow = true;
}

void Bitmap::knockOut() {
    takeBackdrop(layers.size() - 1);
    layers.back().knocksOut = true;
}

// Null stands for a transparent backdrop. Within a knockout layer, earlier objects of that layer
// must not show through, so the search goes on to what that layer itself lies on.
const PixelSheet* Bitmap::backdrop(std::size_t index) const {
    if (!layers[index].mixesWithBelow) return nullptr;
    const bool hidesBelow = index > 0 && layers[index - 1].knocksOut;
    return hidesBelow ? backdrop(index - 1) : layers[index].below.get();
}

std::unique_ptr<PixelSheet> Bitmap::copy(const PixelSheet* source, const PixelBox& box) const {
    auto result = PixelSheet::create(space.model(), depth);
    result->grow(box);
    if (source && !box.isEmpty()) result->paint(box, {}, *source, 1, BlendMode::normal);
    return result;
}

// Puts what the layer has gathered onto a copy of what lies below.
void Bitmap::takeBackdrop(std::size_t index) {
    Layer& layer = layers[index];
    if (!layer.mixesWithBelow || layer.holdsBackdrop) return;
    // Outer layers come first: what lies below this layer is the sheet the outer one gathers in,
    // and it must hold its own backdrop before it is copied.
    if (index > 0) takeBackdrop(index - 1);
    layer.holdsBackdrop = true;
    auto& gathered = index + 1 < layers.size() ? layers[index + 1].below : sheet;
    const PixelBox seen = layer.below->box().intersected(layer.state.clip.box);
    auto whole = copy(backdrop(index), seen.united(gathered->box()));
    // Normal painting is enough to catch up, since sheetFor() takes the backdrop before anything
    // is painted in another mode.
    if (!gathered->box().isEmpty())
        whole->paint(gathered->box(), {}, *gathered, 1, BlendMode::normal);
    gathered = std::move(whole);
}

// Calls the function once for each band, on several threads, so it must do the whole drawing each
// time and may not rely on unguarded shared data. Drawing outside the area is cut off.
void Bitmap::drawInParts(const Rect& area, const std::function<void(DrawingContext&)>& draw) {
    constexpr std::int64_t leastArea = 1 << 13;  // for what is fine and dense
    // One pixel more on each side: edges may be moved onto pixels.
    const PixelBox box = PixelBox::around(toPixels().apply(area).inset(-1, -1), state.clip.box);
    inBands(box, leastArea, [&](const PixelBox& band) {
        Bitmap part(*this, band);
        draw(part);
    });
}

// Calls the function for all rows of the box, on several threads. The sheet has room for them then.
void Bitmap::inBands(const PixelBox& box, std::int64_t leastArea,
                     const std::function<void(const PixelBox&)>& paint) {
    if (box.isEmpty()) return;
    // Pictures may still share the pixels. Threads that part from them at once would write over
    // each other.
    sheetFor(box).grow(box);
    // Several bands for each thread, since some hold more than others.
    const std::int64_t most =
        std::min<std::int64_t>(3 * std::max(std::thread::hardware_concurrency(), 1u), box.height());
    // A box of 500 by 700 pixels with a least area of 8192 would make 42 bands; with 4 threads it
    // gets 12. There are never more bands than rows, so none is empty.
    const std::int64_t count =
        std::clamp<std::int64_t>(std::int64_t{box.width()} * box.height() / leastArea, 1, most);
    inParallel(count, 1, [&](std::int64_t i) {
        const auto edge = [&](std::int64_t i) {
            // Neighbours compute their common edge alike, so no row is left out or painted twice:
            // 10 rows in 3 bands end at 3, 6 and 10.
            return box.top + static_cast<int>(i * box.height() / count);
        };
        paint({box.left, edge(i), box.right, edge(i + 1)});
    });
}

// Takes the top layer off without painting it; one must be open. States saved inside it are
// dropped. The outer state is back before the result is built, whose clip is therefore the outer
// one.
Bitmap::Group Bitmap::endGroup() {
    Layer layer = std::move(layers.back());
    layers.pop_back();
    saved.erase(saved.begin() + layer.savedStates, saved.end());
    state = std::move(layer.state);
    return {std::exchange(sheet, std::move(layer.below)), state.clip,
            std::exchange(space, layer.spaceBelow), layer.holdsBackdrop, std::move(layer.shape)};
}

void Bitmap::endLayer() {
    if (!layers.empty()) paint(endGroup());
}

void Bitmap::paint(const Group& group) {
    // sourceIn clears where the group has no pixels, so it goes through the whole clip, not just
    // the sheet's box.
    const PixelBox box = state.mode == BlendMode::sourceIn
                             ? group.clip.box
                             : group.sheet->box().intersected(group.clip.box);
    if (box.isEmpty()) return;
    Mask both;
    const Coverage covered = coverage(group.clip, both);
    Mask shape;
    paintOnSheet(box, coverage(group.clip, group.shape.get(), shape), [&](PixelSheet& target) {
        // The group's sheet contains the backdrop already, and blending it again would count the
        // backdrop twice.
        if (group.holdsBackdrop) return target.fadeInto(*group.sheet, box, covered, state.alpha);
        if (group.space == space)
            return target.paint(box, covered, *group.sheet, state.alpha, state.mode);
        const SheetSource converted(*group.sheet, group.space, space);
        inBands(box, leastBandArea, [&](const PixelBox& band) {
            target.paint(band, covered, converted, state.alpha, state.mode);
        });
    });
}

// The mask covers the present clip's box only. That is enough, as clips can only shrink until
// restore() brings back an older clip together with its soft mask.
void Bitmap::setSoftMask(const Group& group, std::optional<Luminosity> luminosity,
                         const std::function<double(double)>& transfer) {
    std::uint8_t levels[256];
    for (int i = 0; i < 256; i++) {
        const double level = transfer ? transfer(i / 255.0) : i / 255.0;
        levels[i] = static_cast<std::uint8_t>(std::clamp(level, 0.0, 1.0) * 255 + 0.5);
    }
    const PixelBox& box = state.clip.box;
    const double backdrop = luminosity ? luminosity->backdrop : 0;
    auto mask = std::make_shared<Mask>(Mask{box, {}});
    // Pixels the group doesn't reach get the backdrop's level, or 0 when alpha is used, and this
    // goes through the transfer function too: one that inverts turns 0 into 255.
    mask->bytes.assign(
        static_cast<std::size_t>(std::max(box.width(), 0)) * std::max(box.height(), 0),
        levels[static_cast<int>(std::clamp(backdrop, 0.0, 1.0) * 255 + 0.5)]);

    const PixelBox drawn = group.sheet->box().intersected(group.clip.box).intersected(box);
    const int count = group.space.componentCount();
    std::vector<float> row(static_cast<std::size_t>(std::max(drawn.width(), 0)) * (count + 1));
    for (int y = drawn.top; y < drawn.bottom && !drawn.isEmpty(); y++) {
        group.sheet->read(drawn.left, y, drawn.width(), row.data());
        std::uint8_t* to = &mask->bytes[static_cast<std::size_t>(y - box.top) * box.width() +
                                        (drawn.left - box.left)];
        for (const float* from = row.data(); from < row.data() + row.size(); from += count + 1) {
            float level = from[count];
            if (luminosity) {
                const float light =
                    count == 1 ? from[0] : 0.3f * from[0] + 0.59f * from[1] + 0.11f * from[2];
                // Light is premultiplied, so the backdrop adds its share by 1 - alpha: white at
                // alpha 0.5 gives 0.5 on black and 1 on white.
                level = light + static_cast<float>(backdrop) * (1 - from[count]);
            }
            *to++ = levels[static_cast<int>(std::clamp(level, 0.f, 1.f) * 255 + 0.5f)];
        }
    }
    state.softMask = std::move(mask);
}

// While layers are open, the bottom sheet lies below the first. Pictures taken meanwhile don't
// show what open layers have gathered.
const PixelSheet& Bitmap::ownSheet() const {
    return layers.empty() ? *sheet : *layers.front().below;
}

Image Bitmap::image() const {
    SharedList<std::uint8_t> pixels = ownSheet().bytes();
    // Sheets hold CMYK as light, so the picture's bytes are turned back into inks.
    if (ownSpace.model() == ColorModel::cmyk)
        invertInks(ownSpace.model(), std::span(pixels.edit()));
    return {width(), height(), ownSpace, std::move(pixels)};
}

std::vector<float> Bitmap::floatPixels() const {
    const std::size_t rowSize = static_cast<std::size_t>(width()) * (ownSpace.componentCount() + 1);
    std::vector<float> pixels(rowSize * height());
    for (int y = 0; y < height(); y++) ownSheet().read(0, y, width(), pixels.data() + y * rowSize);
    invertInks(ownSpace.model(), std::span(pixels));
    return pixels;
}

}  // namespace zerafin
