#pragma once

#include <unordered_set>

#include "core/document/NativeDocumentContent.h"
#include "core/model/ObjectChanges.h"

namespace zerafin {

using ColorProfiles = std::unordered_set<Data>;

// The ICC profiles of all colours and artboards, of which a file stores each once.
ColorProfiles colorProfiles(const NativeDocumentContent&);

// Whether a file can hold the profiles, given an earlier version of which that is true.
bool profilesStayWithinLimit(const NativeDocumentContent& before,
                             const NativeDocumentContent& after, const ObjectChanges&);

}  // namespace zerafin
