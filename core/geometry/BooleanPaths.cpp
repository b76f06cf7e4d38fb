/*
 * Unites, subtracts and divides whole paths through the region operations of Path, within fixed
 * limits on input, work and result. A command first checks its operands, then runs under one
 * shared work budget, and passes its results through the conversion to CompoundPath to prove that
 * they can be edited. Dividing goes further: it builds disjoint pieces path by path, splits them
 * into connected components and sorts these. Failures of these limits and conversions reach the
 * caller as BooleanPathError.
 */
#include "core/geometry/BooleanPaths.h"

#include <algorithm>
#include <tuple>

#include "core/geometry/CompoundPath.h"

namespace zerafin {

namespace {

constexpr std::size_t maximumPaths = 32;
constexpr std::size_t maximumSegments = 2048;
constexpr std::size_t maximumRegions = 256;

const char* describe(BooleanPathError::Reason reason) {
    switch (reason) {
        case BooleanPathError::tooComplex:
            return "Combine at most 32 objects with 2,048 total path segments. Simplify the "
                   "selection first.";
        case BooleanPathError::tooDetailed:
            return "The selected paths are too detailed to combine. Simplify the selection first.";
        case BooleanPathError::divisionTooComplex:
            return "Divide supports at most 256 contours/regions and 10,000 total anchors. "
                   "Simplify the selection; original artwork is unchanged.";
        case BooleanPathError::resultTooComplex:
            return "The result would have more than 256 contours or 10,000 anchors. Simplify the "
                   "selection, or give it fewer dashes; original artwork is unchanged.";
        case BooleanPathError::invalidResult:
            return "The vector operation could not produce a supported editable path. Original "
                   "artwork is unchanged.";
    }
    return "";
}

// Moves and closes don't count, so a rectangle written as one move, three lines and a close has
// three segments.
std::size_t segmentCount(const Path& path) {
    const auto elements = path.elements();
    return std::count_if(elements.begin(), elements.end(), [](const PathElement& element) {
        return element.kind != PathElement::move && element.kind != PathElement::close;
    });
}

// Runs before any region operation, so oversized input costs only a count. As least is 1 or more
// in every call, the callers may then use the first and last path without a check.
void checkOperands(std::span<const Path> paths, std::size_t least) {
    std::size_t segments = 0;
    for (const auto& path : paths) segments += segmentCount(path);
    if (paths.size() < least || paths.size() > maximumPaths || segments > maximumSegments)
        throw BooleanPathError(BooleanPathError::tooComplex);
}

// The converted outline is thrown away; only the exception matters. Empty paths are let through,
// because a conversion without any area is refused although an empty result is legitimate here.
// The reference is to the argument, so a temporary must be copied within the same expression.
const Path& requireConvertible(const Path& path) {
    if (!path.isEmpty()) BooleanPaths::editable(path);
    return path;
}

// Runs the region operations of one command, which may take some five seconds together.
template <class Work>
auto withinWorkLimit(Work work) {
    // One budget serves every operation inside work, so many cheap steps can exhaust it as well as
    // one costly step.
    PathBudget budget(1'000'000'000);
    try {
        return work(&budget);
    } catch (const PathTooComplex&) {
        throw BooleanPathError(BooleanPathError::tooDetailed);
    }
}

using Partition = DividedRegion;  // not connected yet

// After round i the pieces don't overlap and together cover paths 0 to i, each with the indices of
// the paths over it. With a square and then a bar across it, the first round gives the square {0};
// the second gives the square without the bar {0}, their overlap {0, 1} and the bar's ends {1}. A
// piece may still consist of separate areas.
std::vector<Partition> partition(std::span<const Path> paths, PathBudget* budget) {
    std::vector<Partition> partitions;
    for (std::size_t i = 0; i < paths.size(); ++i) {
        Path rest = paths[i].normalized(FillRule::evenOdd, budget);
        std::vector<Partition> next;
        const auto add = [&](Path path, std::vector<std::size_t> contributors) {
            if (path.isEmpty()) return;
            next.push_back({std::move(path), std::move(contributors)});
            // Checked at every addition, so the number of pieces can't grow out of hand before the
            // round ends.
            if (next.size() > maximumRegions)
                throw BooleanPathError(BooleanPathError::divisionTooComplex);
        };
        // Old pieces are cut by the whole new path, while rest shrinks to what no earlier path
        // covers.
        const Path added = rest;
        for (auto& old : partitions) {
            Path inside = old.path.intersection(added, FillRule::evenOdd, budget);
            // A piece that the new path doesn't touch moves on as it is, which saves two
            // subtractions.
            if (inside.isEmpty()) {
                add(std::move(old.path), std::move(old.contributors));
                continue;
            }
            rest = rest.subtracting(old.path, FillRule::evenOdd, budget);
            // Must come before the index is appended: this piece lies outside the new path and
            // takes a copy of the old contributors. Appending i afterwards keeps the list
            // ascending, which frontmostIndex() relies on.
            add(old.path.subtracting(added, FillRule::evenOdd, budget), old.contributors);
            old.contributors.push_back(i);
            add(std::move(inside), std::move(old.contributors));
        }
        add(std::move(rest), {i});
        partitions = std::move(next);
    }
    return partitions;
}

// The limits hold for all regions together.
void checkSize(std::span<const DividedRegion> regions) {
    std::size_t contours = 0, segments = 0;
    for (const auto& region : regions) {
        segments += segmentCount(region.path);
        for (const auto& element : region.path.elements())
            contours += element.kind == PathElement::move;
    }
    if (regions.size() > maximumRegions || contours > CompoundPath::maximumComponents ||
        segments > CompoundPath::maximumVertices)
        throw BooleanPathError(BooleanPathError::divisionTooComplex);
}

// Size and contributors only settle ties between regions that share a frontmost path and a top
// left corner.
auto sortingKey(const DividedRegion& region) {
    const Rect box = region.path.boundingBox();
    return std::tuple(region.frontmostIndex(), box.minY(), box.minX(), box.width, box.height,
                      region.contributors);
}

}  // namespace

BooleanPathError::BooleanPathError(Reason reason)
    : std::runtime_error(describe(reason)), cause(reason) {}

CompoundPath BooleanPaths::editable(const Path& path) {
    CompoundPath::Refusal refusal{};
    if (auto compound = CompoundPath::fromPath(path, &refusal)) return std::move(*compound);
    // The refusal is meaningful only here, after the conversion gave nothing. No area and out of
    // bounds both count as an invalid result.
    const bool isTooComplex = refusal == CompoundPath::Refusal::tooManyContours ||
                              refusal == CompoundPath::Refusal::tooManyVertices;
    throw BooleanPathError(isTooComplex ? BooleanPathError::resultTooComplex
                                        : BooleanPathError::invalidResult);
}

Path BooleanPaths::combine(std::span<const Path> paths, BooleanOperation operation) {
    checkOperands(paths, operation == BooleanOperation::unite ? 1 : 2);
    return withinWorkLimit([&](PathBudget* budget) {
        // Folds the paths from back to front, with even a single path normalized. Every
        // intermediate result must be convertible, so a union can fail halfway even if later paths
        // would have simplified it.
        Path result = requireConvertible(paths[0].normalized(FillRule::evenOdd, budget));
        for (const auto& path : paths.subspan(1))
            result = requireConvertible(operation == BooleanOperation::unite
                                            ? result.united(path, FillRule::evenOdd, budget)
                                            : result.subtracting(path, FillRule::evenOdd, budget));
        return result;
    });
}

std::vector<SubtractedPath> BooleanPaths::subtractFromEach(std::span<const Path> paths) {
    checkOperands(paths, 2);
    return withinWorkLimit([&](PathBudget* budget) {
        const Path cutter = paths.back().normalized(FillRule::evenOdd, budget);
        std::vector<SubtractedPath> results;
        // Stops before the last path, which is the cutter.
        for (std::size_t i = 0; i + 1 < paths.size(); ++i) {
            const Path target = paths[i].normalized(FillRule::evenOdd, budget);
            // Skipped targets leave no entry, so results don't line up with the input and carry
            // their index. A target that is covered completely does get an entry, with an empty
            // path.
            if (!target.intersects(cutter, FillRule::evenOdd, budget)) continue;
            results.push_back(
                {i, requireConvertible(target.subtracting(cutter, FillRule::evenOdd, budget))});
        }
        return results;
    });
}

std::vector<DividedRegion> BooleanPaths::divide(std::span<const Path> paths) {
    checkOperands(paths, 2);
    return withinWorkLimit([&](PathBudget* budget) {
        const auto partitions = partition(paths, budget);
        // Checked before the split into components and again after it, since one piece can fall
        // apart into several regions.
        checkSize(partitions);
        std::vector<DividedRegion> regions;
        for (const auto& partition : partitions)
            for (auto& component : requireConvertible(partition.path).components())
                regions.push_back({requireConvertible(component), partition.contributors});
        checkSize(regions);
        std::stable_sort(regions.begin(), regions.end(), [](const auto& a, const auto& b) {
            return sortingKey(a) < sortingKey(b);
        });
        return regions;
    });
}

}  // namespace zerafin
