#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/snapping/SnapCandidate.h"

namespace zerafin {

// Finds the best candidates of a query while they come in, in three rounds: what snapped in the
// last update, then everything else, then whatever is just as near as a winner. It tells how near a
// candidate must be to change the outcome, so that the others need not be made.
class SnapContest {
  public:
    // As it is seen. What has snapped once is held on to for longer.
    static constexpr double captureRadius = 8, heldRadius = 12;

    struct Range {
        double from = 0, to = -1;
        bool isEmpty() const { return !(from <= to); }
        bool contains(double distance) const { return distance >= from && distance <= to; }
    };

    SnapContest(const std::vector<SnapMatch>& previous, bool spatially)
        : previous(previous), spatially(spatially) {}

    // The distances that count on these axes. Baselines on a line count at any.
    Range wanted(SnapAxes) const;
    Range wantedOnAnyAxes() const;

    // `key` makes the candidate's key, when it is needed.
    template <class Key>
    void enter(SnapCandidate, Key key);

    bool isHolding() const { return round == Round::holding; }
    void endHolding();
    // The best candidate, and the best one for the other axis if it leaves that free.
    std::vector<SnapCandidate> winners() const;
    void beginComparing(const SnapCandidate& winner);
    bool isComparing() const { return round == Round::comparing; }
    bool hasRival() const { return rivalFound; }

  private:
    enum class Round { holding, finding, comparing };

    bool wasMatched(const std::string& key) const;
    bool isAsNearAsWinner(const SnapCandidate&) const;

    const std::vector<SnapMatch>& previous;
    const bool spatially;
    Round round = Round::holding;
    std::vector<SnapCandidate> held;
    bool isDecided = false;                           // one of them holds both axes
    std::optional<SnapCandidate> best[bothAxes + 1];  // by the axes that the drag would snap on
    std::optional<SnapCandidate> winner;              // that the others are compared with
    bool rivalFound = false;
};

template <class Key>
void SnapContest::enter(SnapCandidate candidate, Key key) {
    if (round == Round::comparing) {
        if (!rivalFound && isAsNearAsWinner(candidate)) rivalFound = key() != winner->key;
        return;
    }
    if (round == Round::holding) {
        candidate.key = key();
        if (!wasMatched(candidate.key)) return;
        candidate.isHeld = true;
        held.push_back(candidate);
    }
    auto& leader = best[candidate.snappedAxes()];
    const auto order = leader ? candidate.ranking(*leader, spatially) : std::weak_ordering::less;
    if (order > 0) return;
    if (candidate.key.empty()) candidate.key = key();
    if (order < 0 || candidate.key < leader->key) leader = std::move(candidate);
}

}  // namespace zerafin
