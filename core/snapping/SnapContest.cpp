/*
 * Narrows down which distances a search still has to look at, and picks the winners. Held
 * candidates come first, within heldRadius; endHolding() then opens the search for better ones,
 * and beginComparing() looks for rivals as near as the winner. `best` keeps a leader for each
 * choice of axes, and wanted() derives its range from them.
 */
#include "core/snapping/SnapContest.h"

#include <algorithm>
#include <cmath>

namespace zerafin {

namespace {

constexpr double sameDistance = 1e-7;

}  // namespace

void SnapContest::endHolding() {
    const auto leaders = winners();
    isDecided = !leaders.empty() && leaders[0].snappedAxes() == bothAxes;
    round = Round::finding;
}

SnapContest::Range SnapContest::wanted(SnapAxes axes) const {
    if (round == Round::holding) return {0, heldRadius};
    if (round == Round::comparing) {
        if (rivalFound || !(axes & winner->axes)) return {};
        return {winner->distance - sameDistance,
                std::min(winner->distance + sameDistance, captureRadius)};
    }
    // Unless a baseline has come to stand on a line since.
    if (isDecided && !(best[yAxis] && best[yAxis]->isBaselineOnLine())) return {};
    const auto reach = [&](SnapAxes which) {
        const auto& leader = best[which];
        if (!leader) return captureRadius;
        // Less than the range's start at 0, so nothing more is wanted here.
        if (leader->isHeld || leader->isBaselineOnLine()) return -1.0;
        return std::min(leader->distance + sameDistance, captureRadius);
    };
    // One that snaps both axes must be the best of all. The others may win an axis.
    if (axes != bothAxes) return {0, reach(axes)};
    // With leaders at 2 on x and 5 on y, a candidate for both axes must come within 2, while one
    // for y alone may still lie at 5.
    return {0, std::min({reach(xAxis), reach(yAxis), reach(bothAxes)})};
}

SnapContest::Range SnapContest::wantedOnAnyAxes() const {
    const Range x = wanted(xAxis), y = wanted(yAxis);
    return x.to > y.to ? x : y;
}

bool SnapContest::wasMatched(const std::string& key) const {
    return std::any_of(previous.begin(), previous.end(),
                       [&](const SnapMatch& match) { return match.key == key; });
}

bool SnapContest::isAsNearAsWinner(const SnapCandidate& candidate) const {
    return (candidate.axes & winner->axes) &&
           std::abs(candidate.distance - winner->distance) < sameDistance;
}

std::vector<SnapCandidate> SnapContest::winners() const {
    const auto precedes = [&](const SnapCandidate& a, const SnapCandidate& b) {
        const auto order = a.ranking(b, spatially);
        // Keys settle ties, so the result doesn't hang on the order of comparison.
        return order < 0 || (order == 0 && a.key < b.key);
    };
    const std::optional<SnapCandidate>* first = nullptr;
    for (const auto& leader : best)
        if (leader && (!first || precedes(*leader, **first))) first = &leader;
    if (!first) return {};

    std::vector<SnapCandidate> winners{**first};
    // A winner on x whose offset moves y as well counts as both axes and gets no partner.
    const SnapAxes axes = winners[0].snappedAxes();
    if (axes != bothAxes)
        if (const auto& partner = best[bothAxes - axes]) winners.push_back(*partner);
    return winners;
}

void SnapContest::beginComparing(const SnapCandidate& candidate) {
    round = Round::comparing;
    // Must be set before the search below, which compares with it. The winner may itself be among
    // the held ones, hence the check of the keys.
    winner = candidate;
    rivalFound = std::any_of(held.begin(), held.end(), [&](const SnapCandidate& other) {
        return isAsNearAsWinner(other) && other.key != winner->key;
    });
}

}  // namespace zerafin
