/*
 * Strokes a text letter by letter, so that letters which come again are found in a cache instead
 * of being worked out anew. Letters whose boxes overlap form a cluster and are stroked as one,
 * with places counted from the first of them. For outside strokes a second round follows: it finds
 * the letters of other clusters that a stroke reaches and cuts them out of it. The strokes come
 * back as paths with their places and may still overlap each other.
 */
#include "core/model/stroke/LetterStrokes.h"

#include <cmath>

#include "core/model/stroke/ShapeStroke.h"
#include "core/model/stroke/StrokeResult.h"
#include "platform/base/Cache.h"
#include "platform/base/HashMixer.h"
#include "platform/base/Parallel.h"
#include "platform/path/region/BoxPairs.h"

namespace zerafin {
namespace {

using Letter = NativeText::Letter;
using Letters = std::vector<Letter>;

// All that decides the shape of a stroke. Places count from the first letter's, and are rounded
// since those of equal words differ in their last bits.
struct Setting {
    StrokeStyle style;
    Letters stroked;  // as one
    Letters beside;   // where the stroke mustn't reach, though it would

    // Both lists are moved by the same origin, which keeps the letters' distances. A pair at 10
    // and 15.5 and one at 210 and 215.5 both become 0 and 5.5, and so share one stroke.
    Setting(const StrokeStyle& style, Letters stroked, Letters beside, Point origin)
        : style(style), stroked(std::move(stroked)), beside(std::move(beside)) {
        constexpr double steps = 1 << 20;  // a point
        // The parameters have the same names and were moved from, so the members have to be named
        // through `this`.
        for (Letters* letters : {&this->stroked, &this->beside})
            for (auto& [font, glyph, place] : *letters) {
                place.tx = std::round((place.tx - origin.x) * steps) / steps;
                place.ty = std::round((place.ty - origin.y) * steps) / steps;
            }
    }
    bool operator==(const Setting&) const = default;
};

// Leaves out the font itself, the dashes and most of the transform. Settings that differ only
// there share a hash, and the comparison tells them apart.
struct SettingHash {
    std::size_t operator()(const Setting& setting) const {
        HashMixer hash;
        hash.add(setting.style.weight);
        hash.add(setting.style.alignment);
        for (const Letters* letters : {&setting.stroked, &setting.beside}) {
            // The sizes mark where one list ends, so that a letter beside the stroke isn't taken
            // for a stroked one.
            hash.add(letters->size());
            for (const auto& [font, glyph, place] : *letters) {
                hash.add(glyph);
                hash.add(font.size() * place.a);
                hash.add(place.tx);
                hash.add(place.ty);
            }
        }
        return hash.result();
    }
};

// Overlapping letters become one area here, without lines where they cross, so that the outline
// can be stroked or subtracted.
Path area(const Letters& letters) {
    PathBuilder all;
    for (const auto& [font, glyph, place] : letters)
        if (const auto outline = font.outline(glyph, place)) all.append(*outline);
    return all.build().normalized(FillRule::nonZero);
}

Path stroke(const Setting&);

Path makeStroke(const Setting& setting) {
    const auto& [style, stroked, beside] = setting;
    // Starts from the stroke without neighbours, which is remembered on its own and so shared by
    // all settings that differ only in what is beside. The places already count from the first
    // letter, hence the empty origin.
    if (!beside.empty())
        return stroke({style, stroked, {}, {}}).subtracting(area(beside), FillRule::evenOdd);
    const Path letters = area(stroked);
    if (style.alignment != StrokeAlignment::inside) return shapeStroke(letters, style);
    // The dashes of one letter mustn't reach into the next.
    PathBuilder strokes;
    // Strokes inside separate components can't overlap, so appending them is enough.
    for (const Path& letter : letters.components()) strokes.append(shapeStroke(letter, style));
    return strokes.build();
}

// Most letters come again and again, also with the same ones beside them.
Path stroke(const Setting& setting) {
    constexpr std::size_t maximumCount = 1 << 16, maximumBytes = 64 << 20;
    using Strokes = Cache<Setting, StrokeResult, SettingHash>;
    // Never destroyed, so that it can still be used while the program ends.
    static Strokes& strokes = *new Strokes(maximumCount, maximumBytes);

    if (const auto known = strokes.find(setting)) return known->path();
    const StrokeResult made([&] { return makeStroke(setting); });
    // Stored before the path is asked for, so that a stroke which is too complex is remembered as
    // well.
    strokes.store(setting, made, sizeof(Setting) + made.elementCount() * sizeof(PathElement));
    return made.path();
}

// Letters that are stroked as one, since they may overlap.
struct Cluster {
    Letters letters;
    std::vector<region::Box> boxes;  // of each letter
    Letters beside;                  // those of other clusters that the stroke would cover
    Path stroke;                     // from the first letter's place

    // A cluster must have a letter before this is called.
    Point origin() const { return {letters[0].place.tx, letters[0].place.ty}; }
    void makeStroke(const StrokeStyle& style) {
        // The member of the same name hides the function, hence the namespace.
        stroke = zerafin::stroke({style, letters, beside, origin()});
    }
};

std::vector<Cluster> clusters(const Letters& letters) {
    Letters shown;
    std::vector<region::Box> boxes;
    for (const Letter& letter : letters) {
        const Rect box = letter.font.boundingBox(letter.glyph);
        // Glyphs without a box, such as spaces, have nothing to stroke. Dropping them from both
        // lists keeps the indices of letters and boxes alike.
        if (box.isNull()) continue;
        shown.push_back(letter);
        boxes.push_back(region::Box::of(letter.place.apply(box)));
    }
    std::vector<Cluster> clusters;
    for (const std::vector<std::size_t>& group : region::overlappingGroups(boxes)) {
        Cluster& cluster = clusters.emplace_back();
        for (const std::size_t i : group) {
            cluster.letters.push_back(shown[i]);
            cluster.boxes.push_back(boxes[i]);
        }
    }
    return clusters;
}

// Needs the strokes of the first round, since they tell how far each cluster reaches.
void findLettersBeside(std::vector<Cluster>& clusters) {
    std::vector<region::Box> reaches;
    for (const Cluster& cluster : clusters) {
        region::Box reach = cluster.boxes[0];
        for (const region::Box& box : cluster.boxes) reach = reach.united(box);
        if (!cluster.stroke.isEmpty()) {
            const Point origin = cluster.origin();
            // The stroke counts from the first letter, so its box is moved to where the cluster
            // lies in the text. The box of the control points is quick to find and holds all
            // curves.
            const Rect stroke = cluster.stroke.controlPointBox().translated(origin.x, origin.y);
            reach = reach.united(region::Box::of(stroke));
        }
        reaches.push_back(reach);
    }
    const auto add = [&](std::size_t i, std::size_t j) {
        const Cluster& other = clusters[j];
        // Reaches that overlap don't mean that each letter is touched, so the letters are tested
        // one by one. Every needless one would make the setting rarer in the cache.
        for (std::size_t k = 0; k < other.letters.size(); ++k)
            if (other.boxes[k].overlaps(reaches[i])) clusters[i].beside.push_back(other.letters[k]);
    };
    // Both ways, since each cluster's stroke may cover letters of the other.
    region::forEachOverlap(reaches, [&](std::size_t i, std::size_t j) { add(i, j), add(j, i); });
}

}  // namespace

std::vector<PlacedPath> letterStrokes(const NativeText& text, const StrokeStyle& style) {
    constexpr std::size_t countPerThread = 128;
    std::vector<Cluster> all = clusters(text.letters());
    // Each call writes to its own cluster only, so the threads don't get in each other's way.
    inParallel(all.size(), countPerThread, [&](std::size_t i) { all[i].makeStroke(style); });
    // Only an outside stroke is cut at other letters; a centered one may run into them.
    if (style.alignment == StrokeAlignment::outside) {
        findLettersBeside(all);
        inParallel(all.size(), countPerThread, [&](std::size_t i) {
            // Clusters with nothing beside them keep the stroke of the first round.
            if (!all[i].beside.empty()) all[i].makeStroke(style);
        });
    }

    std::vector<PlacedPath> strokes;
    for (const Cluster& cluster : all)
        if (!cluster.stroke.isEmpty()) strokes.push_back({cluster.stroke, cluster.origin()});
    return strokes;
}

}  // namespace zerafin
