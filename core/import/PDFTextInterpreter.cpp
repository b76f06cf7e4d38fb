/*
 * Turns the text operators of a page's content stream into paints. The caller owns the style and
 * the position that handle updates, while the font cache and the glyph count belong to the
 * interpreter and last as long as it does. A show operator first collects its strings and
 * adjustments, then places their glyphs on one line and advances the text matrix. Only after that
 * does it build an outline from the source font and, if the installed font passes a shaping check,
 * native text. A font that can't be used is recorded when it is selected and thrown only when text
 * is shown with it.
 */
#include "core/import/PDFTextInterpreter.h"

#include <cmath>

#include "core/import/NativeTextProof.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumFonts = 128;
constexpr std::size_t maximumShownBytes = 100'000;
constexpr std::size_t maximumArrayElements = 4096;
constexpr std::size_t maximumShownGlyphs = 4096;
constexpr std::int64_t maximumPageGlyphs = 20'000;
constexpr double maximumOperand = 1e7;
constexpr double maximumFontSize = 4096;

// The last operand is popped first, so the result is filled from the back and ends up in written
// order: for "10 20 Td", 20 goes into numbers[1] and then 10 into numbers[0].
std::vector<double> popOperands(int count, ContentScanner& scanner) {
    std::vector<double> numbers(count);
    for (int i = count; i-- > 0;) {
        const auto number = scanner.popNumber();
        require(number && std::abs(*number) <= maximumOperand,
                "Invalid/excessive PDF text-state operand.");
        numbers[i] = *number;
    }
    return numbers;
}

double popOperand(ContentScanner& scanner) {
    return popOperands(1, scanner)[0];
}

// The limit holds for each string alone. The strings of one array may add up to more, which the
// glyph limits in show then bound.
std::string checkedBytes(std::string bytes) {
    require(bytes.size() <= maximumShownBytes, "Encoded PDF text exceeds supported limits.");
    return bytes;
}

}  // namespace

std::optional<PDFTextPaint> PDFTextInterpreter::handle(std::string_view name,
                                                       ContentScanner& scanner, PDFTextStyle& style,
                                                       PDFTextPosition& position) {
    if (name == "BT") {
        require(!position.active, "Nested PDF text objects are unsupported.");
        // A fresh value also drops the clip flag and both matrices of the previous text object.
        position = {.active = true};
    } else if (name == "ET") {
        require(position.active, "Unbalanced PDF text object end.");
        position.active = false;  // `clips` is still asked for
    } else if (name == "Tf") {
        selectFont(scanner, style);
    } else if (name == "Tc") {
        style.characterSpacing = popOperand(scanner);
    } else if (name == "Tw") {
        style.wordSpacing = popOperand(scanner);
    } else if (name == "Tz") {
        // The operand is a percentage: 80 is stored as 0.8.
        style.horizontalScale = popOperand(scanner) / 100;
    } else if (name == "TL") {
        style.leading = popOperand(scanner);
    } else if (name == "Ts") {
        style.rise = popOperand(scanner);
    } else if (name == "Tr") {
        const double mode = popOperand(scanner);
        // A fractional mode such as 2.5 has to fail here, since the cast below would cut it to 2.
        require(mode == std::round(mode) && mode >= 0 && mode <= 7,
                "Invalid PDF text rendering mode.");
        style.mode = static_cast<int>(mode);
    } else if (name == "Tm") {
        const auto n = popOperands(6, scanner);
        // Tm replaces both matrices instead of adding to them, so the position no longer depends
        // on the width of earlier text and becomes reliable again.
        position.matrix = position.line = {n[0], n[1], n[2], n[3], n[4], n[5]};
        position.reliable = true;
    } else if (name == "Td" || name == "TD") {
        const auto n = popOperands(2, scanner);
        // "0 -14 TD" stores a leading of 14, so a following T* moves by the same distance.
        if (name == "TD") style.leading = -n[1];
        position.moveLine(n[0], n[1]);
    } else if (name == "T*") {
        position.moveLine(0, -style.leading);
    } else {
        // Each name not matched above is taken for a show operator, so callers must pass text
        // operators only.
        const auto chunks = popChunks(name, scanner, style, position);
        // Modes 4 to 7 add the text to the clip. The flag is set before show, which may throw, so
        // it also holds for text that can't be decoded.
        if (style.mode > 3) position.clips = true;
        return show(chunks, style, position);
    }
    return std::nullopt;
}

void PDFTextPosition::moveLine(double x, double y) {
    // The move starts from the line matrix, not from the matrix that shows have advanced. This is
    // why a new line begins below the start of the last one and why unknown widths stop mattering.
    matrix = line = line.translated(x, y);
    reliable = true;
}

void PDFTextInterpreter::selectFont(ContentScanner& scanner, PDFTextStyle& style) {
    style.size = popOperand(scanner);
    // The font is cleared and a failure stored before anything is looked up, so each early return
    // leaves a style that show refuses with a message. Otherwise text would go on in the previous
    // font.
    style.font.reset();
    style.failure = "Unresolved PDF text font resource.";
    const auto name = scanner.popName();
    if (!name) return;
    PDFObject dictionary = scanner.content().resource("Font", *name);
    if (!dictionary.isDictionary()) return;

    auto known = fonts.find(dictionary);
    if (known == fonts.end()) {
        require(fonts.size() < maximumFonts, "More than 128 PDF text fonts on one page.");
        // The entry is made before the analysis and then holds either the font or its failure, so
        // a dictionary that failed is not analysed again at its next selection.
        known = fonts.emplace(dictionary, nullptr).first;
        try {
            known->second = PDFImportFont::analyse(dictionary, readBytes);
        } catch (const PDFAppearanceFailure& failure) {
            known->second = failure;
        }
    }
    if (const auto* failure = std::get_if<PDFAppearanceFailure>(&known->second))
        style.failure = failure->what();
    else
        style.font = std::get<std::shared_ptr<PDFImportFont>>(known->second);
}

std::vector<PDFTextInterpreter::Chunk> PDFTextInterpreter::popChunks(std::string_view name,
                                                                     ContentScanner& scanner,
                                                                     PDFTextStyle& style,
                                                                     PDFTextPosition& position) {
    require(position.active, "PDF text paint occurs outside BT/ET.");
    std::vector<Chunk> chunks;
    // Tj, ' and " take one string, which is the last operand and must be popped before the two
    // numbers of ".
    if (name != "TJ") {
        auto bytes = scanner.popString();
        require(bytes.has_value(), "Missing PDF text glyph string.");
        chunks.emplace_back(checkedBytes(std::move(*bytes)));
        if (name == "\"") {
            const auto n = popOperands(2, scanner);
            style.wordSpacing = n[0];
            style.characterSpacing = n[1];
        }
        // The ' and " operators move to the next line before they show, so the move must be done
        // before show reads the matrix.
        if (name != "Tj") position.moveLine(0, -style.leading);
        return chunks;
    }
    const PDFObject array = scanner.popArray();
    require(array.isArray() && array.size() <= maximumArrayElements,
            "Invalid/excessive PDF text-positioning array.");
    for (std::size_t i = 0; i < array.size(); ++i) {
        if (auto bytes = array[i].string()) {
            chunks.emplace_back(checkedBytes(std::move(*bytes)));
            continue;
        }
        const auto adjustment = array[i].number();
        require(adjustment && std::abs(*adjustment) <= maximumOperand,
                "Unsupported PDF text-positioning array item.");
        chunks.emplace_back(*adjustment);
    }
    return chunks;
}

// Glyphs with their origins from the start of the show, before horizontal scaling.
struct PDFTextInterpreter::Line {
    std::vector<PDFImportFont::Glyph> glyphs;
    std::vector<double> origins;
    double width = 0;
};

PDFTextInterpreter::Line PDFTextInterpreter::placeGlyphs(const std::vector<Chunk>& chunks,
                                                         const PDFTextStyle& style) {
    Line line;
    for (const Chunk& chunk : chunks) {
        if (const double* adjustment = std::get_if<double>(&chunk)) {
            // Adjustments are thousandths of the font size and are subtracted: -250 at size 12
            // widens the line by 3.
            line.width -= *adjustment * style.size / 1000;
            continue;
        }
        for (auto& glyph : style.font->decode(std::get<std::string>(chunk))) {
            line.origins.push_back(line.width);
            // With a glyph width of 500, size 12 and character spacing 0.5, the next origin lies
            // 6.5 further on. The spacing also follows the last glyph and so counts in the width
            // of the show.
            line.width += glyph.width * style.size / 1000 + style.characterSpacing;
            // Word spacing goes by the character code 32 in simple fonts, and composite fonts get
            // none.
            if (!style.font->isComposite() && glyph.code == ' ') line.width += style.wordSpacing;
            line.glyphs.push_back(std::move(glyph));
        }
    }
    return line;
}

std::optional<PDFTextPaint> PDFTextInterpreter::show(const std::vector<Chunk>& chunks,
                                                     const PDFTextStyle& style,
                                                     PDFTextPosition& position) {
    // The position counts as unreliable until the width is known. If the font is missing or
    // placeGlyphs throws, it stays so, and later shows fail too until an operator sets a new
    // position.
    const bool wasReliable = std::exchange(position.reliable, false);
    if (!style.font) throw PDFAppearanceFailure(style.failure);
    require(wasReliable, "Text position depends on an earlier undecodable show operation.");
    Line line = placeGlyphs(chunks, style);
    position.reliable = true;
    const AffineTransform matrix = position.matrix;
    // The matrix advances before the limits and outlines are checked, so a failure further down
    // doesn't misplace the text that follows.
    position.matrix = matrix.translated(line.width * style.horizontalScale, 0);

    glyphCount += static_cast<std::int64_t>(line.glyphs.size());
    require(line.glyphs.size() <= maximumShownGlyphs && glyphCount <= maximumPageGlyphs,
            "PDF text glyph budget exceeded.");
    // An array with adjustments alone, such as "[-500] TJ", moves the position but paints nothing.
    if (line.glyphs.empty()) return std::nullopt;

    // From here on in native points, which are as large as the text's own along its direction.
    const double stretch = std::hypot(matrix.a, matrix.b), size = stretch * style.size;
    // These bounds also keep the divisions by stretch and by the font size below away from zero. A
    // negative font size fails as well, because size must be at least 1.
    require(stretch > 1e-8 && size >= 1 && size <= maximumFontSize &&
                std::abs(style.horizontalScale) > 1e-8 && std::abs(matrix.determinant()) > 1e-12,
            "Degenerate or excessive PDF text size/transform.");
    for (double& origin : line.origins) origin *= stretch;
    // Undoes the stretch before the text matrix applies it again. With a matrix that doubles, an
    // origin of 6.5 becomes 13 above, 6.5 here (times the horizontal scale) and 13 in user space.
    const AffineTransform toUser =
        AffineTransform{style.horizontalScale / stretch, 0, 0, 1 / stretch, 0, style.rise}
            .concatenating(matrix);

    PDFTextPaint paint{.outline = outline(line, *style.font, size, toUser)};
    addNativeText(paint, line, style, size);
    if (paint.text) {
        const double baseline = paint.text->layoutBaselines().front();
        // Flips the native layout, whose y grows downwards, and puts its first baseline at 0: with
        // a baseline of 18, y 18 maps to 0 and y 8 to 10 above it.
        paint.transform = AffineTransform{1, 0, 0, -1, 0, baseline}.concatenating(toUser);
    }
    return paint;
}

Path PDFTextInterpreter::outline(const Line& line, const PDFImportFont& font, double size,
                                 const AffineTransform& toUser) const {
    const double scale = size / PDFImportFont::unitSize;
    PathBuilder all;
    for (std::size_t i = 0; i < line.glyphs.size(); ++i) {
        const auto glyph = provenOutline(font.source(), line.glyphs[i].glyph,
                                         {scale, 0, 0, scale, line.origins[i], 0});
        // One glyph without an outline fails the whole show, so that no text is painted with a
        // gap.
        require(glyph.has_value(), "A used source glyph has no validated outline.");
        all.append(*glyph);
    }
    const auto mapped = all.build().transformed(toUser);
    require(mapped.has_value(), "Invalid text outline mapping.");
    return *mapped;
}

// Native text only if it can be proven to show the same glyphs at the same places.
void PDFTextInterpreter::addNativeText(PDFTextPaint& paint, const Line& line,
                                       const PDFTextStyle& style, double size) const {
    const PDFImportFont& font = *style.font;
    if (!font.local()) {
        paint.reason =
            "The requested font is not installed; validated embedded glyphs were converted to "
            "outlines.";
        return;
    }
    // Tracking is given in thousandths of the font size, so a spacing of 0.5 at size 10 becomes
    // 50. Word spacing and array adjustments are not passed on; they are present only in the
    // origins that the shaping check receives.
    TextRun run{.font = {.family = font.local()->familyName(),
                         .face = font.face(),
                         .weight = font.local()->weight(),
                         .size = size},
                .spacing = TextSpacing{.tracking = style.characterSpacing / style.size * 1000,
                                       .kerning = TextKerning::metrics}};
    for (const auto& glyph : line.glyphs) run.text += glyph.text;
    const NativeText text = NativeText::placed({}, {run}, true);
    if (!text.isValid() || !run.spacing->isValid()) {
        paint.reason = "Text exceeds native text/spacing limits and was converted to outlines.";
        return;
    }
    if (const auto strict = checkNativeShaping(text, line.glyphs, line.origins, font, false)) {
        // The second, looser check decides whether the text stays native. If it fails too, the
        // reason quotes the strict result.
        if (checkNativeShaping(text, line.glyphs, line.origins, font, true)) {
            paint.reason = "Validated source glyphs were converted to outlines: " + *strict;
            return;
        }
        paint.approximation =
            "The installed font matches the requested face and validated character positions, but "
            "some embedded glyph outlines differ slightly (font-version appearance approximation). "
            "Editable text uses the installed font; choose preserved PDF pages for source glyph "
            "appearance.";
    }
    paint.text = text;
}

}  // namespace zerafin
