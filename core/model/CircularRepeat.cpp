#include "core/model/CircularRepeat.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "core/base/NativeDocumentError.h"
#include "core/geometry/Coordinates.h"
#include "core/model/DrawingObject.h"
#include "core/model/ObjectChanges.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumObjects = 10'000;
constexpr std::size_t maximumPoints = 100'000;

using Positions = std::unordered_map<UUID, std::size_t>;

// The geometry with the vertex ids of another one, as far as both have the same vertices.
DrawingGeometry withVertexIDs(const DrawingGeometry& geometry, const DrawingGeometry& of) {
    const auto from = geometry.vertices(), to = of.vertices();
    if (from.empty()) return geometry;
    if (from.size() != to.size()) return geometry.withFreshVertexIDs();
    std::unordered_map<UUID, UUID> ids;
    for (std::size_t i = 0; i < from.size(); ++i) ids.emplace(from[i].id, to[i].id);
    return geometry.replacingVertexIDs(ids);
}

// What a repeat takes over from one of its objects to another.
DrawingObject madeLike(const DrawingObject& model, const DrawingObject& object) {
    DrawingObject result = model;
    result.id = object.id;
    result.geometry = withVertexIDs(model.geometry, object.geometry);
    result.groupPath = object.groupPath;
    result.circularRepeat = object.circularRepeat;
    result.concentricOuterID = object.concentricOuterID;
    return result;
}

ObjectTransform followedBy(const ObjectTransform& transform, const AffineTransform& next) {
    return ObjectTransform::from(transform.affine().concatenating(next));
}

// Where a point goes that sticks to an object.
Point movedAlong(Point point, const DrawingObject& before, const DrawingObject& after) {
    const Point local = before.transform.unapplying(point);
    return after.transform.applying(
        remapPoint(local, before.geometry.bounds(), after.geometry.bounds()));
}

// A list of objects before or after an edit.
struct Version {
    const DrawingObjects& objects;
    const Positions positions = positionsByID(objects);

    const DrawingObject* find(const UUID& id) const {
        const auto found = positions.find(id);
        return found == positions.end() ? nullptr : &objects[found->second];
    }
};

// Brings the members of one repeat in line with each other. All of them exist.
class RepeatUpdate {
  public:
    RepeatUpdate(const CircularRepeat& repeat, const Version& before, const Version& after,
                 DrawingObjects& result)
        : repeat(repeat), before(before), after(after), result(result) {}

    bool isNeeded() const {
        const auto changed = [&](const UUID& id) { return before.find(id) != after.find(id); };
        return repeat.anyMember(changed);
    }

    void run(const IDSet& selection) {
        if (!repeat.anyMember([&](const UUID& id) { return !selection.contains(id); }))
            moveCenter();
        takeOverEditedCopies(selection);
        makeCopies();
    }

  private:
    bool isChanged(const UUID& id) const {
        const auto *then = before.find(id), *now = after.find(id);
        return then != now && (!then || *then != *now);
    }

    // The centre goes along when the whole repeat is placed anew, and only then: not when one
    // member gets another shape or text, nor when the edit itself set the centre.
    void moveCenter() {
        const UUID ownerID = repeat.sources.front();
        const auto *then = before.find(ownerID), *now = after.find(ownerID);
        if (!then || !then->circularRepeat || then->circularRepeat->center != repeat.center ||
            repeat.anyMember([&](const UUID& id) { return !isChanged(id); }))
            return;
        const auto *oldText = then->geometry.as<NativeText>(),
                   *text = now->geometry.as<NativeText>();
        if (oldText && text && oldText->runs != text->runs) return;

        repeat.center = movedAlong(repeat.center, *then, *now);
        if (repeat != *now->circularRepeat) edit(ownerID).circularRepeat = repeat;
    }

    // A selected copy that was edited while its source was not hands the edit to the source.
    void takeOverEditedCopies(const IDSet& selection) {
        const std::size_t sourceCount = repeat.sources.size();
        for (std::size_t i = 0; i < repeat.copies.size(); ++i) {
            const UUID &copyID = repeat.copies[i], &sourceID = repeat.sources[i % sourceCount];
            if (!selection.contains(copyID) || !before.find(copyID) || !isChanged(copyID) ||
                isChanged(sourceID))
                continue;
            DrawingObject source = madeLike(*after.find(copyID), *after.find(sourceID));
            source.transform =
                followedBy(source.transform, placementOfCopies(i / sourceCount + 1).inverted());
            edit(sourceID) = std::move(source);
        }
    }

    void makeCopies() {
        const std::size_t sourceCount = repeat.sources.size();
        const Point motif = repeat.keepUpright ? centerOf(result, repeat.sources) : Point{};
        for (std::size_t i = 0; i < repeat.copies.size(); ++i) {
            const auto& source = result[after.positions.at(repeat.sources[i % sourceCount])];
            const auto& old = result[after.positions.at(repeat.copies[i])];
            DrawingObject copy = madeLike(source, old);
            copy.groupPath = {};
            copy.circularRepeat.reset();
            copy.concentricOuterID.reset();
            copy.transform = followedBy(copy.transform, placement(i / sourceCount + 1, motif));
            if (copy != old) edit(copy.id) = std::move(copy);
        }
    }

    DrawingObject& edit(const UUID& id) { return result.edit(after.positions.at(id)); }

    Point centerOf(const DrawingObjects& objects, std::span<const UUID> ids) const {
        Rect box = Rect::null();
        for (const auto& id : ids)
            box = box.united(objects[after.positions.at(id)].selectionBounds());
        return {box.midX(), box.midY()};
    }

    AffineTransform rotation(std::size_t position) const {
        return ObjectTransform{}
            .rotated(repeat.angle(static_cast<int>(position)), repeat.center)
            .affine();
    }
    // From the sources, with their common centre, to the copies at a position.
    AffineTransform placement(std::size_t position, Point motif) const {
        const AffineTransform turn = rotation(position);
        if (!repeat.keepUpright) return turn;
        const Point offset = turn.apply(motif) - motif;
        return AffineTransform::translation(offset.x, offset.y);
    }
    // The same, found from where the copies were put.
    AffineTransform placementOfCopies(std::size_t position) const {
        if (!repeat.keepUpright) return rotation(position);
        const std::size_t sourceCount = repeat.sources.size();
        const auto copies =
            std::span(repeat.copies.vector()).subspan((position - 1) * sourceCount, sourceCount);
        return placement(position,
                         rotation(position).inverted().apply(centerOf(after.objects, copies)));
    }

    CircularRepeat repeat;
    const Version &before, &after;
    DrawingObjects& result;  // has the positions of `after`
};

}  // namespace

double CircularRepeat::angle(int position) const {
    return sweep * position / (sweep == 360 ? count : count - 1);
}

bool CircularRepeat::isValid() const {
    return count >= 2 && count <= 1000 && sweep > 0 && sweep <= 360 && center.isFinite() &&
           !sources.empty() && sources.size() <= maximumObjects / count &&
           copies.size() == sources.size() * (count - 1);
}

bool CircularRepeat::vertexCount(const DrawingObjects& sources, int count) {
    std::size_t points = 0;
    for (const auto& source : sources) points += source.geometry.vertices().size();
    return count > 0 && points <= maximumPoints / count;
}

DrawingObjects CircularRepeat::generateCopies(const DrawingObjects& objects,
                                              const DrawingObjects& before,
                                              const IDSet& selection) {
    if (!ObjectChanges(before, objects).touchRepeats()) return objects;

    const Version old{before}, now{objects};
    DrawingObjects result = objects;
    for (std::size_t owner = 0; owner < objects.size(); ++owner) {
        if (!objects[owner].circularRepeat) continue;
        const auto& repeat = *objects[owner].circularRepeat;
        if (!repeat.isValid() || repeat.sources.front() != objects[owner].id)
            throw NativeDocumentError(NativeDocumentError::invalidContent);
        if (repeat.anyMember([&](const UUID& id) { return !now.find(id); })) {
            result.edit(owner).circularRepeat.reset();
            continue;
        }
        RepeatUpdate update(repeat, old, now, result);
        if (!update.isNeeded()) continue;

        std::vector<std::size_t> sources;
        for (const auto& id : repeat.sources) sources.push_back(now.positions.at(id));
        if (!vertexCount(objects.picking(sources), repeat.count))
            throw NativeDocumentError(NativeDocumentError::invalidContent);
        update.run(selection);
    }
    return result;
}

void validateCircularRepeats(const DrawingObjects& objects) {
    if (std::none_of(objects.begin(), objects.end(),
                     [](const auto& object) { return object.circularRepeat; }))
        return;
    const auto require = [](bool condition) {
        if (!condition) throw NativeDocumentError(NativeDocumentError::invalidContent);
    };
    const Positions positions = positionsByID(objects);
    std::unordered_set<UUID> members;  // of all repeats
    for (const auto& owner : objects) {
        if (!owner.circularRepeat) continue;
        const auto& repeat = *owner.circularRepeat;
        require(repeat.isValid() && repeat.sources.front() == owner.id);
        std::vector<std::size_t> sources;
        for (const auto* list : {&repeat.sources, &repeat.copies})
            for (const auto& id : *list) {
                const auto position = positions.find(id);
                require(position != positions.end() && members.insert(id).second &&
                        objects[position->second].groupPath.empty());
                if (list == &repeat.sources) sources.push_back(position->second);
            }
        require(CircularRepeat::vertexCount(objects.picking(sources), repeat.count));
    }
}

}  // namespace zerafin
