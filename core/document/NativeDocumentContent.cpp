/*
 * Decides whether a document's content may exist. Given the valid content it was made from,
 * validate first tries staysValid, which looks at the changed objects and at whatever depends on
 * other parts that changed. That answer is a plain yes or no, and a no isn't final: the whole
 * check then runs and either accepts the content or throws with the reason. The short way is sound
 * only if the earlier content was valid, because unchanged objects aren't looked at again.
 */
#include "core/document/NativeDocumentContent.h"

#include <algorithm>
#include <bitset>
#include <iterator>
#include <unordered_map>

#include "core/base/NativeDocumentError.h"
#include "core/color/ColorProfileTable.h"
#include "core/document/DocumentProfiles.h"
#include "core/geometry/Coordinates.h"
#include "core/model/CircularRepeat.h"
#include "core/model/ConcentricCorners.h"
#include "core/model/ObjectChanges.h"
#include "core/model/ObjectGroups.h"
#include "platform/base/Text.h"

namespace zerafin {

namespace {

void require(bool condition,
             NativeDocumentError::Reason reason = NativeDocumentError::invalidContent) {
    if (!condition) throw NativeDocumentError(reason);
}

void requireSize(bool withinLimit) {
    require(withinLimit, NativeDocumentError::tooComplex);
}

bool isArtboardExtent(double value) {
    // Zero is refused, and so is NaN, for which both comparisons are false.
    return value > 0 && value <= maximumCoordinate;
}

// Every id stands for one thing in a document: these, and those of groups.
template <class Visit>
void visitIDs(const SharedList<Artboard>& artboards, Visit visit) {
    // The order is part of the result: idsStayDistinct compares the collected ids of before and
    // after one by one, before it sorts them.
    for (const auto& artboard : artboards) visit(artboard.id);
    for (const auto& artboard : artboards)
        for (const auto& layer : artboard.layers) visit(layer.id);
    for (const auto& artboard : artboards)
        for (const auto& guide : artboard.layout.guides) visit(guide.id);
}
template <class Visit>
void visitIDs(const DrawingObject& object, Visit visit) {
    visit(object.id);
    object.geometry.visitVertices([&](const PathVertex& vertex) { visit(vertex.id); });
}

// The artboard of each layer.
class LayerPlaces {
  public:
    LayerPlaces(const SharedList<Artboard>& artboards) {
        for (const auto& artboard : artboards)
            for (const auto& layer : artboard.layers)
                artboardOfLayer.emplace(layer.id, artboard.id);
    }
    bool hold(const DrawingObject& object) const {
        const auto layer = artboardOfLayer.find(object.layerID);
        // An unknown layer fails, and so does one that belongs to another artboard than the object
        // names.
        return layer != artboardOfLayer.end() && layer->second == object.artboardID;
    }

  private:
    std::unordered_map<UUID, UUID> artboardOfLayer;
};

std::size_t vertexCount(const DrawingObject& object) {
    std::size_t count = 0;
    object.geometry.visitVertices([&](const PathVertex&) { ++count; });
    return count;
}

std::size_t textLength(const DrawingObject& object) {
    std::size_t length = 0;
    if (const auto* text = object.geometry.as<NativeText>())
        for (const auto& run : text->runs) length += utf16Length(run.text);
    return length;
}

// Whether what an edit added keeps a sum over all objects within its limit.
template <class Measure>
bool staysWithin(std::size_t limit, const ObjectChanges& changes, const DrawingObjects& before,
                 const DrawingObjects& after, Measure measure) {
    std::size_t removed = 0, added = 0, total = 0;
    for (const auto i : changes.removed) removed += measure(before[i]);
    for (const auto i : changes.added) added += measure(after[i]);
    // The sum was within the limit before, so it still is if it hasn't grown. Moving a polygon of
    // 4 vertices removes 4 and adds 4, and the other objects needn't be counted.
    if (added <= removed) return true;
    for (const auto& object : after) total += measure(object);
    return total <= limit;
}

// Ids that many others are compared with, nearly all of them in vain.
class WantedIDs {
  public:
    explicit WantedIDs(std::vector<UUID> wanted) : ids(std::move(wanted)) {
        std::ranges::sort(ids);
        for (const auto& id : ids) marks.set(mark(id));
    }
    bool contains(const UUID& id) const {
        // The mark is a quick first question: the last two bytes of an id, say 0x12 and 0x34,
        // choose bit 0x1234 of 65,536. A bit that isn't set proves the id absent. A set one may
        // come from another id with the same ending, so the search in the sorted list decides.
        return marks[mark(id)] && std::ranges::binary_search(ids, id);
    }

  private:
    static std::size_t mark(const UUID& id) { return id.bytes[14] << 8 | id.bytes[15]; }

    std::vector<UUID> ids;
    std::bitset<1 << 16> marks;
};

// Whether all ids and groups are still told apart, when they were before.
bool idsStayDistinct(const NativeDocumentContent& before, const NativeDocumentContent& after,
                     const ObjectChanges& changes) {
    std::vector<UUID> removed, added;
    const auto collect = [](std::vector<UUID>& ids) {
        return [&](const UUID& id) { ids.push_back(id); };
    };
    if (before.artboards != after.artboards) {
        visitIDs(before.artboards, collect(removed));
        visitIDs(after.artboards, collect(added));
    }
    for (const auto i : changes.removed) visitIDs(before.objects[i], collect(removed));
    for (const auto i : changes.added) visitIDs(after.objects[i], collect(added));
    const bool sameGroups = std::ranges::equal(
        changes.removed, changes.added, {}, [&](auto i) { return before.objects[i].groupPath; },
        [&](auto i) { return after.objects[i].groupPath; });
    // The usual edit ends here: an object that was moved or recoloured keeps its ids and groups,
    // so nothing can clash that didn't before.
    if (removed == added && sameGroups) return true;

    // Both lists must be sorted for the search for neighbours and for the difference. With A, B
    // and C removed and A, B and D added, only D is fresh.
    std::ranges::sort(removed);
    std::ranges::sort(added);
    if (std::ranges::adjacent_find(added) != added.end()) return false;
    std::vector<UUID> fresh, groups;
    std::ranges::set_difference(added, removed, std::back_inserter(fresh));
    if (!sameGroups) {
        // Nesting depends on objects beside the changed ones too, so the whole list is asked.
        if (!groupsNest(after.objects)) return false;
        for (const auto i : changes.added)
            std::ranges::copy(after.objects[i].groupPath, std::back_inserter(groups));
    }

    // What came must not be there already; in what was changed itself, it would count as removed.
    const WantedIDs freshIDs(fresh), changedGroups(groups);
    bool isDistinct =
        std::ranges::none_of(added, [&](const UUID& id) { return changedGroups.contains(id); });
    // A fresh id found in the old content belongs to something that stayed, since ids that were
    // removed aren't fresh. A changed group may also meet an id that has just gone; the false this
    // gives merely leads to the whole check.
    const auto compare = [&](const UUID& id) {
        isDistinct &= !freshIDs.contains(id) && !changedGroups.contains(id);
    };
    visitIDs(before.artboards, compare);
    for (const auto& object : before.objects) visitIDs(object, compare);
    for (const auto& object : after.objects)
        for (const auto& group : object.groupPath) isDistinct &= !freshIDs.contains(group);
    return isDistinct;
}

template <class Check>
bool passes(Check check) {
    // What a check throws has to derive from std::runtime_error to count as a failure. Others,
    // such as std::bad_alloc, go on to the caller.
    try {
        check();
        return true;
    } catch (const std::runtime_error&) {
        return false;
    }
}

}  // namespace

bool textLengthIsWithinLimit(const DrawingObjects& objects, const DrawingObjects& before) {
    // With the empty default for before, every object counts as added and the whole sum is taken.
    return staysWithin(NativeDocumentContent::maximumTextLength, {before, objects}, before, objects,
                       textLength);
}

void NativeDocumentContent::validateAllButObjects() const {
    // Counts come before contents, so content that is both too large and invalid is refused as too
    // complex. Guides are limited for each artboard and also all together.
    requireSize(artboards.size() <= maximumArtboards);
    std::size_t guideCount = 0;
    for (const auto& artboard : artboards) {
        requireSize(artboard.layers.size() <= DrawingLayer::maximumCount);
        requireSize(artboard.layout.guides.size() <= LayoutGuide::maximumCount);
        guideCount += artboard.layout.guides.size();
    }
    requireSize(guideCount <= maximumGuides);

    require(isArtboardExtent(defaultArtboardSize.width) &&
            isArtboardExtent(defaultArtboardSize.height));
    require(palette.isValid());
    require(snapping.isValid() && !artboards.empty());
    for (const auto& artboard : artboards) require(artboard.isValid());
    for (const auto& artboard : artboards) {
        require(!artboard.layers.empty());
        for (const auto& layer : artboard.layers) require(layer.isValid());
    }
}

// Every object that isn't among the changes passes whatever it passed before, unless it depends on
// something else that changed.
bool NativeDocumentContent::staysValid(const NativeDocumentContent& before) const {
    const bool sameArtboards = artboards == before.artboards,
               samePalette = palette == before.palette;
    if (!sameArtboards || !samePalette || snapping != before.snapping ||
        defaultArtboardSize != before.defaultArtboardSize)
        if (!passes([&] { validateAllButObjects(); })) return false;

    const ObjectChanges changes(before.objects, objects);
    const LayerPlaces layers(artboards);
    const auto isLinked = [&](const DrawingObject& object) {
        return object.appearance.hasValidSwatchLinks(palette);
    };
    const auto isPlaced = [&](const DrawingObject& object) { return layers.hold(object); };
    // New and edited objects get all the checks an object has on its own. The others are asked
    // again for their layer or their swatches only where artboards or palette differ.
    const auto isSound = [&](std::size_t i) {
        return isPlaced(objects[i]) && isLinked(objects[i]) && objects[i].isValid();
    };
    // Cheap questions come first and the first no ends the chain. Repeats and linked groups are
    // checked over all objects, but only when a change touches them.
    return objects.size() <= maximumObjects &&
           staysWithin(maximumTextLength, changes, before.objects, objects, textLength) &&
           staysWithin(maximumVertices, changes, before.objects, objects, vertexCount) &&
           profilesStayWithinLimit(before, *this, changes) &&
           std::ranges::all_of(changes.added, isSound) &&
           (sameArtboards || std::ranges::all_of(objects, isPlaced)) &&
           (samePalette || std::ranges::all_of(objects, isLinked)) &&
           idsStayDistinct(before, *this, changes) &&
           (!changes.touchRepeats() || passes([&] { validateCircularRepeats(objects); })) &&
           (!changes.touchLinkedGroups() || passes([&] { resolveConcentricPairs(objects); }));
}

void NativeDocumentContent::validate(const NativeDocumentContent* before) const {
    // A refusal comes from the whole check, whose order decides on the reason.
    if (before && staysValid(*before)) return;

    requireSize(objects.size() <= maximumObjects);
    validateAllButObjects();

    // One table takes the ids of artboards, layers, guides, objects and vertices, so an id used
    // twice is refused even across kinds.
    IDTable used;
    const auto use = [&](const UUID& id) { require(used.insert(id)); };
    visitIDs(artboards, use);

    requireSize(textLengthIsWithinLimit(objects));
    const LayerPlaces layers(artboards);
    std::size_t vertices = 0;
    for (const auto& object : objects) {
        use(object.id);
        require(layers.hold(object) && object.isValid() &&
                object.appearance.hasValidSwatchLinks(palette));
        vertices += vertexCount(object);
        // Asked before the vertices' ids go into the table, so it never takes in more of them than
        // a document may have.
        requireSize(vertices <= maximumVertices);
        object.geometry.visitVertices([&](const PathVertex& vertex) { use(vertex.id); });
    }

    requireSize(colorProfiles(*this).size() <= ColorProfileTable::maximumCount);

    // Needs the finished table, to compare the groups with every other id.
    validateGroupPaths(objects, used);
    validateCircularRepeats(objects);
    try {
        // Run for its exception alone, which is turned into the one that callers of validate
        // expect.
        resolveConcentricPairs(objects);
    } catch (const ConcentricFailure&) {
        require(false);
    }
}

bool NativeDocumentWindowState::isValid() const {
    // Both ends are allowed, and NaN fails. The lambda hides the method's own name inside it.
    const auto isValid = [](double extent) { return extent >= 1 && extent <= 100'000; };
    return isValid(width) && isValid(height);
}

}  // namespace zerafin
