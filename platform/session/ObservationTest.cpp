/*
 * Checks when watches fire, through a model that owns two observed properties. Each test tracks
 * some reads, changes the model through its setters and looks at what the callbacks left behind.
 * The returned watches are kept in variables, as a dropped one would hear nothing.
 */
#include "platform/session/Observation.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

namespace zerafin {
namespace {

class Model {
    Observation observation;

  public:
    Observed<int, Model> count{observation};
    Observed<std::string, Model> name{observation};

    void setCount(int value) { count = value; }
    void extendName() { name.edit() += "!"; }
    template <class Body>
    void batch(Body body) {
        observation.batch(body);
    }
    auto track(std::function<void()> body, std::function<void()> changed) {
        return observation.track(body, std::move(changed));
    }
};

TEST(Observation, tellsOnceOfTheFirstChangeOfWhatWasRead) {
    Model model;
    std::string heard;
    const auto readsCount =
        model.track([&] { model.count(); }, [&] { heard += "c" + std::to_string(model.count()); });
    const auto readsBoth = model.track([&] { model.count(), model.name(); }, [&] { heard += "b"; });
    model.setCount(0);
    EXPECT_EQ(heard, "");  // an equal value
    // Only the second watch has read the name. It also stands in the list of the count, but its
    // callback is spent, so the next change there adds no second "b".
    model.extendName();
    EXPECT_EQ(heard, "b");
    // The callback runs before 5 is stored and so still reads 0.
    model.setCount(5);
    EXPECT_EQ(heard, "bc0");  // before the change
    model.setCount(6);
    EXPECT_EQ(heard, "bc0");
}

TEST(Observation, endsWithItsWatch) {
    Model model;
    auto watch = model.track([&] { model.count(); }, [] { FAIL(); });
    // This was the last owner, so the entry in the list has expired and FAIL isn't reached.
    watch.reset();
    model.setCount(1);
}

TEST(Observation, announcesABatchAtItsEndEvenWhenItFails) {
    Model model;
    int heard = 0;
    const auto watch = model.track([&] { model.count(); }, [&] { ++heard; });
    // The inner batch lowers the depth from 2 to 1 and announces nothing. Both changes are one
    // entry in the pending set, which the outer batch announces while the exception passes
    // through: `heard` is 1, not 2.
    EXPECT_THROW(model.batch([&] {
        model.batch([&] { model.setCount(1); });
        model.setCount(2);
        EXPECT_EQ(heard, 0);
        throw std::runtime_error("");
    }),
                 std::runtime_error);
    EXPECT_EQ(heard, 1);
}

}  // namespace
}  // namespace zerafin
