/*
 * Turns styled runs into rows of placed glyphs and answers questions about their ink and outlines.
 * The constructor joins the runs into one UTF-16 text with a span for each, cuts it at breaks,
 * shapes every row with the spans that reach into it and stacks the rows by the metrics of their
 * fonts. Ink, outlines and the ink of runs are worked out on first demand behind once-flags,
 * because layouts are shared through a cache and several threads may ask the same one.
 */
#include "core/text/TextLayout.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>
#include <tuple>

#include "core/text/NativeText.h"
#include "platform/base/Cache.h"
#include "platform/base/HashMixer.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

// Covers only part of a run. Runs that differ in weight or spacing alone get the same hash and
// must be told apart by comparison.
struct RunsHash {
    std::size_t operator()(const SharedList<TextRun>& runs) const {
        HashMixer hash;
        for (const auto& run : runs) {
            hash.add(run.text);
            hash.add(run.font.face);
            hash.add(run.font.size);
        }
        return hash.result();
    }
};

TextAttributes attributes(const TextRun& run, Font font) {
    const TextSpacing spacing = run.spacingStyle();
    // Tracking is in thousandths of the size: 20 at 24 points gives 0.48. The last value turns the
    // font's own kerning off where the optical one will set the distances.
    return {std::move(font), spacing.tracking * run.font.size / 1000,
            spacing.kerning != TextKerning::optical};
}

Font::Match fontOf(const FontIntent& font) {
    return Font::closest(font.family, font.face, font.weight, font.size);
}

constexpr char16_t lineSeparator = 0x2028, paragraphSeparator = 0x2029;

bool isParagraphBreak(char16_t c) {
    return c == u'\n' || c == u'\r' || c == paragraphSeparator;
}
bool isRowBreak(char16_t c) {
    return isParagraphBreak(c) || c == lineSeparator;
}

// Whole points, forgiving the noise of long sums.
double wholeExtent(double extent) {
    // 100.0000001 stays 100, while 100.2 becomes 101. Even a text without any width gets 1.
    return std::max(1.0, std::ceil(extent - 1e-6));
}

// The runs of a text as the layout needs them.
struct Span {
    // In UTF-16 units of the whole text, the end excluded. Both are equal for an empty run.
    std::uint32_t start, end;
    TextAttributes attributes;
    TextSpacing spacing;
};

// Whatever cannot be freed of its overlaps still covers the same area.
Path withoutOverlaps(const Path& path) {
    try {
        return path.normalized(FillRule::nonZero);
    } catch (const PathTooComplex&) {
        return path;
    }
}

// Letters come again and again: what is found out of each of them once.
template <class Finding>
class Letters {
  public:
    // `find` runs at the first occurrence only and answers for all later ones, so its result must
    // not depend on where the glyph stands. Without an outline the default value stays: an empty
    // path or a length of zero. The reference remains valid, as a map doesn't move its entries.
    template <class Find>
    const Finding& find(const GlyphRun& run, GlyphID glyph, Find find) {
        const auto [letter, isNew] =
            letters.try_emplace({run.font.face().get(), run.font.size(), glyph});
        if (isNew)
            if (const auto outline = run.font.outline(glyph))
                letter->second = find(withoutOverlaps(*outline));
        return letter->second;
    }

  private:
    std::map<std::tuple<const FontFace*, double, GlyphID>, Finding> letters;
};

struct LetterKey {
    Font font;
    GlyphID glyph;

    bool operator==(const LetterKey&) const = default;
    struct Hash {
        std::size_t operator()(const LetterKey& key) const {
            HashMixer hash;
            hash.add(key.font.face().get());
            hash.add(key.font.size());
            hash.add(key.glyph);
            return hash.result();
        }
    };
};

// With y down. All texts share the outlines of their letters, which take more memory than the rest.
std::optional<Path> sharedOutline(const Font& font, GlyphID glyph) {
    constexpr std::size_t maximumBytes = 32 << 20;
    // Bounded by bytes alone, and never destroyed, so that it can still be used while the program
    // exits. Glyphs without an outline are not stored and are looked up in the font each time.
    static auto& outlines = *new Cache<LetterKey, Path, LetterKey::Hash>(SIZE_MAX, maximumBytes);
    if (auto known = outlines.find({font, glyph})) return known;
    const auto outline = font.outline(glyph, AffineTransform::scale(1, -1));
    if (outline)
        outlines.store({font, glyph}, *outline,
                       sizeof(LetterKey) + outline->elements().size() * sizeof(PathElement));
    return outline;
}

struct RowMetrics {
    double ascent = 0, descent = 0, lineGap = 0;
    // Unset unless a span brings its own; of several, the largest counts.
    std::optional<double> leading;

    void add(const Font& font) {
        ascent = std::max(ascent, font.ascent());
        descent = std::max(descent, font.descent());
        lineGap = std::max(lineGap, font.lineGap());
    }
};

// What the runs give to a row.
struct RowStyle {
    std::vector<AttributedSpan> spans;
    std::vector<bool> isOptical;  // their kerning
    RowMetrics metrics;
};

// Of the characters from `start` to `end`. The first span is measured in any case, and those that
// begin before `measuredTo`.
RowStyle rowStyle(std::span<const Span> spans, std::uint32_t start, std::uint32_t end,
                  std::uint32_t measuredTo) {
    RowStyle row;
    for (const Span& span : spans) {
        const bool isFirst = &span == &spans.front();
        if (!isFirst && span.start >= measuredTo) break;
        // An empty run has no say in the height of a row unless it comes first.
        if (!isFirst && span.start == span.end) continue;
        row.metrics.add(span.attributes.font);
        if (span.spacing.leading)
            row.metrics.leading = std::max(row.metrics.leading.value_or(0), *span.spacing.leading);
        // A span may begin in an earlier row or go on in a later one: from one of 3 to 10, a row
        // of 5 to 8 takes 3 characters.
        const auto from = std::max(span.start, start), to = std::min(span.end, end);
        // It gave its metrics only, as the run of a break does for an empty row.
        if (from >= to) continue;
        // Kerning and joined letters don't end where runs of one style meet.
        if (!row.spans.empty() && row.spans.back().attributes == span.attributes) {
            row.spans.back().length += to - from;
            continue;
        }
        row.spans.push_back({to - from, span.attributes});
        // Added together with the span, so that both lists keep the same length and order for
        // kernOptically.
        row.isOptical.push_back(span.spacing.kerning == TextKerning::optical);
    }
    return row;
}

}  // namespace

TextAttributes TextRun::layoutAttributes() const {
    return attributes(*this, fontOf(font).font);
}

std::shared_ptr<const TextLayout> TextLayout::cached(const SharedList<TextRun>& runs) {
    constexpr std::size_t maximumCount = 16'384, maximumBytes = 128 << 20;
    constexpr std::size_t bytesPerCharacter =
        sizeof(char16_t) + sizeof(ShapedGlyph) + sizeof(PlacedPath);
    using Layouts = Cache<SharedList<TextRun>, std::shared_ptr<const TextLayout>, RunsHash>;
    static Layouts& layouts = *new Layouts(maximumCount, maximumBytes);

    // The constructor leaves such a layout without rows, so there is nothing worth keeping.
    if (!NativeText::areValid(runs)) return std::make_shared<TextLayout>(runs);
    if (auto known = layouts.find(runs)) return std::move(*known);
    auto layout = std::make_shared<const TextLayout>(runs);
    // The size is fixed here, before any outlines are asked for, so the estimate already includes
    // a placed path for every character.
    layouts.store(runs, layout, layout->text.size() * bytesPerCharacter);
    return layout;
}

TextLayout::TextLayout(const SharedList<TextRun>& runs) {
    // Without rows, the questions about ink and outlines find nothing to visit.
    if (!NativeText::areValid(runs)) return;

    std::vector<Span> spans;
    spans.reserve(runs.size());
    for (const TextRun& run : runs) {
        auto [font, isSubstitute] = fontOf(run.font);
        if (isSubstitute) {
            const auto& name = run.font.face.empty() ? run.font.family : run.font.face;
            if (std::find(missingFonts.begin(), missingFonts.end(), name) == missingFonts.end())
                missingFonts.push_back(name);
        }
        // Taken around the appending, since the UTF-8 length of a run says nothing about its
        // UTF-16 length.
        const auto start = static_cast<std::uint32_t>(text.size());
        text += utf16(run.text);
        spans.push_back({start, static_cast<std::uint32_t>(text.size()),
                         attributes(run, std::move(font)), run.spacingStyle()});
    }

    // Descent and line gap are those of the row above while the next baseline is computed.
    double width = 0, descent = 0, lineGap = 0;
    // Only moves forward, as the rows do, so spans that are used up are not visited again.
    std::size_t firstSpan = 0;
    const auto length = static_cast<std::uint32_t>(text.size());
    Paragraph paragraph{{}};
    std::size_t paragraphStart = 0, paragraphEnd = 0;
    // Ends inside, after the row that reaches the end of the text. So there is at least one row,
    // and a break at the end opens an empty one: "a\n" has two.
    for (std::uint32_t start = 0;;) {
        std::uint32_t end = start;
        while (end < length && !isRowBreak(text[end])) ++end;

        // An empty row is as high as the run of the break that ends it, or that opened it at the
        // end.
        const std::uint32_t measuredFrom = start < length || start == 0 ? start : start - 1;
        // Reaches at least one character, so an empty row finds the run of its break. The second
        // row of "a\n" starts at 2, the length, and is measured from 1 to 2.
        const std::uint32_t measuredTo = std::max(end, measuredFrom + 1);
        while (measuredFrom < length && spans[firstSpan].end <= measuredFrom) ++firstSpan;
        auto [rowSpans, isOptical, metrics] =
            rowStyle(std::span(spans).subspan(firstSpan), start, end, measuredTo);

        // Rows parted by line separators share one paragraph and are cut from it. With a separator
        // at 1 and a newline at 3, the paragraph from 0 to 3 serves the rows at 0 and 2, and the
        // row at 4 starts another.
        if (start >= paragraphEnd) {
            paragraphStart = start;
            paragraphEnd =
                std::find_if(text.begin() + end, text.end(), isParagraphBreak) - text.begin();
            paragraph = Paragraph(std::u16string_view(text).substr(start, paragraphEnd - start));
        }
        auto line = paragraph.line(start - paragraphStart, end - start, rowSpans);
        // Must come before the width is read below, as it moves glyphs.
        if (std::find(isOptical.begin(), isOptical.end(), true) != isOptical.end())
            kernOptically(line, isOptical, opticalKerning);
        // Shaping may have taken other fonts for some characters, and these need room too.
        for (const auto& run : line.runs) metrics.add(run.font);

        // The first baseline lies one ascent below the top. Later ones follow by the leading or,
        // without one, by the descent and gap of the row above plus their own ascent: 3 + 1 + 10 =
        // 14.
        const double baseline =
            rows.empty() ? metrics.ascent
                         : rows.back().baseline +
                               metrics.leading.value_or(descent + lineGap + metrics.ascent);
        rows.push_back({baseline, start, std::move(line.runs)});
        width = std::max(width, line.width);
        descent = metrics.descent, lineGap = metrics.lineGap;

        if (end == length) break;
        // Counted as two breaks, the pair would put an empty row between its neighbours.
        const bool isPair = text[end] == u'\r' && end + 1 < length && text[end + 1] == u'\n';
        start = end + (isPair ? 2 : 1);
    }
    // The gap below the last row is left out.
    size = {wholeExtent(width), wholeExtent(rows.back().baseline + descent)};
}

// Fills both the ink and the flag for missing outlines in one pass. Both getters share a
// once-flag, so whichever is asked first pays for the two.
void TextLayout::measureInk() const {
    visitGlyphs(
        [&](const GlyphRun& run, const ShapedGlyph& glyph, const AffineTransform& placement) {
            const Rect box = run.font.boundingBox(glyph.glyph);
            // Spaces and the like neither widen the ink nor count as lacking an outline.
            if (box.isNull()) return;
            ink = ink.united(placement.apply(box));
            lacksOutlines = lacksOutlines || !run.font.hasOutline(glyph.glyph);
        });
}

Rect TextLayout::inkBounds() const {
    std::call_once(inkMeasured, [&] { measureInk(); });
    return ink;
}

bool TextLayout::lacksGlyphOutlines() const {
    std::call_once(inkMeasured, [&] { measureInk(); });
    return lacksOutlines;
}

std::vector<TextLayout::RunInk> TextLayout::makeRunInks() const {
    std::vector<RunInk> result;
    for (const Row& row : rows) {
        for (const GlyphRun& run : row.runs) {
            RunInk ink{run.font, {}, {}, Rect::null()};
            for (const ShapedGlyph& glyph : run.glyphs) {
                const Rect box = run.font.boundingBox(glyph.glyph);
                if (box.isNull()) continue;
                const AffineTransform place = placement(row, glyph);
                ink.box = ink.box.united(place.apply(box));
                // Shared outlines already have y down, so the position is enough for them. Other
                // glyphs keep their whole transform.
                if (const auto outline = sharedOutline(run.font, glyph.glyph))
                    ink.outlines.push_back({*outline, {place.tx, place.ty}});
                else
                    ink.others.push_back({glyph.glyph, place});
            }
            // Runs that show nothing are dropped, so the results don't correspond to the runs by
            // position.
            if (!ink.box.isNull()) result.push_back(std::move(ink));
        }
    }
    return result;
}

const std::vector<TextLayout::RunInk>& TextLayout::runInks() const {
    std::call_once(runsMade, [&] { inks = makeRunInks(); });
    return inks;
}

Path TextLayout::unitedOutlines(bool includesMissing) const {
    Letters<Path> letters;
    std::vector<PlacedPath> all;
    visitGlyphs([&](const GlyphRun& run, const ShapedGlyph& glyph,
                    const AffineTransform& placement) {
        if (glyph.glyph == missingGlyph && !includesMissing) return;
        // The letter takes on the turn and scale of its first placement once, and each occurrence
        // then adds its position alone.
        const Path& letter = letters.find(run, glyph.glyph, [&](const Path& outline) {
            return outline.transformed({placement.a, placement.b, placement.c, placement.d, 0, 0})
                .value_or(Path());
        });
        all.push_back({letter, {placement.tx, placement.ty}});
    });
    try {
        return united(all);
    } catch (const PathTooComplex&) {
        return joined(all);  // which covers the same area
    }
}

const Path& TextLayout::outline() const {
    std::call_once(outlineMade, [&] { area = unitedOutlines(true); });
    return area;
}

Path TextLayout::outlineOfCharacters() const {
    bool areAllThere = true;
    visitGlyphs([&](const GlyphRun&, const ShapedGlyph& glyph, const AffineTransform&) {
        areAllThere = areAllThere && glyph.glyph != missingGlyph;
    });
    // Uses the outline kept by the layout where it would be the same, and makes a new one only if
    // some glyph is missing.
    return areAllThere ? outline() : unitedOutlines(false);
}

double TextLayout::outlineLength(const AffineTransform& place, double limit) const {
    Letters<double> letters;
    double total = 0;
    visitGlyphs(
        [&](const GlyphRun& run, const ShapedGlyph& glyph, const AffineTransform& toLayout) {
            // Past the limit the rest is skipped, so a result above it means "longer than the
            // limit" and not the full length. Letters of 40 with a limit of 100 give 120, however
            // many follow.
            if (total > limit) return;
            total += letters.find(run, glyph.glyph, [&](const Path& outline) {
                const Path placed =
                    outline.transformed(toLayout.concatenating(place)).value_or(outline);
                // The control polygon is never shorter than its curve, so the estimate errs on the
                // long side.
                return placed.controlPolygonLength();
            });
        });
    return total;
}

}  // namespace zerafin
