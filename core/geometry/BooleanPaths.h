#pragma once

#include <span>
#include <stdexcept>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/path/Path.h"

namespace zerafin {

struct CompoundPath;

enum class BooleanOperation { unite, minusFront };

constexpr std::pair<BooleanOperation, std::string_view> booleanOperationTexts[] = {
    {BooleanOperation::unite, "Unite"},
    {BooleanOperation::minusFront, "Minus"},
};
constexpr const auto& enumTexts(BooleanOperation) {
    return booleanOperationTexts;
}

class BooleanPathError : public std::runtime_error {
  public:
    enum Reason { tooComplex, tooDetailed, divisionTooComplex, resultTooComplex, invalidResult };

    BooleanPathError(Reason);
    Reason reason() const { return cause; }

  private:
    Reason cause;
};

struct DividedRegion {
    Path path;                              // connected, with its holes
    std::vector<std::size_t> contributors;  // the paths that cover it, ascending

    std::size_t frontmostIndex() const { return contributors.back(); }
};

struct SubtractedPath {
    std::size_t targetIndex;
    Path path;  // what remains, possibly nothing
};

// Shapes from whole paths, given back to front and filled by the even-odd rule. Every result that
// is not empty can become a CompoundPath. They throw BooleanPathError.
namespace BooleanPaths {

// A result, or any other path, as an outline to edit.
CompoundPath editable(const Path&);

Path combine(std::span<const Path>, BooleanOperation);
// Cuts the last path out of every other one that it overlaps, and leaves out the rest.
std::vector<SubtractedPath> subtractFromEach(std::span<const Path>);
// The areas that different sets of paths cover, each connected region on its own: by frontmost
// path, then by place.
std::vector<DividedRegion> divide(std::span<const Path>);

}  // namespace BooleanPaths

}  // namespace zerafin
