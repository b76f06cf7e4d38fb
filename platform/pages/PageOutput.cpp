/*
 * Turns the calls that Poppler makes while it interprets a page into fills, clips, groups and
 * pictures on one bitmap. Strokes and letters become areas first and are then filled like other
 * shapes. draw() has to come first, since it sets the canvas and the transform that the callbacks
 * build on. Painting calls take transform, blend mode, opacity and colour from Poppler's state
 * just before they paint, so little has to be tracked in between. What is tracked lives in stacks
 * that must stay in step with Poppler's nesting: saved states, groups and letters with content of
 * their own. Fonts and picture hashes are kept from one draw() to the next.
 */
#include "platform/pages/PageOutput.h"

#include <Function.h>

#include <cmath>
#include <qpdf/QPDF.hh>

#include "platform/base/HashMixer.h"
#include "platform/draw/KeptPictures.h"
#include "platform/pages/PageDrawingLimit.h"
#include "platform/pages/PagePictures.h"
#include "platform/path/FlatContours.h"
#include "platform/pdf/ContentHash.h"

namespace zerafin {
namespace {

// A curve takes three points after the current one, a line takes one. Of five points with a curve
// flagged at 1, point 0 is the start, 1 to 3 make the cubic, and 4 is a line.
Path pathOf(const GfxPath& source) {
    PathBuilder path;
    for (int i = 0; i < source.getNumSubpaths(); i++) {
        const GfxSubpath& contour = *source.getSubpath(i);
        const auto point = [&](int k) { return Point{contour.getX(k), contour.getY(k)}; };
        path.move(point(0));
        for (int k = 1; k < contour.getNumPoints(); k++) {
            // The second test keeps point(k + 2) inside the contour. A curve that is cut short is
            // drawn as lines through the points it has.
            if (contour.getCurve(k) && k + 2 < contour.getNumPoints()) {
                path.cubic(point(k), point(k + 1), point(k + 2));
                // Together with the loop's own k++ this passes all three points of the curve.
                k += 2;
            } else {
                path.line(point(k));
            }
        }
        if (contour.isClosed()) path.close();
    }
    return path.build();
}

// Dashes too fine to be seen, or more of them than anybody draws, make a whole line.
bool canBeDashed(const Path& path, const std::vector<double>& lengths, double scale) {
    constexpr double finest = 0.05, maximumCount = 100'000;
    double period = 0;
    for (const double length : lengths) period += length;
    // Half of the lengths are dashes, the others gaps. With {3, 2} and a path 1000 long there are
    // 200 periods and so 200 dashes.
    const double count = path.controlPolygonLength() / period * lengths.size() / 2;
    // An empty list has a period of 0 and fails the first test, so a line without dashes comes out
    // whole here too.
    return period * scale > finest && count < maximumCount;
}

// What the pen covers, to be filled under the non-zero rule. Nothing of a path that is too much for
// it: the rest of the page need not go with it.
Path areaOf(const Path& line, const StrokeOptions& pen) {
    try {
        return line.strokePieces(pen);
    } catch (const PathTooComplex&) {
        return {};
    }
}

// The area is in the path's own space, so the canvas transform that is applied on filling also
// slants and stretches the pen. `toDevice` serves here to find the scale.
Path strokeArea(GfxState& state, const AffineTransform& toDevice, const Path& path) {
    // Both tables are in the order of PDF's numbers, 0 to 2. The clamps below keep any other
    // number from reading outside them.
    constexpr LineCap caps[] = {LineCap::butt, LineCap::round, LineCap::square};
    constexpr LineJoin joins[] = {LineJoin::miter, LineJoin::round, LineJoin::bevel};
    StrokeOptions options;
    options.width = state.getLineWidth();
    options.cap = caps[std::clamp<int>(state.getLineCap(), 0, 2)];
    options.join = joins[std::clamp<int>(state.getLineJoin(), 0, 2)];
    options.miterLimit = state.getMiterLimit();
    const double scale = std::sqrt(std::abs(toDevice.determinant()));
    // Nothing is left to see under a transform that flattens all to a line, and 1 / scale below
    // would be infinite. Written with `!` so that NaN ends here as well.
    if (!(scale > 0)) return {};
    // At a scale of 2 the width becomes 0.5, which is one pixel again on the device.
    if (!(options.width > 0)) options.width = 1 / scale;  // the thinnest line of the device

    double phase;
    const std::vector<double>& lengths = state.getLineDash(&phase);
    // Square ends need a direction, which a mere point lacks; round ends make a dot of it. This
    // comes before the dashing, so dashes of no length, which do have the line's direction, aren't
    // affected.
    const Path line = options.cap == LineCap::square ? withoutPoints(path) : path;
    return areaOf(canBeDashed(line, lengths, scale) ? line.dashed(phase, lengths) : line, options);
}

// The type has to be tested before the cast, as tiling patterns are another class. No pattern at
// all counts as no background.
bool hasBackground(GfxPattern* pattern) {
    constexpr int gradient = 2;
    return pattern && pattern->getType() == gradient &&
           static_cast<GfxShadingPattern*>(pattern)->getShading()->getHasBackground();
}

// Poppler fills the background in its plain colour, before the gradient itself.
bool paintsBackground(GfxState& state) {
    // A gradient that is still set beside a plain colour space is the sign of that one fill; an
    // ordinary pattern fill has a pattern space.
    return state.getFillColorSpace()->getMode() != csPattern &&
           hasBackground(state.getFillPattern());
}

// There is no default case, so a compiler can warn about a mode that isn't listed. A value outside
// the enumeration ends up as normal.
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

PageOutput::PageOutput(const PDFDocument& document, XRef& file)
    : colors(document), source(document.qpdf()), file(file) {}
PageOutput::~PageOutput() {
    // Pictures that aren't shared are kept under this object's address. Another PageOutput could
    // later be created at the same address and would find them as its own.
    keptPictures::removeAll(this);
}

std::size_t PageOutput::byteCount() const {
    std::size_t bytes = 0;
    // Fonts that couldn't be loaded stay in the map as null and count nothing.
    for (const auto& [id, font] : fonts) bytes += font ? font->byteCount() : 0;
    return bytes;
}

void PageOutput::draw(Bitmap& bitmap, bool isGroup, bool knocksOut,
                      const std::optional<ColorSpace>& space,
                      const std::function<void()>& interpret) {
    canvas = &bitmap;
    // Poppler's matrices lead to the bitmap's user space, and this one leads on to its pixels. It
    // must be read before anything is drawn, because useTransform() replaces the canvas transform.
    pageToDevice = bitmap.transform();
    antialiasing = true;
    // Building empties the builders. An earlier page may have been stopped in the middle of a
    // string, and its letters must not turn up in this one; the resets below have the same reason.
    text.build(), clippingText.build();
    textClips = false;
    outlinedText.reset();
    letterColors.clear();
    groups.clear();
    stateHasLayer.clear();
    colors.measuresLight = false;
    group.reset();
    if (!isGroup) return interpret();
    bitmap.beginGroup(mixingSpace(space));
    if (knocksOut) bitmap.knockOut();
    interpret();
    bitmap.paint(bitmap.endGroup());
}

// Between profiles of one colour model it isn't worth converting back and forth.
std::optional<ColorSpace> PageOutput::mixingSpace(const std::optional<ColorSpace>& wanted) const {
    // A group in another RGB profile on an RGB bitmap gets no space of its own, while a CMYK group
    // does. Lab is refused as a space to mix in.
    const bool isOther = wanted && wanted->model() != canvas->colorSpace()->model();
    return isOther && wanted->model() != ColorModel::lab ? wanted : std::nullopt;
}

void PageOutput::saveState(GfxState*) {
    PageDrawingLimit::check();
    canvas->save();
    // One entry for each save, so that restoreState() finds the one that belongs to it. It becomes
    // true if a layer is begun under this state.
    stateHasLayer.push_back(false);
}

void PageOutput::restoreState(GfxState*) {
    // The layer was begun after the matching save, so it has to end before the canvas goes back to
    // what was saved.
    if (stateHasLayer.back()) canvas->endLayer();
    stateHasLayer.pop_back();
    canvas->restore();
}

void PageOutput::useTransform(GfxState* state) {
    // Nearly all painting passes through here, which gives the limit its chance to stop a page
    // between two shapes.
    PageDrawingLimit::check();
    // The state's matrix is already the product of all that the page has set, so it replaces the
    // canvas transform instead of being added to it.
    canvas->setTransform(transformOf(state->getCTM()).concatenating(pageToDevice));
}

Color PageOutput::fillColor(GfxState* state) {
    // Within a letter that has only a shape, the text's colour wins over whatever colour its
    // content sets.
    if (!letterColors.empty() && letterColors.back()) return *letterColors.back();
    return colors.color(*state->getFillColorSpace(), *state->getFillColor());
}

void PageOutput::useFill(GfxState* state) {
    useTransform(state);
    canvas->setAntialiasing(antialiasing);
    canvas->setBlendMode(blendModeOf(state->getBlendMode()));
    canvas->setAlpha(state->getFillOpacity());
    // A pattern has no single colour to set, so the canvas keeps the one it had.
    if (state->getFillColorSpace()->getMode() != csPattern) canvas->setFillColor(fillColor(state));
}

void PageOutput::useStroke(GfxState* state) {
    // Gives transform, antialiasing and blend mode; opacity and colour are then replaced by those
    // for strokes. It is the fill colour that is set, because a stroke is painted as a filled
    // area.
    useFill(state);
    // Strokes in a letter that has only a shape keep the text's colour and its fill opacity.
    if (!letterColors.empty() && letterColors.back()) return;
    canvas->setAlpha(state->getStrokeOpacity());
    if (state->getStrokeColorSpace()->getMode() != csPattern)
        canvas->setFillColor(colors.color(*state->getStrokeColorSpace(), *state->getStrokeColor()));
}

void PageOutput::fillPath(GfxState* state, FillRule rule) {
    // Background and gradient are two fills over each other. At half opacity the first would show
    // through the second if they weren't put together before.
    if (paintsBackground(*state)) paintAsOne(state);
    useFill(state);
    const Path path = pathOf(*state->getPath());
    canvas->fill(path, rule);
    // Tables are often ruled with rectangles that have no height: lines as thin as the device has.
    const auto lines = flatContours(path).transformed(canvas->transform());
    // A rectangle of 100 by 0 covers no area, so the fill above leaves nothing of it.
    if (!lines || lines->isEmpty()) return;
    // The lines are in pixels already. Without a transform, the width of 1 below is one pixel
    // whatever the page's scale. The colour is still that of the fill.
    canvas->setTransform({});
    canvas->fill(areaOf(*lines, {.width = 1}), FillRule::nonZero);
}

void PageOutput::strokePath(GfxState* state, const Path& path) {
    // Has to come before strokeArea(), which reads the canvas transform to size the thinnest line.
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
    // What follows fills the line with a pattern, until the state is restored.
    state->setFillOpacity(state->getStrokeOpacity());
    if (hasBackground(state->getStrokePattern())) paintAsOne(state);
}

bool PageOutput::beginType3Char(GfxState* state, double, double, double, double, CharCode,
                                const Unicode*, int) {
    if (state->getRender() == 3) return true;  // invisible: there is nothing to draw
    // A letter drawn inside another one inherits its colour; otherwise the entry is empty until
    // type3D1() fills it. Invisible letters returned above without an entry, since Poppler calls
    // endType3Char(), which removes it, just for letters that are drawn.
    letterColors.push_back(letterColors.empty() ? std::nullopt : letterColors.back());
    return false;  // still to be drawn
}

// Called when a letter's content declares that it gives a shape without colours. The text's colour
// is fixed at this moment, before the content can change the state. A colour inherited from an
// outer letter stays, and a pattern has none that could be fixed.
void PageOutput::type3D1(GfxState* state, double, double, double, double, double, double) {
    if (letterColors.empty() || letterColors.back() ||
        state->getFillColorSpace()->getMode() == csPattern)
        return;
    letterColors.back() = fillColor(state);
}

// Poppler fills text with patterns, but strokes it with none. So it is told to fill, and gets what
// the lines cover for the letters.
void PageOutput::beginStringOp(GfxState* state) {
    const int mode = state->getRender();
    const bool fills = mode == 2, strokes = mode == 1 || fills;
    // Only plain stroking (1) and filling with stroking (2) are redirected. If the filling has a
    // pattern too, the state stays as it is, since it can hold just one fill pattern.
    if (!strokes || !state->getStrokePattern() || (fills && state->getFillPattern())) return;
    if (state->getFont() && state->getFont()->getType() == fontType3) return;  // it has no outlines
    // The copy must be made before the changes below. That it exists is also the sign for
    // endString() and endStringOp() that the state is a borrowed one.
    outlinedText.reset(state->copy(true));
    state->setRender(0);
    state->setFillColorSpace(state->getStrokeColorSpace()->copy());
    state->setFillColor(state->getStrokeColor());
    state->setFillPattern(state->getStrokePattern()->copy());
    state->setFillOpacity(state->getStrokeOpacity());
}

void PageOutput::endStringOp(GfxState* state) {
    // Moving it out leaves the member null, so the next string is treated as an ordinary one.
    const auto before = std::move(outlinedText);
    if (!before) return;
    state->setRender(before->getRender());
    state->setFillColorSpace(before->getFillColorSpace()->copy());
    state->setFillColor(before->getFillColor());
    // Text that was filled with a plain colour had no pattern, and null puts that back.
    state->setFillPattern(before->getFillPattern() ? before->getFillPattern()->copy() : nullptr);
    state->setFillOpacity(before->getFillOpacity());
}

void PageOutput::beginString(GfxState* state, const GooString*) {
    font = nullptr;
    const auto& wanted = state->getFont();
    if (!wanted || wanted->getType() == fontType3) return;
    // The entry is made before loading. A font that can't be loaded stays null, is not tried again
    // for each string, and drawChar() then skips its letters.
    const auto [entry, isNew] = fonts.try_emplace(*wanted->getID());
    if (isNew) entry->second = PageFont::load(*wanted, file);
    font = entry->second;
}

// Letters are only gathered here; endString() paints the string as one shape. So letters that
// overlap in translucent text are covered by a single fill.
void PageOutput::drawChar(GfxState* state, double x, double y, double dx, double dy, double originX,
                          double originY, CharCode code, int, const Unicode* characters,
                          int length) {
    if (!font || state->getRender() == 3) return;
    const double* m = state->getTextMat();
    const double height = state->getFontSize(), width = height * state->getHorizScaling();
    // Takes a glyph of size 1 to the place of the letter. With a font size of 12 and a horizontal
    // scaling of 0.5 it becomes 6 wide and 12 high before the text matrix acts.
    const AffineTransform placement{m[0] * width,  m[1] * width, m[2] * height,
                                    m[3] * height, x - originX,  y - originY};
    // The way to the next letter, without what is put between all letters. Columns have room.
    const double advance = (dx * m[0] + dy * m[1]) / (m[0] * m[0] + m[1] * m[1]);
    // In units of the font size. With a text matrix that doubles, a `dx` of 12 is an advance of 12
    // * 2 / 4 = 6; less a character spacing of 1, at size 10, the room is 0.5.
    const double room = state->getFont()->getWMode()
                            ? 0
                            : (advance / state->getHorizScaling() - state->getCharSpace()) / height;
    // Without characters the span is empty, whatever `length` says. A code without an outline adds
    // nothing to the string.
    if (const auto outline = font->outline(
            code, std::span(characters, characters ? std::max(length, 0) : 0), room, placement))
        text.append(*outline);
}

void PageOutput::endString(GfxState* state) {
    const int mode = state->getRender();
    // Letters that are small drawings of their own are no clip. But Poppler fills text with a
    // pattern by filling the clip that it leaves, and they have done it already.
    const bool isDrawn = state->getFont() && state->getFont()->getType() == fontType3;
    if (mode >= 4 && (!isDrawn || state->getFillColorSpace()->getMode() == csPattern))
        textClips = true;  // even if it is blank

    if (text.isEmpty()) return;
    Path string = text.build();
    // For lines with a pattern, `state` claims to be filled text. The real state paints the inside
    // first, if the text is filled as well; then the area of the lines takes the place of the
    // letters, and reaches Poppler's pattern through the clip below.
    if (outlinedText) {
        useFill(outlinedText.get());
        if (outlinedText->getRender() == 2) canvas->fill(string, FillRule::nonZero);
        // useFill() has just set the transform that this relies on.
        string = strokeArea(*state, canvas->transform(), string);
    }
    // Modes 0 to 3 are fill, stroke, both and neither; 4 to 7 are the same and add the letters to
    // the clip.
    if (mode == 0 || mode == 2 || mode == 4 || mode == 6) {
        useFill(state);
        canvas->fill(string, FillRule::nonZero);
    }
    if (mode == 1 || mode == 2 || mode == 5 || mode == 6) strokePath(state, string);
    // Kept in the page's space, not the string's, because the matrix may change before the text
    // object ends.
    if (mode >= 4) clippingText.append(string, transformOf(state->getCTM()));
}

void PageOutput::endTextObject(GfxState*) {
    // Clears the flag for the next text object. Text that asked for a clip but left no outlines
    // still clips, and then hides all that follows.
    if (!std::exchange(textClips, false)) return;
    canvas->setTransform(pageToDevice);
    // All strings make one clip together. Clipping to one after the other would leave only what
    // they have in common.
    canvas->clip(clippingText.build(), FillRule::nonZero);
}

// Fills the unit square.
void PageOutput::placePicture(const Image& image, bool interpolate) {
    // Much enlarged, pixels are meant to be seen, unless the page says otherwise.
    constexpr double muchEnlarged = 4;
    // The number of pixels that the unit square covers. A picture of 10 by 10 is smoothed while it
    // covers less than 16 * 100 = 1600 pixels, which is 40 by 40.
    const double area = std::abs(canvas->transform().determinant());
    const bool isSmooth =
        interpolate || area < muchEnlarged * muchEnlarged * image.width() * image.height();
    canvas->setInterpolation(isSmooth ? Interpolation::high : Interpolation::none);
    canvas->draw(image, {0, 0, 1, 1});
}

// What makes a picture the same in several documents, where they share them.
std::optional<std::size_t> PageOutput::sharedContent(Ref ref) {
    if (!keptPictures::areShared()) return std::nullopt;
    // The entry exists from here on, so a picture whose content can't be hashed is remembered as
    // having none and isn't read again for it.
    const auto [entry, isNew] = contents.try_emplace(ref.num);
    if (!isNew) return entry->second;
    const auto content = contentHash(PDFObject(source.getObject(ref.num, ref.gen).getObj()));
    if (!content) return std::nullopt;
    HashMixer whole;
    whole.add(*content);
    // The same bytes can give other colours in a document with another CMYK profile, so the
    // profile is part of what must be equal.
    whole.add(colors.documentCMYK().iccProfile());
    return entry->second = whole.result();
}

void PageOutput::drawPicture(GfxState* state, const PictureUse& use,
                             const std::function<std::optional<Image>()>& read) {
    // Puts the canvas back on every way out, so that the soft mask removed below is missing for
    // this picture only.
    const SavedState outer(*canvas);
    if (use.hasOwnMask) canvas->removeSoftMask();
    useFill(state);
    // Inline pictures have no object number to be found by. While light is measured, groups mix in
    // another space, and pictures read then must not be mistaken for ordinary ones.
    const bool canBeKept = !use.isInline && use.ref && use.ref->isRef() && !colors.measuresLight;
    if (!canBeKept) {
        if (const auto image = read()) placePicture(*image, use.interpolate);
        return;
    }
    const auto content = sharedContent(use.ref->getRef());
    HashMixer part;
    part.add(content.value_or(use.ref->getRefNum()));
    // A stencil is kept already filled, so the same stencil in another colour is another picture.
    if (use.stencilColor) {
        part.add(use.stencilColor->space.iccProfile());
        for (const double component : use.stencilColor->components) part.add(component);
    }
    // Object numbers mean something only within one document, so such a key carries this object; a
    // key made from content carries no owner and fits any document.
    const keptPictures::Key key{content ? nullptr : this, part.result()};
    const int halvings = keptPictures::halvings(use.size, canvas->transform());
    const auto image = keptPictures::find(key, halvings, read);
    if (!image) return;
    placePicture(*image, use.interpolate);
    keptPictures::countAgain(key, halvings);
}

void PageOutput::drawImage(GfxState* state, Object* ref, Stream* stream, int width, int height,
                           GfxImageColorMap* map, bool interpolate, const int* maskColors,
                           bool isInline) {
    // Colours that are left out are no mask in this sense: other readers keep the current one.
    const PictureUse use{ref, isInline, interpolate, sizeOfPicture(width, height)};
    drawPicture(state, use, [&] {
        return readPicture({*stream, width, height}, *map, colors, maskColors);
    });
}

void PageOutput::drawMaskedImage(GfxState* state, Object* ref, Stream* stream, int width,
                                 int height, GfxImageColorMap* map, bool interpolate, Stream* mask,
                                 int maskWidth, int maskHeight, bool maskInvert,
                                 bool maskInterpolate) {
    // Picture and mask may differ in size, and the larger counts in each direction: 100 by 50 with
    // a mask of 400 by 20 asks for 400 by 50. The last value lets the picture's mask replace the
    // current soft mask.
    const PictureUse use{ref, false, interpolate || maskInterpolate,
                         sizeOfPicture(std::max(width, maskWidth), std::max(height, maskHeight)),
                         true};
    drawPicture(state, use, [&] {
        // Read within the callback, so that neither mask nor picture is decoded when the finished
        // picture is still kept.
        const PictureOpacity opacity = readStencil({*mask, maskWidth, maskHeight}, maskInvert);
        return readPicture({*stream, width, height}, *map, colors, nullptr, &opacity);
    });
}

void PageOutput::drawSoftMaskedImage(GfxState* state, Object* ref, Stream* stream, int width,
                                     int height, GfxImageColorMap* map, bool interpolate,
                                     Stream* mask, int maskWidth, int maskHeight,
                                     GfxImageColorMap* maskMap, bool maskInterpolate) {
    // Shadows are often one colour in a soft mask.
    const PictureUse use{ref, false, interpolate || maskInterpolate,
                         sizeOfPicture(std::max(width, maskWidth), std::max(height, maskHeight)),
                         true};
    drawPicture(state, use, [&] {
        const PictureOpacity opacity = readOpacity({*mask, maskWidth, maskHeight}, *maskMap);
        return readPicture({*stream, width, height}, *map, colors, nullptr, &opacity);
    });
}

void PageOutput::drawImageMask(GfxState* state, Object* ref, Stream* stream, int width, int height,
                               bool invert, bool interpolate, bool isInline) {
    // Needed before the lookup, because the colour is part of the key and not just of the drawing.
    const Color color = fillColor(state);
    const PictureUse use{ref, isInline, interpolate, sizeOfPicture(width, height), false, color};
    drawPicture(state, use, [&]() -> std::optional<Image> {
        const PictureOpacity stencil = readStencil({*stream, width, height}, invert);
        if (stencil.values.empty()) return std::nullopt;
        return filledStencil(stencil, color);
    });
}

// A stencil filled with a pattern: the pattern is drawn through it.
void PageOutput::setSoftMaskFromImageMask(GfxState* state, Object*, Stream* stream, int width,
                                          int height, bool invert, bool, double*) {
    // Matched by the restore in unsetSoftMaskFromImageMask(). Neither goes through saveState(), so
    // `stateHasLayer` gets no entry for it.
    canvas->save();
    const PictureOpacity stencil = readStencil({*stream, width, height}, invert);
    useTransform(state);
    canvas->beginLayer();
    // If the stencil can't be read, the layer stays blank, and so the mask lets nothing of the
    // pattern through.
    if (!stencil.values.empty())
        placePicture(filledStencil(stencil, {ColorSpace::genericGray(), {0}, 1}), false);
    // Without a luminosity it is the layer's opacity that masks, so the black of the stencil has
    // no influence.
    canvas->setSoftMask(canvas->endGroup(), std::nullopt, nullptr);
}

void PageOutput::unsetSoftMaskFromImageMask(GfxState*, double*) {
    canvas->restore();
}

// Asked only for groups that mix with what lies below.
bool PageOutput::checkTransparencyGroup(GfxState* state, bool knocksOut) {
    // The answer is left in `nextKind` for beginTransparencyGroup(). With normal blending, an
    // opacity of 0.5 needs a sheet on the backdrop; at 1, without mask or knockout, the content
    // can go straight to the canvas.
    if (state->getBlendMode() != gfxBlendNormal)
        nextKind = GroupKind::isolated;
    else if (knocksOut || canvas->knocksOut() || state->getFillOpacity() != 1 ||
             canvas->hasSoftMask())
        nextKind = GroupKind::onBackdrop;
    else
        nextKind = GroupKind::open;
    return nextKind != GroupKind::open;
}

void PageOutput::beginTransparencyGroup(GfxState*, const double*, GfxColorSpace* space,
                                        bool isolated, bool knocksOut, bool forSoftMask) {
    const GroupKind kind = isolated || forSoftMask ? GroupKind::isolated : nextKind;
    // The old `measuresLight` is stored before it changes, for endTransparencyGroup() to put back.
    // Groups nested in a soft mask inherit it through the `|=` below.
    groups.push_back({space, kind, colors.measuresLight});
    colors.measuresLight |= forSoftMask;
    if (colors.measuresLight && kind == GroupKind::isolated)
        canvas->beginGroup(mixingSpace(ColorSpace::sRGB()));
    else if (kind == GroupKind::isolated)
        canvas->beginGroup(mixingSpace(space ? colors.sameSpace(*space) : std::nullopt));
    else if (kind == GroupKind::onBackdrop)
        canvas->beginGroupOnBackdrop();
    if (knocksOut) canvas->knockOut();
}

void PageOutput::endTransparencyGroup(GfxState*) {
    colors.measuresLight = groups.back().measuredLight;
    // The finished sheet waits in `group` for paintTransparencyGroup() or setSoftMask(), which
    // must take it before another group ends. The entry in `groups` stays for them, as they still
    // need its kind or space.
    if (groups.back().kind != GroupKind::open) group = canvas->endGroup();
}

void PageOutput::paintTransparencyGroup(GfxState* state, const double*) {
    const bool isOpen = groups.back().kind == GroupKind::open;
    groups.pop_back();
    // An open group has drawn on the canvas directly and left no sheet.
    if (isOpen) return;
    // Opacity and blend mode of the state around the group are applied here, once for the whole
    // sheet.
    useFill(state);
    canvas->paint(*std::exchange(group, std::nullopt));
}

void PageOutput::setSoftMask(GfxState*, const double*, bool alpha, Function* transfer,
                             GfxColor* backdrop) {
    GfxColorSpace* space = groups.back().space;
    groups.pop_back();
    std::optional<Bitmap::Luminosity> luminosity;
    if (!alpha) {
        GfxGray gray = backdrop->c[0];  // which tells light from dark where no space is named
        if (space) space->getGray(backdrop, &gray);
        // Poppler's colour components are fixed-point integers; the canvas takes a fraction. For a
        // mask made from opacity the luminosity stays empty.
        luminosity = {colToDbl(gray)};
    }
    // Refers to variables of this call, so it is good only until the call returns. It would follow
    // a null `transfer`, which is why it is handed on only if there is one.
    const auto apply = [&](double level) {
        double result = 0;
        transfer->transform(&level, &result);
        return result;
    };
    canvas->setSoftMask(*std::exchange(group, std::nullopt), luminosity,
                        transfer ? std::function<double(double)>(apply) : nullptr);
}

}  // namespace zerafin
