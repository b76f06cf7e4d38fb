#pragma once

#include <cstddef>
#include <deque>
#include <functional>
#include <limits>
#include <string>

namespace zerafin {

// The history of edits. What a step registers while it is undone becomes the step that redoes it,
// and the other way round. For the main thread.
class UndoManager {
  public:
    static constexpr std::size_t unlimited = std::numeric_limits<std::size_t>::max();
    explicit UndoManager(std::size_t maximumLevels = unlimited,
                         std::size_t maximumBytes = unlimited)
        : maximumLevels(maximumLevels), maximumBytes(maximumBytes) {}

    // The oldest steps are forgotten when there are too many or when they hold too much; the last
    // one always stays. A new edit ends what could be redone.
    void registerStep(std::string actionName, std::function<void()> step, std::size_t bytes = 0);
    void undo() { run(undoSteps, State::undoing); }
    void redo() { run(redoSteps, State::redoing); }
    void removeAllActions();

    bool canUndo() const { return !undoSteps.empty(); }
    bool canRedo() const { return !redoSteps.empty(); }
    // For menus; empty when there is nothing to do.
    std::string undoActionName() const { return canUndo() ? undoSteps.back().actionName : ""; }
    std::string redoActionName() const { return canRedo() ? redoSteps.back().actionName : ""; }

  private:
    enum class State { idle, undoing, redoing };
    struct Step {
        std::string actionName;
        std::function<void()> run;
        std::size_t bytes;
    };

    void run(std::deque<Step>& steps, State);

    std::deque<Step> undoSteps, redoSteps;  // the next one last
    std::size_t maximumLevels, maximumBytes;
    State state = State::idle;
};

}  // namespace zerafin
