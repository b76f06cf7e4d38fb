/*
 * Answers questions about styled text from a cached layout and maps shapes into the object's local
 * space. placement() is that map: it stretches the layout's size onto the bounds. Changes return a
 * new value: applyingSpacing() splits runs where the range begins and ends, then leaves it to
 * replacingRuns() to fit the bounds to the new layout. Ranges count UTF-16 units while the text is
 * stored as UTF-8, and byteOffset() converts between the two.
 */
#include "core/text/NativeText.h"

#include <algorithm>

#include "core/geometry/Coordinates.h"
#include "core/text/TextChanges.h"
#include "core/text/TextLayout.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

// The byte at which a UTF-16 unit starts. Nothing between the two halves of one character.
std::optional<std::size_t> byteOffset(std::string_view text, std::size_t utf16Offset) {
    std::size_t units = 0, byte = 0;
    while (units < utf16Offset && byte < text.size()) {
        const auto lead = static_cast<unsigned char>(text[byte]);
        // A lead byte of 0xF0 or more starts a character of four bytes, which is two units in
        // UTF-16. With "a", such a character and "b", offset 1 is byte 1 and offset 3 is byte 5,
        // while offset 2 overshoots to 3 units and gives nothing.
        units += lead >= 0xF0 ? 2 : 1;
        do ++byte;
        while (byte < text.size() && (text[byte] & 0xC0) == 0x80);
    }
    return units == utf16Offset ? std::optional(byte) : std::nullopt;
}

}  // namespace

NativeText NativeText::placed(Point origin, SharedList<TextRun> runs, bool pixelAligned) {
    if (pixelAligned) origin = rounded(origin);
    const Size size = TextLayout::cached(runs)->size;
    return {{origin.x, origin.y, size.width, size.height}, std::move(runs)};
}

bool NativeText::isValid() const {
    return rectIsValid(bounds, false) && areValid(runs);
}

bool NativeText::areValid(const SharedList<TextRun>& runs) {
    return !runs.empty() && runs.size() <= maximumRuns &&
           std::all_of(runs.begin(), runs.end(), [](const TextRun& run) { return run.isValid(); });
}

std::string NativeText::string() const {
    std::string result;
    for (const auto& run : runs) result += run.text;
    return result;
}

NativeText NativeText::replacingRuns(SharedList<TextRun> newRuns) const {
    const Size old = layoutSize(), size = TextLayout::cached(newRuns)->size;
    const auto follow = [](double extent, double old, double now) {
        // An old width of 100 stretched to 200 and a new one of 150 give 300. An unchanged size
        // returns the extent as it is, without rounding and without raising it to 1.
        return old == now ? extent : std::max(1.0, now * extent / old);
    };
    return {{bounds.minX(), bounds.minY(), follow(bounds.extentX(), old.width, size.width),
             follow(bounds.extentY(), old.height, size.height)},
            std::move(newRuns)};
}

std::optional<NativeText> NativeText::applyingSpacing(const TextSpacingChange& change,
                                                      std::optional<Range> range) const {
    const std::size_t length = utf16Length(string());
    const Range whole{0, length};
    const auto [first, count] = range.value_or(whole);
    // Comparing with what is left after first can't overflow, as first + count could.
    if (first > length || count > length - first) return std::nullopt;
    const std::size_t last = first + count;

    std::vector<TextRun> changed;
    std::size_t start = 0;
    for (const TextRun& run : runs) {
        const std::size_t end = start + utf16Length(run.text);
        const auto from = std::max(first, start), to = std::min(last, end);
        const TextSpacing spacing = change.applying(run.spacingStyle());
        // Runs without text take part only in a change of the whole text.
        if ((range && from >= to) || spacing == run.spacingStyle()) {
            changed.push_back(run);
        } else {
            if (!spacing.isValid()) return std::nullopt;
            // With runs "abcd" and "efgh", a range of 4 units at 2 gives "ab", "cd", "ef" and
            // "gh", of which the middle two take the new spacing. A range that cuts a surrogate
            // pair in half gives nothing.
            const auto head = byteOffset(run.text, from - start),
                       tail = byteOffset(run.text, to - start);
            if (!head || !tail) return std::nullopt;
            if (*head > 0) changed.push_back({run.text.substr(0, *head), run.font, run.spacing});
            changed.push_back({run.text.substr(*head, *tail - *head), run.font, spacing});
            if (*tail < run.text.size())
                changed.push_back({run.text.substr(*tail), run.font, run.spacing});
        }
        start = end;
    }
    // A range inside one run can make three of it, so a list that was within the limit can exceed
    // it here.
    if (changed.size() > maximumRuns) return std::nullopt;
    return replacingRuns(std::move(changed));
}

AffineTransform NativeText::placement(const Size& layoutSize) const {
    return {bounds.extentX() / layoutSize.width,
            0,
            0,
            bounds.extentY() / layoutSize.height,
            bounds.minX(),
            bounds.minY()};
}

Size NativeText::layoutSize() const {
    return TextLayout::cached(runs)->size;
}

std::vector<double> NativeText::layoutBaselines() const {
    std::vector<double> baselines;
    for (const auto& row : TextLayout::cached(runs)->rows) baselines.push_back(row.baseline);
    return baselines;
}

std::vector<std::string> NativeText::missingFonts() const {
    return TextLayout::cached(runs)->missingFonts;
}

bool NativeText::hasGlyphsWithoutOutlines() const {
    return TextLayout::cached(runs)->lacksGlyphOutlines();
}

Rect NativeText::inkBounds() const {
    const auto layout = TextLayout::cached(runs);
    return placement(layout->size).apply(layout->inkBounds());
}

std::vector<NativeText::Letter> NativeText::letters() const {
    const auto layout = TextLayout::cached(runs);
    const auto toLocal = placement(layout->size);
    std::vector<Letter> letters;
    layout->visitGlyphs(
        [&](const GlyphRun& run, const ShapedGlyph& glyph, const AffineTransform& toLayout) {
            letters.push_back({run.font, glyph.glyph, toLayout.concatenating(toLocal)});
        });
    return letters;
}

std::vector<Path> NativeText::glyphPaths(bool includingBitmapGlyphBoxes) const {
    std::vector<Path> paths;
    for (const auto& [font, glyph, place] : letters()) {
        if (auto outline = font.outline(glyph, place)) {
            paths.push_back(std::move(*outline));
        } else if (includingBitmapGlyphBoxes) {
            // The box is in the font's space, so it needs the same map as an outline. A glyph with
            // a null box adds no path.
            const Rect box = font.boundingBox(glyph);
            if (!box.isNull()) paths.push_back(Path::rectangle(place.apply(box)));
        }
    }
    return paths;
}

Path NativeText::normalizedOutlinePath() const {
    const auto layout = TextLayout::cached(runs);
    return layout->outline().transformed(placement(layout->size)).value_or(Path{});
}

double NativeText::outlineLength(double limit) const {
    const auto layout = TextLayout::cached(runs);
    // The placement goes in as well, since the axes may be stretched by different factors and a
    // finished length could not be scaled afterwards.
    return layout->outlineLength(placement(layout->size), limit);
}

}  // namespace zerafin
