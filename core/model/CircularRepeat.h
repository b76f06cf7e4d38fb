#pragma once

#include <algorithm>
#include <tuple>

#include "platform/base/Geometry.h"
#include "platform/base/IDSet.h"
#include "platform/base/RecordList.h"
#include "platform/base/SharedList.h"
#include "platform/base/UUID.h"
#include "platform/json/Coding.h"

namespace zerafin {

struct DrawingObject;

// Copies of some objects spread around a centre. It is stored on the first source alone.
struct CircularRepeat {
    Point center;
    int count = 2;       // positions; the sources stand at position 0
    double sweep = 360;  // degrees
    bool keepUpright = false;
    SharedList<UUID> sources;
    // Number n is a copy of source n mod sources.size(), position by position.
    SharedList<UUID> copies;

    static constexpr auto fields() {
        return std::tuple{json::field("center", &CircularRepeat::center),
                          json::field("count", &CircularRepeat::count),
                          json::field("sweep", &CircularRepeat::sweep),
                          json::field("keepUpright", &CircularRepeat::keepUpright),
                          json::field("sources", &CircularRepeat::sources),
                          json::field("copies", &CircularRepeat::copies)};
    }

    // Sources and copies.
    IDSet members() const { return IDSet(sources.vector()).united(copies.vector()); }
    // Whether test(const UUID&) holds for one of them.
    template <class Test>
    bool anyMember(Test test) const {
        return std::any_of(sources.begin(), sources.end(), test) ||
               std::any_of(copies.begin(), copies.end(), test);
    }

    // Of a position, in degrees. A full circle doesn't come back to its first one.
    double angle(int position) const;
    bool isValid() const;
    // Whether so many positions of these objects stay within the limit on points.
    static bool vertexCount(const RecordList<DrawingObject>& sources, int count);

    // The objects with the copies of every repeat made anew from their sources. Without a repeat
    // the list comes back as it is.
    //
    // Moving all members takes the centre along, and editing a copy edits its source. A repeat that
    // lost a member is dissolved. Throws NativeDocumentError::invalidContent for one that breaks
    // the limits.
    static RecordList<DrawingObject> generateCopies(const RecordList<DrawingObject>& objects,
                                                    const RecordList<DrawingObject>& before,
                                                    const IDSet& selection);

    bool operator==(const CircularRepeat&) const = default;
};

// Throws NativeDocumentError::invalidContent unless every repeat is valid, lies on its first source
// and names existing objects that belong to it alone and to no group.
void validateCircularRepeats(const RecordList<DrawingObject>&);

}  // namespace zerafin
