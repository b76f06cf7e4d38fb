/*
 * Keeps the copies of circular repeats in step with their sources after an edit. generateCopies
 * compares the objects before and after the edit and runs a RepeatUpdate on each repeat that may
 * have changed. The update writes to a result list in the same order as the edited one: it moves
 * the centre if the whole repeat was carried along, then hands edits of copies back to the
 * sources, and at last makes the copies anew from the sources. The repeat's record sits on its
 * first source. validateCircularRepeats checks a list without changing it.
 */
#include "core/model/CircularRepeat.h"

#include <algorithm>
#include <unordered_map>

#include "core/base/NativeDocumentError.h"
#include "core/geometry/Coordinates.h"
#include "core/model/DrawingObject.h"
#include "core/model/ObjectChanges.h"

namespace zerafin {

namespace {

// Sources and copies together: with a count of 1000 there may be 10 sources.
constexpr std::size_t maximumObjects = 10'000;
constexpr std::size_t maximumPoints = 100'000;

// The geometry with the vertex ids of another one, as far as both have the same vertices.
DrawingGeometry withVertexIDs(const DrawingGeometry& geometry, const DrawingGeometry& of) {
    const auto from = geometry.vertices(), to = of.vertices();
    if (from.empty()) return geometry;
    // Vertices cannot be paired by index here, and keeping the model's ids would give two objects
    // the same ones.
    if (from.size() != to.size()) return geometry.withFreshVertexIDs();
    std::unordered_map<UUID, UUID> ids;
    for (std::size_t i = 0; i < from.size(); ++i) ids.emplace(from[i].id, to[i].id);
    return geometry.replacingVertexIDs(ids);
}

// What a repeat takes over from one of its objects to another.
DrawingObject madeLike(const DrawingObject& model, const DrawingObject& object) {
    // Everything comes from the model except identity and membership, which stay those of the
    // object.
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

// What an object is scaled by: the box of its vertices when it has some, whatever they are joined
// by.
Rect frame(const DrawingGeometry& geometry) {
    Rect box = Rect::null();
    geometry.visitVertices([&](const PathVertex& vertex) { box = box.united(vertex.position); });
    return box.isNull() ? geometry.bounds() : box;
}

// Where a point goes that sticks to an object.
Point movedAlong(Point point, const DrawingObject& before, const DrawingObject& after) {
    // Without this, the way through local coordinates could add rounding noise to a point that has
    // not moved.
    if (before.transform == after.transform && before.geometry == after.geometry) return point;
    const Point local = before.transform.unapplying(point);
    return after.transform.applying(
        remapPoint(local, frame(before.geometry), frame(after.geometry)));
}

bool haveSameDirections(const ObjectTransform& a, const ObjectTransform& b) {
    return a.a == b.a && a.b == b.b && a.c == b.c && a.d == b.d;
}

bool isMirrored(const ObjectTransform& transform) {
    return transform.affine().determinant() < 0;
}

// A list of objects before or after an edit.
struct Version {
    // Referred to, not copied, so the list has to outlive the version and the pointers that find
    // gives out.
    const DrawingObjects& objects;
    const IDTable positions = positionsByID(objects);

    const DrawingObject* find(const UUID& id) const {
        const auto found = positions.find(id);
        return found ? &objects[*found] : nullptr;
    }
};

// Brings the members of one repeat in line with each other. All of them exist.
class RepeatUpdate {
  public:
    RepeatUpdate(const CircularRepeat& repeat, const Version& before, const Version& after,
                 DrawingObjects& result)
        : repeat(repeat), before(before), after(after), result(result) {}

    bool isNeeded() const {
        // Addresses are compared, not contents. An object at the same address in both lists is the
        // same unedited one; a different address may still hold equal contents, which isChanged
        // tells apart later.
        const auto changed = [&](const UUID& id) { return before.find(id) != after.find(id); };
        return repeat.anyMember(changed);
    }

    // The order matters: both later steps turn about repeat.center, and the copies are made from
    // sources that must have received the edits by then.
    void run(const IDSet& selection) {
        if (!repeat.anyMember([&](const UUID& id) { return !selection.contains(id); }))
            followWhole();
        takeOverEditedCopies();
        makeCopies();
    }

  private:
    bool isChanged(const UUID& id) const {
        const auto *then = before.find(id), *now = after.find(id);
        return then != now && (!then || *then != *now);
    }

    // The centre goes along when the edit carries all members as one. Another shape, size or text
    // of each member would carry it to many places.
    void followWhole() {
        const auto& owner = *after.find(repeat.sources.front());
        const auto* oldOwner = before.find(owner.id);
        if (!oldOwner || !oldOwner->circularRepeat ||
            oldOwner->circularRepeat->center != repeat.center)
            return;  // the edit itself set the centre
        const Point center = movedAlong(repeat.center, *oldOwner, owner);
        const auto carriesElsewhere = [&](const UUID& id) {
            const auto* then = before.find(id);
            // Grows with the distance from the origin, as rounding errors do: 1e-9 up to a length
            // of 1, 5e-6 at 5000.
            const double tolerance = 1e-9 * std::max(1.0, length(center));
            return !then ||
                   length(movedAlong(repeat.center, *then, *after.find(id)) - center) > tolerance;
        };
        const bool isFlipped = isMirrored(oldOwner->transform) != isMirrored(owner.transform);
        if ((center == repeat.center && !isFlipped) || repeat.anyMember(carriesElsewhere)) return;
        repeat.center = {withoutNoise(center.x, 1e-9), withoutNoise(center.y, 1e-9)};
        // The record is taken off before and put back after, because reversing makes another
        // object the first source, and generateCopies throws when a record's first source is not
        // the object that carries it.
        edit(owner.id).circularRepeat.reset();
        if (isFlipped) reverse();
        edit(repeat.sources.front()).circularRepeat = repeat;
    }

    // Flipped positions go the other way round, so the last one becomes the first.
    void reverse() {
        // With sources S and copies A, B, C at positions 1 to 3, C becomes the sources and the
        // copies become B, A, S.
        std::vector<UUID> copies;
        for (std::size_t position = repeat.count - 2; position > 0; --position)
            std::ranges::copy(copiesAt(position), std::back_inserter(copies));
        std::ranges::copy(repeat.sources, std::back_inserter(copies));
        const auto last = copiesAt(repeat.count - 1);
        // Copied out before repeat.copies is replaced, since this span is a view into it.
        repeat.sources = std::vector(last.begin(), last.end());
        repeat.copies = std::move(copies);
    }

    // A copy that was edited while its source was not hands the edit to the source.
    void takeOverEditedCopies() {
        const std::size_t sourceCount = repeat.sources.size();
        std::vector<bool> isEdited(sourceCount);  // a source, by a copy or by itself
        for (std::size_t i = 0; i < sourceCount; ++i) isEdited[i] = isChanged(repeat.sources[i]);
        // Kept apart, as isEdited is also set for copies below, and only an edit of the source
        // itself shuts out its copies.
        const auto isOwnEdit = isEdited;

        for (std::size_t position = 1; position * sourceCount <= repeat.copies.size(); ++position) {
            const auto copies = copiesAt(position);
            std::optional<AffineTransform> toSources;
            bool isPlacedAnew = false;
            for (std::size_t i = 0; i < sourceCount; ++i) {
                const auto* then = before.find(copies[i]);
                if (isOwnEdit[i] || !then || !isChanged(copies[i])) continue;
                if (!toSources) toSources = placementOfCopies(position).inverted();
                const auto &now = *after.find(copies[i]), &source = *after.find(repeat.sources[i]);
                // Starts from the source as the edit left it, not from the result. If copies of it
                // were edited at two positions, the later position therefore wins as a whole.
                edit(source.id) = withEdit(source, *then, now, *toSources);
                isEdited[i] = true;
                isPlacedAnew |= now.geometry != then->geometry || now.transform != then->transform;
            }
            // Upright copies go round by the middle of all that stand at a position. When that has
            // moved, the other sources follow, so that everything there stays where it was put.
            if (!repeat.keepUpright || !isPlacedAnew) continue;
            for (std::size_t i = 0; i < sourceCount; ++i)
                if (!isEdited[i])
                    putBack(edit(repeat.sources[i]).transform,
                            followedBy(after.find(copies[i])->transform, *toSources));
        }
    }

    // The source with all that changed of its copy, and nothing else.
    DrawingObject withEdit(DrawingObject source, const DrawingObject& then,
                           const DrawingObject& now, const AffineTransform& toSources) const {
        const auto takeOver = [&](auto DrawingObject::*field) {
            // A field that the edit left alone keeps the source's value, even where copy and
            // source differ.
            if (now.*field != then.*field) source.*field = now.*field;
        };
        takeOver(&DrawingObject::frameBasis);
        takeOver(&DrawingObject::appearance);
        takeOver(&DrawingObject::padding);
        takeOver(&DrawingObject::isLocked);
        takeOver(&DrawingObject::artboardID);
        takeOver(&DrawingObject::layerID);
        if (now.geometry == then.geometry && now.transform == then.transform) return source;

        if (now.geometry != then.geometry)
            source.geometry = withVertexIDs(now.geometry, source.geometry);
        const auto placed = followedBy(now.transform, toSources);
        putBack(source.transform, placed);
        // Turn and scale are taken over only if the edit changed them; otherwise the source keeps
        // its exact numbers instead of ones turned back with rounding errors.
        if (!haveSameDirections(now.transform, then.transform))
            source.transform = {
                placed.a, placed.b, placed.c, placed.d, source.transform.tx, source.transform.ty};
        return source;
    }

    // Moves a source. What turning back and forth makes of the same numbers is noise.
    static void putBack(ObjectTransform& source, const ObjectTransform& placed) {
        source.tx += withoutNoise(placed.tx - source.tx, 1e-9);
        source.ty += withoutNoise(placed.ty - source.ty, 1e-9);
    }

    void makeCopies() {
        const std::size_t sourceCount = repeat.sources.size();
        // Measured in the result, where the sources already have the edits taken over from copies.
        const Point motif = repeat.keepUpright ? centerOf(result, repeat.sources) : Point{};
        for (std::size_t i = 0; i < repeat.copies.size(); ++i) {
            // Copies are listed position by position. With 2 sources, index 3 is the second source
            // at position 2: 3 % 2 = 1 and 3 / 2 + 1 = 2.
            const auto& source = result[after.positions.at(repeat.sources[i % sourceCount])];
            const auto& old = result[after.positions.at(repeat.copies[i])];
            DrawingObject copy = madeLike(source, old);
            copy.groupPath = {};
            copy.circularRepeat.reset();
            copy.concentricOuterID.reset();
            copy.transform = followedBy(copy.transform, placement(i / sourceCount + 1, motif));
            // A copy that comes out equal is not written, so the result keeps the object it has.
            if (copy != old) edit(copy.id) = std::move(copy);
        }
    }

    // The positions of the edited list hold for the result, as no step here adds, removes or
    // reorders objects.
    DrawingObject& edit(const UUID& id) { return result.edit(after.positions.at(id)); }

    Point centerOf(const DrawingObjects& objects, std::span<const UUID> ids) const {
        Rect box = Rect::null();
        for (const auto& id : ids)
            box = box.united(objects[after.positions.at(id)].outlineBounds());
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
        // Only the way of the common centre is used: about (0, 0) a half turn takes (10, 0) to
        // (-10, 0), so the copies move by (-20, 0) without being turned.
        const Point offset = turn.apply(motif) - motif;
        return AffineTransform::translation(offset.x, offset.y);
    }
    // The same, found from where the copies were put.
    AffineTransform placementOfCopies(std::size_t position) const {
        if (!repeat.keepUpright) return rotation(position);
        const Point center = centerOf(after.objects, copiesAt(position));
        // Turning the copies' centre back gives where the sources' centre would be, from which
        // placement finds the same offset again.
        return placement(position, rotation(position).inverted().apply(center));
    }
    std::span<const UUID> copiesAt(std::size_t position) const {
        const std::size_t sourceCount = repeat.sources.size();
        // Positions count from 1; position 0 would be the sources, which are not in this list.
        return std::span(repeat.copies.vector()).subspan((position - 1) * sourceCount, sourceCount);
    }

    CircularRepeat repeat;
    const Version &before, &after;
    DrawingObjects& result;  // has the positions of `after`
};

}  // namespace

double CircularRepeat::angle(int position) const {
    // A full circle has as many steps as positions, since one more would land on the first: 4 in
    // 360 stand 90 apart. An open sweep has one step less, so 4 in 90 stand at 0, 30, 60 and 90.
    return sweep * position / (sweep == 360 ? count : count - 1);
}

bool CircularRepeat::isValid() const {
    // The count is checked before it serves as a divisor.
    return count >= 2 && count <= 1000 && sweep > 0 && sweep <= 360 && center.isFinite() &&
           !sources.empty() && sources.size() <= maximumObjects / count &&
           copies.size() == sources.size() * (count - 1);
}

bool CircularRepeat::vertexCount(const DrawingObjects& sources, int count) {
    std::size_t points = 0;
    for (const auto& source : sources) points += source.geometry.vertices().size();
    // Tells whether the points of the sources, times the count, stay within the limit. Dividing
    // the limit avoids an overflowing product: with a count of 3, up to 33333 points pass.
    return count > 0 && points <= maximumPoints / count;
}

DrawingObjects CircularRepeat::generateCopies(const DrawingObjects& objects,
                                              const DrawingObjects& before,
                                              const IDSet& selection) {
    if (!ObjectChanges(before, objects).touchRepeats()) return objects;

    const Version old{before}, now{objects};
    // Only this list is written; the edited one stays as it is, so each repeat is compared with
    // what the edit left, not with earlier updates.
    DrawingObjects result = objects;
    for (std::size_t owner = 0; owner < objects.size(); ++owner) {
        if (!objects[owner].circularRepeat) continue;
        const auto& repeat = *objects[owner].circularRepeat;
        if (!repeat.isValid() || repeat.sources.front() != objects[owner].id)
            throw NativeDocumentError(NativeDocumentError::invalidContent);
        // When a member was deleted the repeat is dissolved: its record goes, and the objects that
        // are left stay as they are.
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
    const IDTable positions = positionsByID(objects);
    // One table for all repeats, so an object listed twice, in one repeat or in two, is refused.
    IDTable members;  // of all repeats
    for (const auto& owner : objects) {
        if (!owner.circularRepeat) continue;
        const auto& repeat = *owner.circularRepeat;
        require(repeat.isValid() && repeat.sources.front() == owner.id);
        std::vector<std::size_t> sources;
        for (const auto* list : {&repeat.sources, &repeat.copies})
            for (const auto& id : *list) {
                const auto position = positions.find(id);
                require(position && members.insert(id) && objects[*position].groupPath.empty());
                if (list == &repeat.sources) sources.push_back(*position);
            }
        require(CircularRepeat::vertexCount(objects.picking(sources), repeat.count));
    }
}

}  // namespace zerafin
