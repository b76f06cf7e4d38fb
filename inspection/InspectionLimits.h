/*
 * Holds the budgets of an inspection as plain numbers with defaults, and lists them a second time
 * as JSON fields, so that the process that starts a worker and the worker itself can agree on them
 * through a file.
 */
#pragma once

#include <cstdint>

#include "platform/json/Coding.h"

namespace zerafin {

// The bounds of one inspection run, also handed to its worker as a JSON file.
struct InspectionLimits {
    // 32 << 20 is 33,554,432 bytes, or 32 MiB; a file of exactly this size is still read.
    std::int64_t maximumFileBytes = 32 << 20;
    std::int64_t maximumFiles = 200;
    std::int64_t maximumPages = 100;
    std::int64_t maximumOperations = 100'000;
    std::int64_t maximumResources = 2'000;
    std::int64_t maximumDepth = 16;
    std::int64_t maximumLocations = 12;  // kept for one finding; more are only counted
    std::int64_t maximumDetails = 12;
    double wallSeconds = 12;
    std::uint64_t maximumResidentBytes = 768 << 20;

    // A limit added above must be listed here too, or json::write leaves it out and the worker
    // keeps its default.
    static constexpr auto fields() {
        using L = InspectionLimits;
        return std::tuple{json::field("maximumFileBytes", &L::maximumFileBytes),
                          json::field("maximumFiles", &L::maximumFiles),
                          json::field("maximumPages", &L::maximumPages),
                          json::field("maximumOperations", &L::maximumOperations),
                          json::field("maximumResources", &L::maximumResources),
                          json::field("maximumDepth", &L::maximumDepth),
                          json::field("maximumLocations", &L::maximumLocations),
                          json::field("maximumDetails", &L::maximumDetails),
                          json::field("wallSeconds", &L::wallSeconds),
                          json::field("maximumResidentBytes", &L::maximumResidentBytes)};
    }
};

}  // namespace zerafin
