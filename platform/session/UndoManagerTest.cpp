#include "platform/session/UndoManager.h"

#include <gtest/gtest.h>

namespace zerafin {
namespace {

struct Counter {
    UndoManager history{3};
    int value = 0;

    void set(int next, const std::string& name) {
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
    for (int i = 0; i < 5; ++i) counter.history.undo();
    EXPECT_EQ(counter.value, 1);  // the first of the four steps was forgotten
    EXPECT_FALSE(counter.history.canUndo());

    counter.set(9, "Other");
    EXPECT_FALSE(counter.history.canRedo());
}

}  // namespace
}  // namespace zerafin
