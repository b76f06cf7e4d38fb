#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/base/Data.h"
#include "platform/base/Geometry.h"
#include "platform/color/Color.h"
#include "platform/draw/Image.h"
#include "platform/path/PlacedPath.h"

namespace zerafin {

class PDFPage;
struct RampSamples;

enum class BlendMode {
    normal,
    darken,
    multiply,
    colorBurn,
    lighten,
    screen,
    colorDodge,
    overlay,
    softLight,
    hardLight,
    difference,
    exclusion,
    hue,
    saturation,
    color,
    luminosity,
    sourceIn,  // what is drawn, where something was; nothing elsewhere in the clip
    clear,
};

enum class Interpolation { none, high };

// Colours along a gradient: one space, ascending locations from 0 to 1, duplicates allowed. Shared
// by its copies, so that built gradients can be kept.
class ColorRamp {
  public:
    struct Stop {
        double location;
        std::array<double, 4> components;
        double alpha;
    };
    ColorRamp(ColorSpace, std::vector<Stop>);  // colours between stops are mixed unpremultiplied

    const ColorSpace& space() const;
    std::span<const Stop> stops() const;

    // Looks the same in another colour space: with more stops where mixing differs there.
    ColorRamp converted(const ColorSpace&) const;
    // Looks the same without the stops that lie on the way from one to another.
    ColorRamp thinned(double tolerance = 1.0 / 2048) const;

    // For sheets of a colour space. The last ones are kept.
    std::shared_ptr<const RampSamples> samples(const ColorSpace& target) const;

  private:
    struct Storage;
    std::shared_ptr<const Storage> storage;
};

// Where all artwork is drawn: pixels or a PDF page, callers need not know which.
//
// The origin of device space lies at the bottom left, y grows upwards. A path is in user space,
// which the transform maps to device space. Colours may be given in any space.
//
// Drawing throws std::bad_alloc when memory is missing. What was to be drawn is then missing too,
// and the context can still be used.
class DrawingContext {
  public:
    virtual ~DrawingContext() = default;

    // Transform, clip, alpha, blend mode, antialiasing, interpolation and colour go and come
    // together. Layers begun since the save that are still open are dropped.
    virtual void save() = 0;
    virtual void restore() = 0;

    virtual const AffineTransform& transform() const = 0;  // user space to device space
    virtual void concatenate(
        const AffineTransform&) = 0;  // what is drawn next passes through it first
    void translate(double dx, double dy) { concatenate(AffineTransform::translation(dx, dy)); }
    void scale(double sx, double sy) { concatenate(AffineTransform::scale(sx, sy)); }
    Point toDevice(Point p) const { return transform().apply(p); }
    Rect toDevice(const Rect& r) const { return transform().apply(r); }
    Rect toUser(const Rect& r) const { return transform().inverted().apply(r); }
    Point toUser(Point p) const { return transform().inverted().apply(p); }

    virtual void clip(const Path&, FillRule) = 0;
    virtual Rect clipBoundingBox() const = 0;  // in user space; null when nothing can be drawn

    virtual void setAlpha(double) = 0;
    virtual void setBlendMode(BlendMode) = 0;
    virtual void setAntialiasing(bool) = 0;
    virtual void setInterpolation(Interpolation) = 0;
    virtual void setFillColor(const Color&) = 0;

    void fill(const Path& path, FillRule rule) {
        const PlacedPath whole{path};
        fill(std::span(&whole, 1), rule);
    }
    virtual void fill(std::span<const PlacedPath>, FillRule) = 0;  // as if they were one path
    virtual void fill(const Rect&) = 0;
    // With the fill colour. The pen belongs to user space, as the path does. Throws PathTooComplex
    // like Path::strokePieces, and has drawn nothing then.
    void stroke(const Path& path, const StrokeOptions& pen) {
        fill(path.strokePieces(pen), FillRule::nonZero);
    }
    // Over the whole clip, extended beyond both ends.
    virtual void drawLinearGradient(const ColorRamp&, Point start, Point end) = 0;
    virtual void drawRadialGradient(const ColorRamp&, Point center, double radius) = 0;
    // Fills the rectangle, the picture's top row at its greatest y.
    virtual void draw(const Image&, const Rect&) = 0;
    // A page of a document in its own default user space, without annotations and without paper.
    virtual void draw(const PDFPage&) = 0;

    // Until the matching end, drawing gathers on a transparent sheet of its own, with alpha 1 and
    // normal blending; then the sheet is drawn as one, with the alpha and blend mode from before.
    // Colours on it are mixed in the given space, or in that of what lies below.
    virtual void beginLayer(const std::optional<ColorSpace>&) = 0;
    void beginLayer() { beginLayer(std::nullopt); }
    virtual void endLayer() = 0;

    // For much to draw within an area: calls the function for parts of it, at once on several
    // threads, or for all of it. It must draw the same each time, and leaves out pages of
    // documents.
    virtual void drawInParts(const Rect&, const std::function<void(DrawingContext& part)>& draw) {
        draw(*this);
    }

    // The space in which colours are mixed; absent where that is up to the reader of a file.
    virtual std::optional<ColorSpace> colorSpace() const = 0;
};

// Saves the graphics state for the length of a block, also when that ends in an exception.
class SavedState {
  public:
    explicit SavedState(DrawingContext& context) : context(context) { context.save(); }
    ~SavedState() { context.restore(); }
    SavedState(const SavedState&) = delete;

  private:
    DrawingContext& context;
};

}  // namespace zerafin
