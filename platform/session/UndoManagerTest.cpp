/*
 * Exercises the history with steps that register their own reverse, and with empty steps that only
 * claim a size. The first test follows values and names through undo and redo under a limit of
 * three levels, the second one counts what survives a limit in bytes.
 */
#include "platform/session/UndoManager.h"

#include <gtest/gtest.h>

namespace zerafin {
namespace {

struct Counter {
    UndoManager history{3};
    int value = 0;

    void set(int next, const std::string& name) {
        // Undoing calls `set` again, which registers the way back under the same name. The old
        // value is captured before it is overwritten.
        history.registerStep(name, [this, old = value, name] { set(old, name); });
        value = next;
    }
};

TEST(UndoManager, goesBackAndForthUnderTheSameName) {
    Counter counter;
    for (int i = 1; i <= 4; ++i) counter.set(i, "Set " + std::to_string(i));
    counter.history.undo();
    EXPECT_EQ(counter.value, 3);
    EXPECT_EQ(counter.history.undoActionName(), "Set 3");
    EXPECT_EQ(counter.history.redoActionName(), "Set 4");
    counter.history.redo();
    EXPECT_EQ(counter.value, 4);
    // Of four edits the last three are kept, leading from 4 to 3, 2 and 1. The other two calls
    // find nothing.
    for (int i = 0; i < 5; ++i) counter.history.undo();
    EXPECT_EQ(counter.value, 1);  // the first of the four steps was forgotten
    EXPECT_FALSE(counter.history.canUndo());

    counter.set(9, "Other");
    EXPECT_FALSE(counter.history.canRedo());
}

TEST(UndoManager, forgetsOldStepsThatHoldTooMuch) {
    UndoManager history(200, 1000);
    const auto add = [&](std::size_t bytes) {
        history.registerStep(
            std::to_string(bytes), [] {}, bytes);
        int steps = 0;
        // Counts by undoing a copy, which leaves the real history as it was.
        for (UndoManager copy = history; copy.canUndo(); copy.undo()) ++steps;
        return steps;
    };
    EXPECT_EQ(add(500), 1);
    EXPECT_EQ(add(500), 2);
    // 500 + 500 + 1 is 1001 and exceeds 1000, so the oldest step goes and 501 bytes in two steps
    // remain.
    EXPECT_EQ(add(1), 2);
    EXPECT_EQ(add(5000), 1);  // the last edit can always be undone
}

}  // namespace
}  // namespace zerafin
