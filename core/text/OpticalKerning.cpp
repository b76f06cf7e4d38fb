/*
 * Spaces letters by the white between their shapes instead of the font's pairs. Each glyph is
 * reduced once to a profile, its reach to the left and right in horizontal bands, and the profiles
 * are cached for size 1. The white between two n's of the font is the measure, and neighboring
 * clusters are moved until their mean white comes near it. Shifts add up along the line, so runs
 * must be handled in order. The report collects what was moved and what was skipped, and why.
 */
#include "core/text/OpticalKerning.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

#include "platform/base/Cache.h"
#include "platform/path/Segment.h"

namespace zerafin {

namespace {

constexpr double greatestShift = 0.15;  // em
// White deeper than this lies within a letter (under the arm of an r) rather than between two.
constexpr double deepestWhite = 0.25;  // em
// Letters that join hardly overlap.
constexpr double touching = 0.01;  // em
constexpr double infinity = std::numeric_limits<double>::infinity();

// How far a shape reaches to either side in each of equal bands, for a font of size 1. Infinite
// where it has nothing. The eye judges the white between the baseline and the cap height; the bands
// beyond only show where shapes would touch.
struct Profile {
    static constexpr int judgedBands = 16, bandsBelow = 6, bandCount = judgedBands + 2 * bandsBelow;
    std::array<double, bandCount> left, right;
    bool isEmpty = true;

    Profile() { left.fill(infinity), right.fill(-infinity); }

    // Follows the line through the bands it crosses and widens each by the x at its lower and
    // upper edge, held within the line's ends. With bands of height 1, a line from (0, 0) to (3,
    // 1.5) reaches from 0 to 2 in band 6 and from 2 to 3 in band 7. Parts outside the bands are
    // dropped.
    void add(Point a, Point b, double bandHeight) {
        if (a.y > b.y) std::swap(a, b);
        const auto bandAt = [&](double y) {
            return static_cast<int>(std::floor(y / bandHeight)) + bandsBelow;
        };
        const int first = std::max(0, bandAt(a.y)), last = std::min(bandCount - 1, bandAt(b.y));
        const auto xAt = [&](double y) {
            return b.y > a.y ? a.x + (b.x - a.x) * std::clamp((y - a.y) / (b.y - a.y), 0.0, 1.0)
                             : a.x;
        };
        for (int band = first; band <= last; ++band) {
            const double y = (band - bandsBelow) * bandHeight;
            const double low = xAt(y), high = xAt(y + bandHeight);
            left[band] = std::min({left[band], low, high});
            right[band] = std::max({right[band], low, high});
            isEmpty = false;
        }
    }

    // Bands the other shape leaves empty are infinite, stay so with the offset, and change nothing
    // here.
    void add(const Profile& other, double offset) {
        for (int band = 0; band < bandCount; ++band) {
            left[band] = std::min(left[band], other.left[band] + offset);
            right[band] = std::max(right[band], other.right[band] + offset);
        }
        isEmpty = isEmpty && other.isEmpty;
    }
};

Profile makeProfile(const Font& font, GlyphID glyph) {
    Profile profile;
    const auto outline = font.outline(glyph);
    const double bandHeight = font.capHeight() / Profile::judgedBands;
    if (!outline || bandHeight <= 0) return profile;
    forEachSegment(outline->elements(), true, [&](const Segment& segment) {
        // A curve is taken as eight straight pieces.
        const int steps = segment.isLine ? 1 : 8;
        for (int i = 0; i < steps; ++i)
            profile.add(segment.at(static_cast<double>(i) / steps), segment.at((i + 1.0) / steps),
                        bandHeight);
    });
    return profile;
}

// Holds the face itself, not just its address, so that the address can't pass to another face
// while the key is in the cache.
struct GlyphKey {
    std::shared_ptr<const FontFace> face;
    GlyphID glyph;

    bool operator==(const GlyphKey&) const = default;
    struct Hash {
        std::size_t operator()(const GlyphKey& key) const {
            return std::hash<const void*>{}(key.face.get()) * 31 + key.glyph;
        }
    };
};

Profile profileOf(const Font& font, GlyphID glyph) {
    // Made once and not destroyed, so it remains usable while the program exits.
    static auto& cache = *new Cache<GlyphKey, Profile, GlyphKey::Hash>(8192);
    const GlyphKey key{font.face(), glyph};
    if (auto known = cache.find(key)) return *known;
    const Profile profile = makeProfile(font.withSize(1), glyph);
    cache.store(key, profile);
    return profile;
}

struct Cluster {
    Profile profile;
    double advance = 0;
};

// The mean white between two shapes where both have something, and the least.
struct Gap {
    // In em, like the profiles. The least covers all bands, the mean only those from baseline to
    // cap height, where white beyond 0.25 counts as 0.25. An advance of 0.6, a right edge at 0.5
    // and a left edge at 0.05 leave 0.15.
    double mean, least;
};
std::optional<Gap> gapBetween(const Cluster& first, const Cluster& second) {
    double sum = 0, least = infinity;
    int count = 0;
    for (int band = 0; band < Profile::bandCount; ++band) {
        const double gap = first.advance - first.profile.right[band] + second.profile.left[band];
        // A band where either shape is missing gives infinity and says nothing about the pair. If
        // no judged band is left, as may happen with a low comma beside a high quote, there is no
        // gap and the pair stays as it is.
        if (!std::isfinite(gap)) continue;
        least = std::min(least, gap);
        if (band < Profile::bandsBelow || band >= Profile::bandsBelow + Profile::judgedBands)
            continue;
        sum += std::min(gap, deepestWhite), ++count;
    }
    return count ? std::optional(Gap{sum / count, least}) : std::nullopt;
}

// The white between two n's. Nothing for fonts without Latin letters.
std::optional<double> usualGap(const Font& font) {
    const auto line = shapeLine(u"n", {font.withSize(1), 0, false});
    // If another font had to supply the n, its white is no measure for this one.
    if (line.runs.size() != 1 || line.runs[0].font.face() != font.face()) return std::nullopt;
    const auto& glyph = line.runs[0].glyphs[0];
    const Cluster n{profileOf(font, glyph.glyph), glyph.advance};
    const auto gap = gapBetween(n, n);
    return gap ? std::optional(gap->mean) : std::nullopt;
}

// Moves every cluster of the run after the first and returns the shift of what follows the run.
double kern(GlyphRun& run, OpticalKerningReport& report) {
    const auto skip = [&](const char* reason) {
        ++report.skippedClusters;
        ++report.reasonCounts[reason];
    };
    const auto usual = usualGap(run.font);
    if (!usual || run.isRightToLeft || run.glyphs.empty()) {
        skip(run.isRightToLeft ? "right to left" : "no reference letter");
        return 0;
    }
    const double size = run.font.size();
    std::optional<Cluster> previous;
    double shift = 0;
    for (std::size_t start = 0, end; start < run.glyphs.size(); start = end) {
        Cluster cluster;
        // Glyphs with the same index form one cluster, such as a letter and its accent, and move
        // together. Advances come from the font and are divided by the size, to match profiles
        // made for size 1.
        for (end = start;
             end < run.glyphs.size() && run.glyphs[end].index == run.glyphs[start].index; ++end)
            cluster.profile.add(profileOf(run.font, run.glyphs[end].glyph), cluster.advance),
                cluster.advance += run.font.advance(run.glyphs[end].glyph) / size;
        if (cluster.profile.isEmpty) skip("no outline");

        if (previous && !previous->profile.isEmpty && !cluster.profile.isEmpty) {
            const auto gap = gapBetween(*previous, cluster);
            if (gap && gap->least <= touching) {
                skip("joined");
            } else if (gap) {
                ++report.evaluatedPairs;
                // However open the shapes are elsewhere, they must not touch.
                const double closest = std::min(0.0, *usual / 2 - gap->least);
                // With a usual white of 0.14, a mean of 0.25 and a least of 0.1, the mean asks for
                // -0.11, but only -0.03 is allowed, which leaves 0.07, half the usual, at the
                // narrowest point. The limit is at most 0, so it holds back tightening but never
                // widens a pair.
                const double change = std::clamp(std::max(*usual - gap->mean, closest),
                                                 -greatestShift, greatestShift);
                shift += change * size;
                // The last glyph of the previous cluster takes the change into its advance, to
                // agree with the moved positions. There is one, since a previous cluster exists.
                run.glyphs[start - 1].advance += change * size;
                report.adjustments.push_back({run.glyphs[start].index, change * 1000});
            }
        }
        for (auto i = start; i < end; ++i) run.glyphs[i].position.x += shift;
        // Clusters without an outline are kept too, so the letters on both sides of a space aren't
        // taken for a pair.
        previous = cluster;
    }
    return shift;
}

}  // namespace

// Runs after a kerned one move along by its shift, even if they aren't optical themselves, and the
// line's width grows or shrinks by the sum. `isOpticalSpan` needs an entry for each span that a
// run refers to.
void kernOptically(ShapedLine& line, const std::vector<bool>& isOpticalSpan,
                   OpticalKerningReport& report) {
    double shift = 0;
    for (auto& run : line.runs) {
        for (auto& glyph : run.glyphs) glyph.position.x += shift;
        if (!isOpticalSpan[run.span]) continue;
        report.requested = true;
        shift += kern(run, report);
    }
    line.width += shift;
}

}  // namespace zerafin
