/*
 * Checks that text shaped by the platform would look as a PDF draws it, and gives the first
 * difference found as a sentence. The whole string is shaped once and its glyphs are paired by
 * index with those of the PDF. Glyph count, run direction and font face are settled first, because
 * the later loop relies on that pairing. Each pair is then compared by text index, position and
 * outline. Outlines are compared point by point, and a tolerant caller also lets them pass by the
 * pixels they cover.
 */
#include "core/import/NativeTextProof.h"

#include <algorithm>
#include <cmath>

#include "platform/base/Text.h"
#include "platform/draw/BitmapContext.h"
#include "platform/fonts/Shaping.h"

namespace zerafin {

namespace {

// The message for a misplaced glyph spells out 0.05, so the two must change together.
constexpr double maximumShift = 0.05;        // points along the line
constexpr double maximumRise = 0.01;         // points across it
constexpr double outlineTolerance = 0.0025;  // of the font size, as are the next two
constexpr double boxTolerance = 0.015;
constexpr double maskMargin = 0.02;
constexpr double maskSide = 256;            // pixels
constexpr double maximumDifference = 0.03;  // of the covered area

// Both paths need the same elements in the same order, so a curve split in two fails even if it
// looks the same. The tolerance is a distance in the units of the paths: at size 12 the caller
// passes 0.0025 * 12 = 0.03.
bool outlinesMatch(const Path& a, const Path& b, double tolerance) {
    return std::ranges::equal(a.elements(), b.elements(),
                              [&](const PathElement& x, const PathElement& y) {
                                  if (x.kind != y.kind) return false;
                                  // The negated comparison makes a NaN distance count as a
                                  // mismatch.
                                  for (int i = 0; i < x.pointCount(); ++i)
                                      if (!(length(x.points[i] - y.points[i]) <= tolerance))
                                          return false;
                                  return true;
                              });
}

// How much of each pixel an outline covers.
std::vector<std::uint8_t> coverage(const Path& outline, const Rect& frame, double scale) {
    // At least one pixel, even where the frame has no extent.
    const auto side = [&](double extent) {
        return std::max(1, static_cast<int>(std::ceil(extent * scale)));
    };
    const auto mask =
        BitmapContext::create(side(frame.width), side(frame.height), ColorSpace::genericGray());
    // Without a mask the sums in outlinesMatchVisually stay 0, which it takes as no match.
    if (!mask) return {};
    mask->scale(scale, scale);
    mask->translate(-frame.minX(), -frame.minY());
    mask->setFillColor({ColorSpace::genericGray(), {1}, 1});
    mask->fill(outline, FillRule::nonZero);
    const Image image = mask->image();
    std::vector<std::uint8_t> alphas;
    // Pixels are pairs of gray and alpha, so every second byte from index 1 is the coverage.
    for (std::size_t i = 1; i < image.pixels().size(); i += 2) alphas.push_back(image.pixels()[i]);
    return alphas;
}

bool outlinesMatchVisually(const Path& a, const Path& b, double size) {
    // A blank outline matches only another blank one.
    if (a.isEmpty() || b.isEmpty()) return a.isEmpty() && b.isEmpty();
    const Rect boxA = a.boundingBox(), boxB = b.boundingBox();
    // At size 12 each edge of the boxes may be 0.18 apart.
    const auto isNear = [&](double x, double y) { return std::abs(x - y) <= boxTolerance * size; };
    if (!isNear(boxA.minX(), boxB.minX()) || !isNear(boxA.maxX(), boxB.maxX()) ||
        !isNear(boxA.minY(), boxB.minY()) || !isNear(boxA.maxY(), boxB.maxY()))
        return false;

    // A negative inset widens the frame. Both outlines are drawn in this one frame, so an offset
    // between them shows up as a difference.
    const Rect frame = boxA.united(boxB).inset(-maskMargin * size, -maskMargin * size);
    // The longer side of the frame gets 256 pixels, whatever the font size.
    const double scale = maskSide / std::max(frame.width, frame.height);
    const auto maskA = coverage(a, frame, scale), maskB = coverage(b, frame, scale);
    double sumA = 0, sumB = 0, difference = 0;
    for (std::size_t i = 0; i < std::min(maskA.size(), maskB.size()); ++i) {
        sumA += maskA[i];
        sumB += maskB[i];
        difference += std::abs(maskA[i] - maskB[i]);
    }
    const double larger = std::max(sumA, sumB);
    // Sums of 1000 and 980 that differ by 20 in total give 0.02 and pass; a total of 40 gives 0.04
    // and fails. The lower bound on the larger sum keeps the division from 0 and turns away masks
    // without any coverage.
    return larger >= 1 && difference / larger <= maximumDifference;
}

// Points into the ShapedLine it came from, which must outlive it.
struct NativeGlyph {
    const GlyphRun* run;
    const ShapedGlyph* shaped;
};

}  // namespace

std::optional<Path> provenOutline(const Font& font, GlyphID glyph,
                                  const AffineTransform& placement) {
    if (auto outline = font.outline(glyph, placement)) return outline;
    // A font may have no outline for a glyph because it is blank, like a space; the empty box
    // tells that case apart.
    return font.boundingBox(glyph).isEmpty() ? std::optional(Path()) : std::nullopt;
}

// Expects at least one run in the text and an origin for each PDF glyph. The attributes of the
// first run are applied to the whole string.
std::optional<std::string> checkNativeShaping(const NativeText& text,
                                              std::span<const PDFImportFont::Glyph> glyphs,
                                              std::span<const double> origins,
                                              const PDFImportFont& font, bool tolerant) {
    const TextRun& textRun = text.runs[0];
    const double size = textRun.font.size;
    const ShapedLine line = shapeLine(utf16(text.string()), textRun.layoutAttributes());
    std::vector<NativeGlyph> natives;
    for (const auto& run : line.runs)
        for (const auto& shaped : run.glyphs) natives.push_back({&run, &shaped});
    // Equal counts are what allow one index for natives, glyphs and origins below.
    if (natives.size() != glyphs.size())
        return "Native shaping changes the number of PDF glyph clusters.";
    for (const auto& run : line.runs) {
        if (run.isRightToLeft)
            return "Native direction or run transform differs from PDF positioning.";
        if (run.font.postScriptName() != font.face())
            return "Native font fallback would change the PDF font.";
    }

    // Counted in UTF-16 units: after a glyph that stands for "fi", the next one must start at
    // index 2.
    std::size_t expectedIndex = 0;
    for (std::size_t i = 0; i < natives.size(); ++i) {
        const auto& [run, shaped] = natives[i];
        const std::string atGlyph = " at glyph " + std::to_string(i + 1) + ".";
        if (shaped->index != expectedIndex)
            return "Native character/caret clusters differ from PDF codes.";
        expectedIndex += utf16Length(glyphs[i].text);
        if (!(std::abs(shaped->position.x - origins[i]) <= maximumShift &&
              std::abs(shaped->position.y) <= maximumRise))
            return "Native glyph position differs by more than 0.05 text points" + atGlyph;

        // The source font is held at unitSize, while the native run already has the size of the
        // text.
        const auto scale =
            AffineTransform::scale(size / PDFImportFont::unitSize, size / PDFImportFont::unitSize);
        const auto native = provenOutline(run->font, shaped->glyph);
        const auto source = provenOutline(font.source(), glyphs[i].glyph, scale);
        // Coverage is drawn only if the exact comparison fails and the caller is tolerant. A glyph
        // without a proven outline on either side never matches.
        const bool matches = native && source &&
                             (outlinesMatch(*native, *source, outlineTolerance * size) ||
                              (tolerant && outlinesMatchVisually(*native, *source, size)));
        if (!matches)
            return "Installed/source outlines differ beyond the validated tolerance" + atGlyph;
    }
    return std::nullopt;
}

}  // namespace zerafin
