#pragma once

#include <vector>

#include "platform/path/Segment.h"
#include "platform/path/region/Selection.h"

namespace zerafin::region {

// What the operations need to know of a path.
struct Operand {
    std::span<const PathElement> elements;
    bool isNormalized;  // the result of another operation
};

// The elements of the outline that an operation leaves. Normalising takes the first operand only.
std::vector<PathElement> regionOutline(const Operand&, const Operand&, Operation, FillRule,
                                       PathBudget*);

// The outline of what closed pieces cover together, when all run the same way.
std::vector<PathElement> coveredOutline(std::span<const std::vector<Segment>> pieces, PathBudget*);

}  // namespace zerafin::region
