/*
 * Keeps two stacks of closures and moves between them by running the top one. While a step runs,
 * `state` tells registerStep which stack receives the reverse step; outside of that, a
 * registration is a new edit.
 */
#include "platform/session/UndoManager.h"

#include <utility>

namespace zerafin {

void UndoManager::registerStep(std::string actionName, std::function<void()> step,
                               std::size_t bytes) {
    auto& steps = state == State::undoing ? redoSteps : undoSteps;
    steps.push_back({std::move(actionName), std::move(step), bytes});
    std::size_t held = 0;
    for (const Step& each : steps) held += each.bytes;
    // The total is added up anew each time, and the oldest go first. The size check spares a
    // single step that is too large by itself.
    while (steps.size() > maximumLevels || (steps.size() > 1 && held > maximumBytes)) {
        held -= steps.front().bytes;
        steps.pop_front();
    }
    // While redoing, the remaining redo steps must stay.
    if (state == State::idle) redoSteps.clear();
}

void UndoManager::removeAllActions() {
    undoSteps.clear();
    redoSteps.clear();
}

void UndoManager::run(std::deque<Step>& steps, State next) {
    if (steps.empty() || state != State::idle) return;
    // Moved out and removed before it runs, so that a step which calls removeAllActions doesn't
    // destroy itself.
    const Step step = std::move(steps.back());
    steps.pop_back();
    // Back to idle even when the step throws; otherwise later calls of undo and redo would do
    // nothing.
    struct Running {
        State& state;
        ~Running() { state = State::idle; }
    } running{state};
    state = next;
    step.run();
}

}  // namespace zerafin
