/*
 * Builds a recovery record for tests from a stored sample's text, with a new random id wherever
 * the caller gives none.
 */
#pragma once

#include "core/document/TestStoredSample.h"
#include "core/document/recovery/RecoveryRecord.h"

namespace zerafin {

inline RecoveryRecord testRecord(const UUID& id = UUID::random(), std::uint64_t generation = 1,
                                 std::string_view title = "Drawing") {
    return {id, generation, 7, title, Data(std::string_view(StoredSample(46).text()))};
}

}  // namespace zerafin
