#include "platform/draw/BitmapContext.h"

#include <cmath>
#include <new>

#include "platform/draw/PixelSheet.h"
#include "platform/draw/PixelSources.h"
#include "platform/draw/Rectangles.h"

namespace zerafin {
namespace {

constexpr int longestSide = 32767;  // of the scan converter's sheets

struct Mask {
    PixelBox box;
    std::vector<std::uint8_t> bytes;

    Coverage coverage() const {
        return {bytes.data() - std::ptrdiff_t{box.top} * box.width() - box.left, box.width()};
    }
};

// Where can be painted: nowhere outside the box, and in it as far as the mask covers.
struct Clip {
    PixelBox box;
    std::shared_ptr<const Mask>
        mask;       // absent where the whole box is free; as large as the box or larger
    PixelBox free;  // a part of the box that the mask covers fully

    bool limits(const PixelBox& area) const { return mask && !free.contains(area); }
    Coverage coverage() const { return mask ? mask->coverage() : Coverage{}; }
};

class Bitmap final : public BitmapContext {
  public:
    Bitmap(int width, int height, const ColorSpace& space, Depth depth)
        : space(space),
          size{0, 0, width, height},
          scanner(width, height),
          sheet(PixelSheet::create(space.model(), depth)) {
        sheet->grow(size);
        state.clip.box = state.clip.free = size;
    }

    int width() const override { return size.width(); }
    int height() const override { return size.height(); }
    std::optional<ColorSpace> colorSpace() const override { return space; }

    Image image() const override { return {width(), height(), space, readPixels<std::uint8_t>()}; }
    std::vector<float> floatPixels() const override { return readPixels<float>(); }

    void save() override { saved.push_back(state); }
    void restore() override {
        if (saved.size() <= (layers.empty() ? 0 : layers.back().savedStates)) return;
        state = std::move(saved.back());
        saved.pop_back();
    }

    const AffineTransform& transform() const override { return state.transform; }
    void concatenate(const AffineTransform& next) override {
        state.transform = next.concatenating(state.transform);
    }

    void clip(const Path&, FillRule) override;
    Rect clipBoundingBox() const override {
        const PixelBox& box = state.clip.box;
        if (box.isEmpty()) return Rect::null();
        return toUser(
            Rect::fromEdges(box.left, height() - box.bottom, box.right, height() - box.top));
    }

    void setAlpha(double alpha) override { state.alpha = std::clamp(alpha, 0.0, 1.0); }
    void setBlendMode(BlendMode mode) override { state.mode = mode; }
    void setAntialiasing(bool on) override { state.antialiasing = on; }
    void setInterpolation(Interpolation quality) override { state.interpolation = quality; }
    void setFillColor(const Color& color) override { state.color = color; }

    void fill(const Path&, FillRule) override;
    void fill(const Rect&) override;
    void drawLinearGradient(const ColorRamp&, Point start, Point end) override;
    void drawRadialGradient(const ColorRamp&, Point center, double radius) override;
    void draw(const Image&, const Rect&) override;
    void draw(const PDFPage&) override;

    void beginLayer() override;
    void endLayer() override;

  private:
    struct State {
        AffineTransform transform;
        Clip clip;
        double alpha = 1;
        BlendMode mode = BlendMode::normal;
        bool antialiasing = true;
        Interpolation interpolation = Interpolation::high;
        Color color{ColorSpace::genericGray(), {0}, 1};
    };
    struct Layer {
        std::unique_ptr<PixelSheet> below;
        State state;  // from before the layer
        std::size_t savedStates;
    };

    AffineTransform toPixels() const {
        return state.transform.concatenating({1, 0, 0, -1, 0, static_cast<double>(height())});
    }
    // The rectangle in pixels when it still is one there.
    std::optional<Rect> pixelRectangle(const Rect&) const;
    PixelSheet& sheetFor(const PixelBox&);
    std::array<float, 5> pixel(const Color&) const;
    void paint(const CoverageScanner::Shape&, const PixelSource* = nullptr);
    void paintClip(const PixelSource&);
    void drawGradient(const ColorRamp&, GradientSource::Shape, const AffineTransform& rampToUser);
    // Modes that change what lies outside the drawn shape need it on a sheet of its own.
    template <class Draw>
    void inLayerIfNeeded(Draw);
    template <class T>
    std::vector<T> readPixels() const;

    const ColorSpace space;
    const PixelBox size;
    CoverageScanner scanner;
    std::unique_ptr<PixelSheet> sheet;  // that is painted on now
    State state;
    std::vector<State> saved;
    std::vector<Layer> layers;
};

// Edges this close to a pixel's are on it: the scan converter rounds to 1/256.
std::optional<PixelBox> wholePixels(const Rect& rect, const PixelBox& limits) {
    for (const double edge : {rect.minX(), rect.minY(), rect.maxX(), rect.maxY()})
        if (!(std::abs(edge - std::round(edge)) < 1.0 / 512)) return std::nullopt;
    const auto within = [](double edge, int low, int high) {
        return static_cast<int>(std::clamp<double>(std::round(edge), low, high));
    };
    return PixelBox{within(rect.minX(), limits.left, limits.right),
                    within(rect.minY(), limits.top, limits.bottom),
                    within(rect.maxX(), limits.left, limits.right),
                    within(rect.maxY(), limits.top, limits.bottom)};
}

void multiply(const PixelBox& box, const CoverageScanner::Shape& shape, const Coverage& by) {
    for (int y = box.top; y < box.bottom; y++) {
        std::uint8_t* row = shape.row(box.left, y);
        const std::uint8_t* other = by.row(box.left, y);
        for (int x = 0; x < box.width(); x++) {
            const int product = row[x] * other[x] + 128;
            row[x] = (product + (product >> 8)) >> 8;
        }
    }
}

std::optional<Rect> Bitmap::pixelRectangle(const Rect& rect) const {
    const AffineTransform map = toPixels();
    const bool keepsAxes = (map.b == 0 && map.c == 0) || (map.a == 0 && map.d == 0);
    const Rect mapped = map.apply(rect);
    return keepsAxes && mapped.isFinite() ? std::optional(mapped) : std::nullopt;
}

void Bitmap::clip(const Path& path, FillRule rule) {
    Clip& clip = state.clip;
    PixelBox free;
    if (const auto rectangle = tracedRectangle(path)) {
        if (const auto mapped = pixelRectangle(*rectangle)) {
            if (const auto pixels = wholePixels(*mapped, clip.box)) {
                clip.box = *pixels;
                clip.free = clip.free.intersected(clip.box);
                return;
            }
            free = PixelBox::around(mapped->inset(1, 1), clip.box);
        }
    }
    const auto shape = scanner.fill(path, toPixels(), rule, state.antialiasing, clip.box);
    if (clip.limits(shape.box)) multiply(shape.box, shape, clip.coverage());
    auto mask = std::make_shared<Mask>(Mask{shape.box, {}});
    mask->bytes.reserve(static_cast<std::size_t>(shape.box.width()) * shape.box.height());
    for (int y = shape.box.top; y < shape.box.bottom; y++) {
        const std::uint8_t* row = shape.row(shape.box.left, y);
        mask->bytes.insert(mask->bytes.end(), row, row + shape.box.width());
    }
    clip = {shape.box, std::move(mask), free.intersected(clip.free)};
}

PixelSheet& Bitmap::sheetFor(const PixelBox& box) {
    if (sheet->box().contains(box)) return *sheet;
    PixelBox wanted = sheet->box().united(box);
    if (!sheet->box().isEmpty()) {
        // More is likely to follow on the same side.
        const int dx = wanted.width() / 2, dy = wanted.height() / 2;
        const PixelBox& now = sheet->box();
        if (wanted.left < now.left) wanted.left -= dx;
        if (wanted.top < now.top) wanted.top -= dy;
        if (wanted.right > now.right) wanted.right += dx;
        if (wanted.bottom > now.bottom) wanted.bottom += dy;
        wanted = wanted.intersected(layers.back().state.clip.box);
    }
    sheet->grow(wanted);
    return *sheet;
}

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

template <class Draw>
void Bitmap::inLayerIfNeeded(Draw draw) {
    if (state.mode != BlendMode::sourceIn) return draw();
    beginLayer();
    draw();
    endLayer();
}

void Bitmap::paint(const CoverageScanner::Shape& shape, const PixelSource* source) {
    if (shape.box.isEmpty()) return;
    if (state.clip.limits(shape.box)) multiply(shape.box, shape, state.clip.coverage());
    PixelSheet& target = sheetFor(shape.box);
    if (source)
        target.paint(shape.box, shape.coverage(), *source, state.alpha, state.mode);
    else
        target.paint(shape.box, shape.coverage(), pixel(state.color), state.mode);
}

void Bitmap::paintClip(const PixelSource& source) {
    const Clip& clip = state.clip;
    if (!clip.box.isEmpty())
        sheetFor(clip.box).paint(clip.box, clip.coverage(), source, state.alpha, state.mode);
}

void Bitmap::fill(const Path& path, FillRule rule) {
    inLayerIfNeeded(
        [&] { paint(scanner.fill(path, toPixels(), rule, state.antialiasing, state.clip.box)); });
}

void Bitmap::fill(const Rect& rect) {
    if (rect.isNull()) return;
    const auto mapped = pixelRectangle(rect);
    const auto pixels = mapped ? wholePixels(*mapped, state.clip.box) : std::nullopt;
    if (!pixels || state.clip.limits(*pixels) || state.mode == BlendMode::sourceIn)
        return fill(Path::rectangle(rect), FillRule::nonZero);
    if (!pixels->isEmpty()) sheetFor(*pixels).paint(*pixels, {}, pixel(state.color), state.mode);
}

void Bitmap::drawGradient(const ColorRamp& ramp, GradientSource::Shape shape,
                          const AffineTransform& rampToUser) {
    const AffineTransform map = rampToUser.concatenating(toPixels());
    if (ramp.stops().empty() || map.determinant() == 0 || !map.inverted().isFinite()) return;
    paintClip(GradientSource(ramp, shape, map.inverted(), space));
}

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
    const AffineTransform imageToUser{frame.width / image.width(),    0,       0,
                                      -frame.height / image.height(), frame.x, frame.maxY()};
    const AffineTransform map = imageToUser.concatenating(toPixels());
    if (rect.isEmpty() || map.determinant() == 0 || !map.inverted().isFinite()) return;
    inLayerIfNeeded([&] {
        const auto shape = scanner.fill(Path::rectangle(frame), toPixels(), FillRule::nonZero,
                                        state.antialiasing, state.clip.box);
        if (shape.box.isEmpty()) return;
        const ImageSource source(image, map.inverted(), shape.box, state.interpolation, space);
        paint(shape, &source);
    });
}

void Bitmap::draw(const PDFPage&) {}

void Bitmap::beginLayer() {
    auto fresh = sheet->emptySibling();
    layers.push_back({std::exchange(sheet, std::move(fresh)), state, saved.size()});
    state.clip.mask = nullptr;  // limits the layer as a whole
    state.clip.free = state.clip.box;
    state.alpha = 1;
    state.mode = BlendMode::normal;
}

void Bitmap::endLayer() {
    if (layers.empty()) return;
    Layer layer = std::move(layers.back());
    layers.pop_back();
    saved.erase(saved.begin() + layer.savedStates, saved.end());
    state = std::move(layer.state);
    const auto drawn = std::exchange(sheet, std::move(layer.below));

    const Clip& clip = state.clip;
    const PixelBox box =
        state.mode == BlendMode::sourceIn ? clip.box : drawn->box().intersected(clip.box);
    if (!box.isEmpty()) sheetFor(box).paint(box, clip.coverage(), *drawn, state.alpha, state.mode);
}

template <class T>
std::vector<T> Bitmap::readPixels() const {
    const PixelSheet& base = layers.empty() ? *sheet : *layers.front().below;
    const std::size_t row = static_cast<std::size_t>(width()) * (space.componentCount() + 1);
    std::vector<T> pixels(row * height());
    for (int y = 0; y < height(); y++) base.read(0, y, width(), pixels.data() + y * row);
    invertInks(space.model(), std::span<T>(pixels));
    return pixels;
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

}  // namespace zerafin
