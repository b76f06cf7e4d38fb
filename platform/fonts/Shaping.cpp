/*
 * Turns a line of text with attributes into runs of positioned glyphs. A Paragraph replaces
 * control characters and finds the bidirectional levels once; for each line a LineShaper cuts the
 * text into items of one span, script and level, has HarfBuzz shape them, and goes over to other
 * fonts cluster by cluster where the wanted one falls short. At the end the runs are put in visual
 * order and their advances added up. Offsets count UTF-16 units from the start of the line
 * throughout.
 */
#include "platform/fonts/Shaping.h"

#include <unicode/brkiter.h>
#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <string>

#include "platform/fonts/InstalledFonts.h"

namespace zerafin {

namespace {

using Level = UBiDiLevel;

// A stretch of text that HarfBuzz can take at once.
struct Item {
    // Offsets into the line's text, with `end` exclusive; `span` is the index of the attributes
    // that apply.
    std::uint32_t start, end;
    std::size_t span;
    hb_script_t script;
    Level level;
};

bool isControl(char16_t c) {
    return c < 0x20 || (c >= 0x7F && c < 0xA0) || c == 0x2028 || c == 0x2029;
}

// Control characters take no room and show nothing, but a tabulator is a space.
std::u16string withoutControls(std::u16string_view text) {
    // Replaces unit by unit, so the length and all offsets stay as they were. Tabulators become
    // spaces, the rest zero width spaces.
    std::u16string result(text);
    for (char16_t& c : result)
        if (isControl(c)) c = c == '\t' ? u' ' : u'\u200B';
    return result;
}

// A cheap test that may say yes too often: all surrogates count, because some right-to-left
// scripts lie beyond U+FFFF. A wrong yes costs a run of the bidirectional algorithm, a wrong no
// would leave text in the wrong order.
bool mayRunRightToLeft(char16_t c) {
    return c >= 0x590 &&
           (c <= 0x8FF || (c >= 0x200E && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069) ||
            (c >= 0xD800 && c <= 0xDFFF) || (c >= 0xFB1D && c <= 0xFEFC));
}

// What the bidirectional algorithm moves to the end of a line.
bool isBlank(char16_t c) {
    const auto direction = u_charDirection(c);
    return direction == U_WHITE_SPACE_NEUTRAL || direction == U_BOUNDARY_NEUTRAL ||
           (direction >= U_FIRST_STRONG_ISOLATE && direction <= U_POP_DIRECTIONAL_ISOLATE);
}

// Common for all characters that are written along with any script.
hb_script_t scriptOf(UChar32 c) {
    // Setting bit 0x20 folds capitals onto small letters, 'A' (0x41) onto 'a' (0x61). Digits and
    // punctuation are common.
    if (c < 0x80)
        return (c | 0x20) >= 'a' && (c | 0x20) <= 'z' ? HB_SCRIPT_LATIN : HB_SCRIPT_COMMON;
    const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), c);
    // Marks inherit their script, so they have to count as common to stay in the item of their
    // letter.
    return script == HB_SCRIPT_INHERITED || script == HB_SCRIPT_UNKNOWN ? HB_SCRIPT_COMMON : script;
}

// Shaping looks back over marks and invisible characters for the letter that they belong to, which
// takes forever where there are thousands in a row. No writing needs as many as this.
constexpr int maximumAttachments = 100;

// There are no combining marks below U+0300, so most Latin text is spared the lookup.
bool attaches(UChar32 c) {
    return c >= 0x300 && (U_GET_GC_MASK(c) & (U_GC_M_MASK | U_GC_CF_MASK)) != 0;
}

std::vector<Item> itemize(std::u16string_view text, std::span<const AttributedSpan> spans,
                          const std::vector<Level>& levels) {
    std::vector<Item> items;
    const auto length = static_cast<std::uint32_t>(text.size());
    std::uint32_t start = 0;
    int attachments = 0;
    for (std::size_t span = 0; span < spans.size() && start < length; ++span) {
        // The last span reaches to the end of the line whatever its length says, and the others
        // are cut to what is left. A span of length 0 gives no item.
        const auto spanEnd = static_cast<std::uint32_t>(
            span + 1 == spans.size()
                ? length
                : start + std::min<std::size_t>(spans[span].length, length - start));
        // The first character of a span starts a new item even if nothing else changes, so no item
        // has two sets of attributes.
        for (bool isFirst = true; start < spanEnd; isFirst = false) {
            auto next = start;
            UChar32 c;
            U16_NEXT(text.data(), next, spanEnd, c);
            const Level level = levels.empty() ? 0 : levels[start];
            const hb_script_t script = scriptOf(c);
            const bool isShared = script == HB_SCRIPT_COMMON;
            attachments = attaches(c) ? attachments + 1 : 0;

            Item* item = isFirst ? nullptr : &items.back();
            // An item that began with common characters takes on the first real script: "1 a" is
            // one Latin item. In "a, б" the comma and the space stay with the a, and the Cyrillic
            // letter starts the next item.
            if (item && item->level == level && attachments <= maximumAttachments &&
                (isShared || item->script == script || item->script == HB_SCRIPT_COMMON)) {
                item->end = next;
                if (!isShared) item->script = script;
            } else {
                items.push_back({start, next, span, script, level});
                // Counting starts again with the new item. A letter with 250 marks falls into
                // items of 101, 101 and 49 characters.
                attachments = 0;
            }
            start = next;
        }
    }
    return items;
}

struct Spacing {
    bool usesKerning, usesLigatures;
};

// Positions count from where the advances before lead.
std::vector<ShapedGlyph> shapedGlyphs(std::u16string_view text, const Item& item, const Font& font,
                                      const Spacing& spacing) {
    // One buffer for each thread, used again from call to call, so what the last call left has to
    // be cleared first.
    thread_local const std::unique_ptr<hb_buffer_t, Releaser<hb_buffer_destroy>> buffer(
        hb_buffer_create());
    hb_buffer_clear_contents(buffer.get());
    // HarfBuzz gets the whole line and the item's place in it. It can then join Arabic letters
    // across the item's edges, and its cluster values count from the start of the line.
    hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const std::uint16_t*>(text.data()),
                        static_cast<int>(text.size()), item.start,
                        static_cast<int>(item.end - item.start));
    // Odd levels run from right to left. The glyphs of such an item also come back in order from
    // left to right.
    hb_buffer_set_direction(buffer.get(), item.level & 1 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_set_script(buffer.get(), item.script);

    // Room for the three that can be switched off: kern, liga and clig. Another one needs a larger
    // array.
    hb_feature_t features[3];
    unsigned featureCount = 0;
    const auto switchOff = [&](hb_tag_t tag) {
        features[featureCount++] = {tag, 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END};
    };
    if (!spacing.usesKerning) switchOff(HB_TAG('k', 'e', 'r', 'n'));
    if (!spacing.usesLigatures)
        switchOff(HB_TAG('l', 'i', 'g', 'a')), switchOff(HB_TAG('c', 'l', 'i', 'g'));
    hb_shape(font.face()->shaper(), buffer.get(), features, featureCount);

    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    // HarfBuzz's positions are finer than font units by the factor `shaperUnits`. At size 10 with
    // 1000 units per em, one font unit is 0.01.
    const double scale = font.size() / font.face()->unitsPerEm / FontFace::shaperUnits;
    std::vector<ShapedGlyph> glyphs;
    glyphs.reserve(count);
    for (unsigned i = 0; i < count; ++i)
        glyphs.push_back(
            {infos[i].codepoint,
             infos[i].cluster,
             {positions[i].x_offset * scale, positions[i].y_offset * scale},
             positions[i].x_advance * scale,
             (hb_glyph_info_get_glyph_flags(&infos[i]) & HB_GLYPH_FLAG_UNSAFE_TO_BREAK) != 0});
    return glyphs;
}

// `width` goes in as the end of what stands before and comes out as the new end: with 10 and
// advances of 5 and 6 the glyphs are moved to 10 and 15, and 21 is left.
void placeInRow(std::vector<ShapedGlyph>& glyphs, double& width) {
    for (ShapedGlyph& glyph : glyphs) {
        glyph.position.x += width;
        width += glyph.advance;
    }
}

// Good for one line: shape() hands its result over by moving it out. The text and the spans are
// only referred to and must outlive the object.
class LineShaper {
  public:
    LineShaper(std::u16string_view text, std::span<const AttributedSpan> spans)
        : text(text), spans(spans) {}

    ShapedLine shape(const std::vector<Level>& levels) {
        for (const Item& item : itemize(text, spans, levels)) shape(item);
        return arrange(!levels.empty());
    }

  private:
    void shape(const Item& item) {
        const Font& font = spans[item.span].attributes.font;
        // For emoji it isn't enough that the font has a glyph, as a coloured picture may be wanted
        // or unwanted. Such items skip the short way and ask for each cluster.
        const bool mayNeedOthers = font.face()->hasColors || mayHoldEmoji(item);
        if (!mayNeedOthers && shape(item, font)) return;

        for (Item part = item; part.start < item.end; part.start = part.end) {
            Font chosen = fontForCluster(part, font, item.end);
            // Lengthens `part` while the next cluster gets the same font. At another font the loop
            // stops before moving the end, so the outer loop goes on with that cluster.
            for (Item next = part; part.end < item.end; part.end = next.end) {
                next.start = part.end;
                if (fontForCluster(next, font, item.end) != chosen) break;
            }
            // No better font is to be had now, so missing glyphs are accepted; otherwise the text
            // would drop out of the line.
            shape(part, chosen, true);
        }
    }

    bool mayHoldEmoji(const Item& item) const {
        const auto part = text.substr(item.start, item.end - item.start);
        // Compares single units: the surrogates 0xD83C to 0xD83E begin the characters U+1F000 to
        // U+1FBFF. The ranges are wide, since a wrong yes merely leads to the slower way.
        return std::any_of(part.begin(), part.end(), [](char16_t c) {
            return (c >= 0x231A && c < 0x2C00) || (c >= 0xD83C && c <= 0xD83E) || c == 0xFE0F;
        });
    }

    // Sets the end of `part` to that of the cluster at its start.
    Font fontForCluster(Item& part, const Font& preferred, std::uint32_t limit) {
        // An item may end within a cluster, at the border of a span for instance, so the end is
        // held to the limit.
        part.end = std::min(limit, clusterEnd(part.start));
        const auto cluster = text.substr(part.start, part.end - part.start);
        return {InstalledFonts::forCluster(preferred.face(), cluster), preferred.size()};
    }

    std::uint32_t clusterEnd(std::uint32_t start) {
        // Iterators are costly to make, so each thread keeps one, shared by its line shapers. It
        // is given the text when a shaper first needs it, so two shapers must not take turns on
        // one thread.
        thread_local const std::unique_ptr<icu::BreakIterator> iterator = [] {
            UErrorCode status = U_ZERO_ERROR;
            return std::unique_ptr<icu::BreakIterator>(
                icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
        }();
        // Without an iterator each UTF-16 unit counts as a cluster, which still moves the caller's
        // loop forward.
        if (!iterator) return start + 1;
        if (!source) {
            UErrorCode status = U_ZERO_ERROR;
            source.reset(utext_openUChars(nullptr, text.data(),
                                          static_cast<std::int64_t>(text.size()), &status));
            iterator->setText(source.get(), status);
        }
        const int end = iterator->following(static_cast<int>(start));
        return end == icu::BreakIterator::DONE ? static_cast<std::uint32_t>(text.size()) : end;
    }

    // False, without any effect, when the font lacks a character and that matters.
    bool shape(const Item& item, const Font& font, bool acceptsMissing = false) {
        const auto& [_, tracking, usesKerning] = spans[item.span].attributes;
        // Ligatures are allowed only without tracking, as letters that are spaced out can't share
        // a glyph.
        std::vector<ShapedGlyph> glyphs =
            shapedGlyphs(text, item, font, {usesKerning, tracking == 0});
        // This comes before anything is stored, so the caller can shape the same item again in
        // other ways.
        if (!acceptsMissing && std::ranges::count(glyphs, missingGlyph, &ShapedGlyph::glyph) > 0)
            return false;
        // Tracking goes to the last glyph of each cluster, so that it doesn't come between a
        // letter and its marks. For indices 0, 0, 1 the second and third glyphs get it.
        for (std::size_t i = 0; i < glyphs.size(); ++i)
            if (i + 1 == glyphs.size() || glyphs[i + 1].index != glyphs[i].index)
                glyphs[i].advance += tracking;
        line.runs.push_back({font, bool(item.level & 1), item.span, item.start, item.end, tracking,
                             std::move(glyphs)});
        // Must stay in step with the runs, as arrange() pairs them by index.
        levels.push_back(item.level);
        return true;
    }

    ShapedLine arrange(bool isMixed) {
        if (isMixed && line.runs.size() > 1) {
            // The entries name the runs from left to right: levels 0, 1, 1, 0 give the order 0, 2,
            // 1, 3.
            std::vector<int> order(levels.size());
            ubidi_reorderVisual(levels.data(), static_cast<int>(levels.size()), order.data());
            std::vector<GlyphRun> runs;
            runs.reserve(order.size());
            for (const int i : order) runs.push_back(std::move(line.runs[i]));
            line.runs = std::move(runs);
        }
        // Positions can be added up only now, since a run's place depends on those to its left.
        for (auto& run : line.runs) placeInRow(run.glyphs, line.width);
        return std::move(line);
    }

    const std::u16string_view text;
    const std::span<const AttributedSpan> spans;
    std::unique_ptr<UText, Releaser<utext_close>> source;
    std::vector<Level> levels;  // of the line's runs
    ShapedLine line;
};

}  // namespace

Paragraph::Paragraph(std::u16string_view text) : text(withoutControls(text)) {
    // Leaves `levels` empty, which line() and itemize() take to mean that everything runs from
    // left to right. `text` is the parameter here; the cleaned copy has the same length.
    if (std::none_of(text.begin(), text.end(), mayRunRightToLeft)) return;
    const std::unique_ptr<UBiDi, Releaser<ubidi_close>> bidi(ubidi_open());
    UErrorCode status = U_ZERO_ERROR;
    // The first character with a strong direction sets that of the paragraph, and without one it
    // is left to right.
    ubidi_setPara(bidi.get(), this->text.data(), static_cast<int>(text.size()), UBIDI_DEFAULT_LTR,
                  nullptr, &status);
    const Level* found = ubidi_getLevels(bidi.get(), &status);
    if (U_FAILURE(status)) return;
    // Copied, because the array belongs to `bidi`, which is closed on return.
    levels.assign(found, found + text.size());
    baseLevel = ubidi_getParaLevel(bidi.get());
}

ShapedLine Paragraph::line(std::size_t start, std::size_t length,
                           std::span<const AttributedSpan> spans) const {
    if (length == 0 || spans.empty()) return {};
    std::vector<Level> lineLevels;
    if (!levels.empty()) {
        // The levels come from the whole paragraph, so words keep their direction wherever the
        // line is broken. `start` and `length` must lie within the text.
        lineLevels.assign(levels.begin() + start, levels.begin() + start + length);
        // Spaces at the end of a line stand there, whatever the direction of the words before them.
        for (std::size_t i = length; i-- > 0 && isBlank(text[start + i]);)
            lineLevels[i] = baseLevel;
    }
    return LineShaper(std::u16string_view(text).substr(start, length), spans).shape(lineLevels);
}

std::vector<ShapedGlyph> withoutSpacing(const GlyphRun& run, std::u16string_view characters) {
    const std::u16string text = withoutControls(characters);
    Item item{0, static_cast<std::uint32_t>(text.size()), 0, HB_SCRIPT_COMMON, run.isRightToLeft};
    // Takes the first script that isn't common for the whole text, as a run has just one.
    for (std::size_t next = 0; next < text.size() && item.script == HB_SCRIPT_COMMON;) {
        UChar32 c;
        U16_NEXT(text.data(), next, text.size(), c);
        item.script = scriptOf(c);
    }
    std::vector<ShapedGlyph> glyphs = shapedGlyphs(
        text, item, run.font, {.usesKerning = false, .usesLigatures = run.tracking == 0});
    // The shaper counted from the start of `characters`; adding the run's start makes the indices
    // comparable with those in the run. Positions, however, begin at 0, and no tracking is added.
    for (ShapedGlyph& glyph : glyphs) glyph.index += run.start;
    double width = 0;
    placeInRow(glyphs, width);
    return glyphs;
}

ShapedLine shapeLine(std::u16string_view text, std::span<const AttributedSpan> spans) {
    return Paragraph(text).line(0, text.size(), spans);
}

ShapedLine shapeLine(std::u16string_view text, const TextAttributes& attributes) {
    // One span over the whole text; the length counts UTF-16 units.
    const AttributedSpan span{text.size(), attributes};
    return shapeLine(text, std::span(&span, 1));
}

}  // namespace zerafin
