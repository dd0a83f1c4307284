#include "runtime/sort.h"

#include <gtest/gtest.h>
#include <memory>
#include <numeric>
#include <random>

TEST(Sort, IsStableForAllSizes) {
    std::mt19937 random(3);
    for (int count = 0; count < 300; ++count) {
        std::vector<std::pair<int, int>> items;
        for (int i = 0; i < count; ++i)
            items.emplace_back(int(random() % 20), i);
        auto expected = items;
        std::ranges::stable_sort(expected, {}, &std::pair<int, int>::first);
        ShrSortArray(std::span(items), [](auto& a, auto& b) { return a.first - b.first; });
        ASSERT_EQ(items, expected);
    }
}

TEST(Sort, SurvivesComparisonsThatContradictThemselves) {
    std::mt19937 random(4);
    std::vector<std::unique_ptr<int>> items;
    for (int i = 0; i < 5000; ++i)
        items.push_back(std::make_unique<int>(i));
    ShrSortArray(std::span(items), [&](auto& a, auto& b) { return *a + *b >= 0 ? int(random() % 3) - 1 : 0; });
    std::vector<int> values, all(5000);
    for (auto& item : items)
        values.push_back(*item);
    std::ranges::sort(values);
    std::iota(all.begin(), all.end(), 0);
    EXPECT_EQ(values, all);
}
