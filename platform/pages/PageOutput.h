#pragma once

#include <OutputDev.h>

#include <functional>
#include <map>
#include <vector>

#include "platform/draw/Bitmap.h"
#include "platform/pages/PageColors.h"
#include "platform/pages/PageFont.h"

namespace zerafin {

// From the six numbers that PDF writes.
inline AffineTransform transformOf(const double* m) {
    return {m[0], m[1], m[2], m[3], m[4], m[5]};
}

// Draws on a bitmap what Poppler reads from a page. All shapes, also glyphs and strokes, go the way
// that our own artwork goes, so that a page and its import look the same to the pixel.
class PageOutput final : public OutputDev {
  public:
    PageOutput(const PDFDocument&, XRef&);
    ~PageOutput() override;

    // Draws what `interpret` calls for, its default user space being the bitmap's user space. A
    // group is mixed in the given space, and then blended as a whole.
    void draw(Bitmap&, bool isGroup, bool knocksOut, const std::optional<ColorSpace>&,
              const std::function<void()>& interpret);

    std::optional<ColorSpace> blendingSpace(const PDFPage& page) {
        return colors.blendingSpace(page);
    }

    // Without the decoded pictures, of which those of all pages together have a limit.
    std::size_t byteCount() const;

  private:
    bool upsideDown() override { return false; }
    bool useDrawChar() override { return true; }
    bool interpretType3Chars() override { return true; }
    bool useShadedFills(int) override { return true; }
    bool useTilingPatternFill() override { return true; }
    bool getVectorAntialias() override { return antialiasing; }
    void setVectorAntialias(bool on) override { antialiasing = on; }

    void saveState(GfxState*) override;
    void restoreState(GfxState*) override;

    void fill(GfxState* state) override { fillPath(state, FillRule::nonZero); }
    void eoFill(GfxState* state) override { fillPath(state, FillRule::evenOdd); }
    void stroke(GfxState*) override;
    void clip(GfxState*) override;
    void eoClip(GfxState*) override;
    void clipToStrokePath(GfxState*) override;
    bool tilingPatternFill(GfxState*, Gfx*, Catalog*, GfxTilingPattern*, const double* transform,
                           int left, int low, int right, int high, double stepX,
                           double stepY) override;
    void updatePatternOpacity(GfxState*) override;
    void clearPatternOpacity(GfxState*) override;
    bool functionShadedFill(GfxState*, GfxFunctionShading*) override;
    bool axialShadedFill(GfxState*, GfxAxialShading*, double, double) override;
    bool radialShadedFill(GfxState*, GfxRadialShading*, double, double) override;
    bool gouraudTriangleShadedFill(GfxState*, GfxGouraudTriangleShading*) override;
    bool patchMeshShadedFill(GfxState*, GfxPatchMeshShading*) override;

    bool beginType3Char(GfxState*, double, double, double, double, CharCode, const Unicode*,
                        int) override;
    void endType3Char(GfxState*) override { letterColors.pop_back(); }
    void type3D1(GfxState*, double, double, double, double, double, double) override;
    void beginStringOp(GfxState*) override;
    void endStringOp(GfxState*) override;
    void beginString(GfxState*, const GooString*) override;
    void drawChar(GfxState*, double x, double y, double dx, double dy, double originX,
                  double originY, CharCode, int byteCount, const Unicode*, int length) override;
    void endString(GfxState*) override;
    void endTextObject(GfxState*) override;

    void drawImage(GfxState*, Object* ref, Stream*, int width, int height, GfxImageColorMap*,
                   bool interpolate, const int* maskColors, bool isInline) override;
    void drawMaskedImage(GfxState*, Object* ref, Stream*, int width, int height, GfxImageColorMap*,
                         bool interpolate, Stream* mask, int maskWidth, int maskHeight,
                         bool maskInvert, bool maskInterpolate) override;
    void drawSoftMaskedImage(GfxState*, Object* ref, Stream*, int width, int height,
                             GfxImageColorMap*, bool interpolate, Stream* mask, int maskWidth,
                             int maskHeight, GfxImageColorMap* maskMap,
                             bool maskInterpolate) override;
    void drawImageMask(GfxState*, Object* ref, Stream*, int width, int height, bool invert,
                       bool interpolate, bool isInline) override;
    void setSoftMaskFromImageMask(GfxState*, Object* ref, Stream*, int width, int height,
                                  bool invert, bool isInline, double* baseMatrix) override;
    void unsetSoftMaskFromImageMask(GfxState*, double* baseMatrix) override;

    bool checkTransparencyGroup(GfxState*, bool) override;
    void beginTransparencyGroup(GfxState*, const double* box, GfxColorSpace*, bool isolated,
                                bool knockout, bool forSoftMask) override;
    void endTransparencyGroup(GfxState*) override;
    void paintTransparencyGroup(GfxState*, const double* box) override;
    void setSoftMask(GfxState*, const double* box, bool alpha, Function* transfer,
                     GfxColor* backdrop) override;
    void clearSoftMask(GfxState*) override { canvas->removeSoftMask(); }

    class CanvasChange;

    std::optional<ColorSpace> mixingSpace(const std::optional<ColorSpace>& wanted) const;
    void useTransform(GfxState*);
    Color fillColor(GfxState*);
    void useFill(GfxState*);
    void useStroke(GfxState*);
    void fillPath(GfxState*, FillRule);
    void strokePath(GfxState*, const Path&);
    void drawTiles(GfxState*, Gfx&, GfxTilingPattern&, const AffineTransform& toUser,
                   const AffineTransform& toTiles, const Rect& area);
    Image drawTile(GfxState*, Gfx&, GfxTilingPattern&, const AffineTransform& toUser,
                   const AffineTransform& toTiles, int width, int height);
    ColorRamp ramp(GfxUnivariateShading&);
    template <class Shading>
    bool fillMesh(GfxState*, Shading&, int partCount);
    bool beginLayerIfNeeded(GfxState*);
    void paintAsOne(GfxState*);
    void placePicture(const Image&, bool interpolate);
    struct PictureUse {
        Object* ref;
        bool isInline, interpolate;
        Size size;                // in pixels, as it will be read
        bool hasOwnMask = false;  // which replaces the current soft mask
        std::optional<Color> stencilColor = {};
    };
    std::optional<std::size_t> sharedContent(Ref);
    void drawPicture(GfxState*, const PictureUse&, const std::function<std::optional<Image>()>&);

    PageColors colors;
    QPDF& source;
    XRef& file;                                          // the same, opened by Poppler
    std::map<int, std::optional<std::size_t>> contents;  // of pictures, by their numbers
    // By Poppler's name for it: a font without an object of its own has none but that.
    std::map<Ref, std::shared_ptr<const PageFont>> fonts;

    Bitmap* canvas = nullptr;
    AffineTransform pageToDevice;
    bool antialiasing = true;
    std::shared_ptr<const PageFont> font;
    PathBuilder text, clippingText;
    bool textClips = false;
    std::unique_ptr<GfxState> outlinedText;  // its true state, while its lines have a pattern
    // Of letters that are drawn by content of their own, innermost last: the text's colour, for
    // those that have none of their own.
    std::vector<std::optional<Color>> letterColors;

    std::vector<bool> patternHasLayer;  // of patterns that are being drawn, innermost last
    std::vector<bool> stateHasLayer;    // of saved states: it ends with them

    enum class GroupKind {
        isolated,    // mixes in itself only
        onBackdrop,  // mixes with what lies below
        open,        // so does this, and nothing is done to it as a whole: it needs no sheet
    };
    struct OpenGroup {
        GfxColorSpace* space;
        GroupKind kind;
        bool measuredLight;  // what was drawn around it
    };
    std::vector<OpenGroup> groups;
    GroupKind nextKind = GroupKind::isolated;  // of a group that isn't isolated by itself
    std::optional<Bitmap::Group> group;        // that ended last
};

}  // namespace zerafin
