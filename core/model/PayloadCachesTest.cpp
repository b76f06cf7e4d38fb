/*
 * Checks a cache that opens payloads by their bytes and shares the result between equal ones. The
 * first test counts openings to show that many threads share one, that a failure is tried again,
 * and that the value goes once nobody outside holds the bytes. The second fills the cache past its
 * room and counts what is still held.
 */
#include "core/model/PayloadCaches.h"

#include <gtest/gtest.h>

#include <atomic>

#include "platform/base/Parallel.h"

namespace zerafin {

TEST(OpenedPayloads, opensEqualBytesOnceAndClosesThemWithTheLast) {
    using Opened = std::shared_ptr<const Data>;  // keeps the bytes, as documents do
    OpenedPayloads<Opened> payloads(100, [](const Opened& data) { return data->size(); });
    std::atomic<int> openings = 0;
    const auto find = [&](const Data& data) {
        return payloads.find(data, [&](const Data& bytes) -> std::optional<Opened> {
            openings++;
            if (bytes.view() == "damaged") return std::nullopt;
            return std::make_shared<const Data>(bytes);
        });
    };

    std::optional<Data> first(std::string_view("picture")), equal(std::string_view("picture"));
    const std::weak_ptr<const Data> opened = *find(*first);
    // Odd and even calls use two separate Data with equal bytes, so sharing can't come from using
    // one object.
    inParallel(100, 1, [&](std::size_t i) { find(i % 2 ? *first : *equal); });
    EXPECT_EQ(openings, 1);
    first.reset();
    EXPECT_EQ(find(*equal), opened.lock());
    equal.reset();
    // The opened value holds a Data too, and that one must not count as a user of the bytes.
    EXPECT_TRUE(opened.expired());

    const Data damaged(std::string_view("damaged"));
    EXPECT_FALSE(find(damaged) || find(damaged));
    // One opening for the picture and two for the damaged bytes: a failure isn't kept.
    EXPECT_EQ(openings, 3);
}

TEST(OpenedPayloads, keepsAsManyAsThereIsRoomForNow) {
    using Opened = std::shared_ptr<std::size_t>;
    OpenedPayloads<Opened> payloads(1000, [](const Opened& bytes) { return *bytes; });
    std::vector<Data> files;
    for (int i = 0; i < 110; i++) files.emplace_back(std::to_string(i));
    const auto open = [&](const Data& file) {
        return *payloads.find(file, [](const Data&) { return std::make_shared<std::size_t>(10); });
    };
    const auto heldCount = [&] {
        return std::ranges::count_if(files, [&](const Data& file) { return payloads.holds(file); });
    };
    for (const Data& file : files) open(file);
    // Room for 1000 at 10 each is 100 of the 110 files.
    EXPECT_EQ(heldCount(), 100);
    *open(files.back()) = 600;  // as drawing it may do
    open(files.back());
    // The last file now counts 600, which leaves 400 for 40 others: 41 in all.
    EXPECT_EQ(heldCount(), 41);
}

}  // namespace zerafin
