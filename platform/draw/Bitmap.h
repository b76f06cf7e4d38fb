#pragma once

#include <functional>

#include "platform/draw/BitmapContext.h"
#include "platform/draw/PixelSheet.h"
#include "platform/draw/PixelSources.h"

namespace zerafin {

// Coverage that is kept.
struct Mask {
    PixelBox box;
    std::vector<std::uint8_t> bytes;

    Coverage coverage() const {
        return {bytes.data() - std::ptrdiff_t{box.top} * box.width() - box.left, box.width()};
    }
};

// Where can be painted: nowhere outside the box, and in it as far as the mask covers, which may
// reach further.
struct Clip {
    PixelBox box;
    std::shared_ptr<const Mask> mask;  // absent where the whole box is free
    PixelBox free;                     // a part of the box that the mask covers fully
    // In pixels and fractions, while all clips were upright rectangles. Edges that several of them
    // share thus soften a picture once only.
    std::optional<Rect> rectangle;

    bool limits(const PixelBox& area) const { return mask && !free.contains(area); }
    Coverage coverage() const { return mask ? mask->coverage() : Coverage{}; }
};

// The one kind of bitmap context, with what the page renderer needs besides.
class Bitmap final : public BitmapContext {
  public:
    Bitmap(int width, int height, const ColorSpace&, Depth);

    int width() const override { return size.width(); }
    int height() const override { return size.height(); }
    std::optional<ColorSpace> colorSpace() const override { return space; }
    void scroll(int right, int up) override { sheet->move(right, -up); }
    Image image() const override;
    std::vector<float> floatPixels() const override;

    void save() override { saved.push_back(state); }
    void restore() override;
    const AffineTransform& transform() const override { return state.transform; }
    void concatenate(const AffineTransform& next) override {
        state.transform = next.concatenating(state.transform);
    }
    void setTransform(const AffineTransform& transform) { state.transform = transform; }
    // With the origin at the top left and y down, as sheets and their sources count.
    AffineTransform toPixels() const {
        return state.transform.concatenating({1, 0, 0, -1, 0, static_cast<double>(height())});
    }
    // Nothing was drawn on the layer yet.
    bool isEmpty() const { return !layers.empty() && sheet->box().isEmpty(); }
    // Things drawn one after the other look as if drawn as one.
    bool paintsPlainly() const { return state.alpha == 1 && state.mode == BlendMode::normal; }
    void clip(const Path&, FillRule) override;
    void clip(Mask);  // to where it covers
    Rect clipBoundingBox() const override;
    const PixelBox& clipPixels() const { return state.clip.box; }

    void setAlpha(double alpha) override { state.alpha = std::clamp(alpha, 0.0, 1.0); }
    void setBlendMode(BlendMode mode) override { state.mode = mode; }
    void setAntialiasing(bool on) override { state.antialiasing = on; }
    void setInterpolation(Interpolation quality) override { state.interpolation = quality; }
    void setFillColor(const Color& color) override { state.color = color; }

    using DrawingContext::fill;
    void fill(std::span<const PlacedPath>, FillRule) override;
    void fill(const Rect&) override;
    void drawLinearGradient(const ColorRamp&, Point start, Point end) override;
    void drawRadialGradient(const ColorRamp&, Point center, double radius) override;
    void fillClip(const PixelSource&);
    void draw(const Image&, const Rect&) override;
    void draw(const PDFPage&) override;  // in platform/pages/, which stands on this folder

    using DrawingContext::beginLayer;
    void beginLayer(const std::optional<ColorSpace>& wanted) override;
    void endLayer() override;
    void drawInParts(const Rect&, const std::function<void(DrawingContext&)>&) override;

    // What a layer gathered. It can be painted later, limited by the clip in which it began and
    // with the alpha, blend mode and soft mask of then.
    struct Group {
        std::shared_ptr<PixelSheet> sheet;
        Clip clip;
        ColorSpace space;
        bool holdsBackdrop;
        std::unique_ptr<Mask> shape;  // as a layer's
    };
    // Colours mix in the given space until the end; the bitmap's own when absent.
    void beginGroup(const std::optional<ColorSpace>& = {});
    // What is drawn until the end mixes with what lies below. The group can only be painted with
    // normal blending.
    void beginGroupOnBackdrop();
    // Of the group that has just begun: what is drawn on it hides what it got before, also where
    // both are translucent. A group within counts as one thing.
    void knockOut();
    bool knocksOut() const { return !layers.empty() && layers.back().knocksOut; }
    Group endGroup();
    void paint(const Group&);

    // Lets things through as far as the group covers, or as it is light on a backdrop of the given
    // luminosity. Then it must not consist of inks. Part of the graphics state; nothing removes it.
    struct Luminosity {
        double backdrop;
    };
    void setSoftMask(const Group&, std::optional<Luminosity>,
                     const std::function<double(double)>& transfer);
    void removeSoftMask() { state.softMask = nullptr; }
    bool hasSoftMask() const { return state.softMask != nullptr; }

  private:
    // Draws on the same sheet, in some rows of the clip.
    Bitmap(const Bitmap& whole, const PixelBox& rows);

    struct State {
        AffineTransform transform;
        Clip clip;
        std::shared_ptr<const Mask> softMask;  // as large as the clip or larger
        double alpha = 1;
        BlendMode mode = BlendMode::normal;
        bool antialiasing = true;
        Interpolation interpolation = Interpolation::high;
        Color color{ColorSpace::genericGray(), {0}, 1};
    };
    struct Layer {
        std::shared_ptr<PixelSheet> below;
        ColorSpace spaceBelow;
        bool mixesWithBelow;
        bool holdsBackdrop;  // from the first thing on that isn't simply put over others
        State state;         // from before the layer
        std::size_t savedStates;
        bool knocksOut = false;
        // Where something was drawn, however translucent. Only kept for layers that will hide
        // others.
        std::unique_ptr<Mask> shape;
    };

    // The rectangle in pixels when it still is one there.
    std::optional<Rect> pixelRectangle(const Rect&) const;
    PixelSheet& sheetFor(const PixelBox&);
    void inBands(const PixelBox&, std::int64_t leastArea,
                 const std::function<void(const PixelBox&)>& paint);
    void takeBackdrop(std::size_t layer);
    // What the layer began with; null for nothing.
    const PixelSheet* backdrop(std::size_t layer) const;
    std::unique_ptr<PixelSheet> copy(const PixelSheet*, const PixelBox&) const;
    bool needsShapes() const { return !layers.empty() && (knocksOut() || layers.back().shape); }
    // All painting ends here. The shape is what the thing covers, not how opaque it is.
    template <class Paint>
    void paintOnSheet(const PixelBox&, const Coverage& shape, Paint);
    std::array<float, 5> pixel(const Color&) const;
    void paint(const CoverageScanner::Shape&, const PixelSource* = nullptr, bool isClipped = false);
    // The coverage of a clip and the soft mask together; `product` keeps it when there are both.
    Coverage coverage(const Clip& clip, Mask& product) const {
        return coverage(clip, state.softMask.get(), product);
    }
    static Coverage coverage(const Clip&, const Mask*, Mask& product);
    void useClipMask(const CoverageScanner::Shape&, const PixelBox& free);
    void drawGradient(const ColorRamp&, GradientSource::Shape, const AffineTransform& rampToUser);
    // Modes that change what lies outside the drawn shape need it on a sheet of its own.
    template <class Draw>
    void inLayerIfNeeded(Draw);
    const PixelSheet& ownSheet() const;  // below all layers

    const ColorSpace ownSpace;
    const BitmapContext::Depth depth;
    const PixelBox size;
    CoverageScanner scanner;
    std::shared_ptr<PixelSheet> sheet;  // that is painted on now
    ColorSpace space;                   // in which it is
    State state;
    std::vector<State> saved;
    std::vector<Layer> layers;
};

}  // namespace zerafin
