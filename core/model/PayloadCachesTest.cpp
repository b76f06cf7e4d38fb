#include "core/model/PayloadCaches.h"

#include <gtest/gtest.h>

#include <atomic>

#include "platform/base/Parallel.h"

namespace zerafin {

TEST(OpenedPayloads, opensEqualBytesOnceAndClosesThemWithTheLast) {
    using Opened = std::shared_ptr<const Data>;  // keeps the bytes, as documents do
    OpenedPayloads<Opened> payloads(100);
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
    inParallel(100, 1, [&](std::size_t i) { find(i % 2 ? *first : *equal); });
    EXPECT_EQ(openings, 1);
    first.reset();
    EXPECT_EQ(find(*equal), opened.lock());
    equal.reset();
    EXPECT_TRUE(opened.expired());

    const Data damaged(std::string_view("damaged"));
    EXPECT_FALSE(find(damaged) || find(damaged));
    EXPECT_EQ(openings, 3);
}

}  // namespace zerafin
