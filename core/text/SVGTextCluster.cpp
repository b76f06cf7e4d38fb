/*
 * Cuts laid-out text into pieces that can be placed one by one. Each run is compared with the same
 * characters shaped without spacing: the plain copy tells which glyphs belong together and where
 * they would stand, the run itself gives advances and fonts. A pen starts each row at x = 0 on its
 * baseline and moves on by the advance of each glyph, so clusters have to be visited from left to
 * right, even in runs that are read from right to left.
 */
#include "core/text/SVGTextCluster.h"

#include <algorithm>
#include <cmath>

#include "core/text/NativeText.h"
#include "core/text/TextLayout.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

// The clusters of one run, found by comparing it with itself as it is without kerning and tracking.
class RunClusters {
  public:
    // Both lists are compared position by position and so need equal counts. Where the run stands
    // in for its plain copy, all distances are zero and no cluster gets shifts.
    RunClusters(const GlyphRun& run, std::u16string_view characters)
        : run(run), characters(characters), plain(withoutSpacing(run, characters)) {
        // Letters at its ends may have taken other forms beside those of other runs.
        if (plain.size() != run.glyphs.size()) plain = run.glyphs;
    }

    // Calls visit(first, end) for the glyphs of each cluster, from left to right.
    template <class Visitor>
    void forEach(Visitor visit) const {
        // The next cluster starts where the last one ended. Of three glyphs with the first two
        // joined, (0, 2) and (2, 3) are visited; an empty run has no visit.
        for (std::size_t first = 0, end = 1; first < plain.size(); first = end++) {
            while (end < plain.size() && belongTogether(end - 1, end)) ++end;
            visit(first, end);
        }
    }

    SVGTextCluster cluster(std::size_t first, std::size_t end, Point place) const {
        double width = 0;
        bool lacksOutline = false;
        for (const ShapedGlyph& glyph : std::span(run.glyphs).subspan(first, end - first)) {
            width += glyph.advance;
            // A space has no outline either, but its empty box shows that nothing is lost.
            lacksOutline = lacksOutline || (!run.font.hasOutline(glyph.glyph) &&
                                            !run.font.boundingBox(glyph.glyph).isNull());
        }
        const auto [from, to] = characterRange(first, end);
        // Glyph indices count from the row, `characters` from the run.
        const auto text = characters.substr(from - run.start, to - from);
        return {.text = utf8(text),
                .x = place.x,
                .y = place.y,
                .width = std::max(0.0, width),
                .font = run.font.postScriptName(),
                .resolvedFont = run.font,
                .size = run.font.size(),
                .rightToLeft = run.isRightToLeft,
                .start = run.isRightToLeft ? place.x + width - run.tracking : place.x,
                .shifts = shifts(first, end, text),
                .usesLigatures = run.tracking == 0,
                .lacksOutline = lacksOutline};
    }

  private:
    // Of two neighbours, the one that comes later in the text.
    std::size_t later(std::size_t left, std::size_t right) const {
        return run.isRightToLeft ? left : right;
    }
    bool belongTogether(std::size_t left, std::size_t right) const {
        // Glyphs of one index come from the same characters and can't be parted.
        return plain[left].index == plain[right].index || plain[later(left, right)].isJoined;
    }

    // The characters end where those of the neighbour that follows in the text begin.
    std::pair<std::uint32_t, std::uint32_t> characterRange(std::size_t first,
                                                           std::size_t end) const {
        const auto& glyphs = run.glyphs;
        // The leftmost glyph is the last in the text here. With the indices 5, 4, 3 the middle
        // glyph covers 4 to 5: its own index and that of its left neighbour.
        if (run.isRightToLeft)
            return {glyphs[end - 1].index, first > 0 ? glyphs[first - 1].index : run.end};
        return {glyphs[first].index, end < glyphs.size() ? glyphs[end].index : run.end};
    }

    // See SVGTextCluster::shifts.
    std::vector<double> shifts(std::size_t first, std::size_t end, std::u16string_view text) const {
        // How far spacing has moved a glyph from its plain place.
        const auto distance = [&](std::size_t i) {
            return run.glyphs[i].position.x - plain[i].position.x;
        };
        std::vector<double> shifts(text.size());
        const std::uint32_t start = characterRange(first, end).first;
        for (std::size_t right = first + 1; right < end; ++right) {
            const std::size_t left = right - 1;
            if (run.glyphs[left].index == run.glyphs[right].index) continue;
            // What moves both neighbours alike is no shift between them: distances of 1 and 3 give
            // the right one 2. From right to left the later character is the left one, which has
            // moved 2 away to the left, hence -2.
            const double apart = distance(right) - distance(left);
            shifts[run.glyphs[later(left, right)].index - start] =
                std::round((run.isRightToLeft ? -apart : apart) * 1e6) / 1e6;  // sums are inexact
        }
        if (std::ranges::count(shifts, 0) == std::ssize(shifts)) return {};
        // One for both halves of a character.
        std::size_t count = 0;
        // Works in place, since `count` never passes `i`. A surrogate pair and a letter with the
        // shifts 0, 0, 2 leave 0, 2.
        for (std::size_t i = 0; i < text.size(); ++i)
            if ((text[i] & 0xFC00) != 0xDC00) shifts[count++] = shifts[i];
        shifts.resize(count);
        return shifts;
    }

    // Referred to, as the characters are, so both must outlive this object.
    const GlyphRun& run;
    const std::u16string_view characters;
    std::vector<ShapedGlyph> plain;
};

}  // namespace

std::vector<SVGTextCluster> NativeText::svgTextClusters() const {
    const auto layout = TextLayout::cached(runs);
    std::vector<SVGTextCluster> clusters;
    for (const auto& row : layout->rows) {
        Point place{0, row.baseline};
        for (const GlyphRun& run : row.runs) {
            const RunClusters found(run, std::u16string_view(layout->text)
                                             .substr(row.start + run.start, run.end - run.start));
            found.forEach([&](std::size_t first, std::size_t end) {
                clusters.push_back(found.cluster(first, end, place));
                // Uses the advances and not the cluster's width, which is cut off at zero, so that
                // later clusters stay where the layout has them.
                for (std::size_t i = first; i < end; ++i) place.x += run.glyphs[i].advance;
            });
        }
    }
    return clusters;
}

}  // namespace zerafin
