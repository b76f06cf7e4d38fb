#pragma once

#include <map>
#include <set>
#include <string>

#include "inspection/FileReport.h"

namespace zerafin {

// Which features of a document the import could keep. The names are those of the inspector's
// findings.
struct ImportCoverage {
    std::map<std::string, bool> features;  // whether every use of it was kept
    std::set<std::string> supported;       // at least one use was

    void add(const std::map<std::string, bool>& pageFeatures,
             const std::set<std::string>& pageSupported);
    // Not every use of these was looked at.
    void excludeUnseen(const std::vector<Finding>&);
    // Replaces what the inspection could only guess.
    void update(FileReport&) const;
};

}  // namespace zerafin
