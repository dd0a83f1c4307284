// The sort for rows and everything else that is ordered by expressions.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

// Keeps the order of equal items. The comparison gives below, equal to or above 0. It may contradict itself, as host
// functions and missing numbers do: the order is then some order, with every item in it once.
template <typename Item, typename Compare>
void ShrSortArray(std::span<Item> items, Compare&& compare) {
    constexpr size_t kRun = 12; // short stretches are sorted in place
    size_t count = items.size();
    for (size_t start = 0; start < count; start += kRun) {
        size_t end = std::min(start + kRun, count);
        for (size_t i = start + 1; i < end; ++i) {
            Item item = std::move(items[i]);
            size_t place = i;
            for (; place > start && compare(item, items[place - 1]) < 0; --place)
                items[place] = std::move(items[place - 1]);
            items[place] = std::move(item);
        }
    }
    if (count <= kRun)
        return;

    std::vector<Item> left;
    left.reserve((count + 1) / 2 + kRun);
    for (size_t width = kRun; width < count; width *= 2) {
        for (size_t start = 0; start + width < count; start += 2 * width) {
            size_t middle = start + width, end = std::min(middle + width, count);
            if (compare(items[middle], items[middle - 1]) >= 0)
                continue; // in order already
            left.assign(std::move_iterator(items.begin() + start), std::move_iterator(items.begin() + middle));
            size_t out = start;
            for (size_t taken = 0; taken < left.size(); ++out) {
                bool takesRight = middle < end && compare(items[middle], left[taken]) < 0;
                items[out] = std::move(takesRight ? items[middle++] : left[taken++]);
            }
        }
    }
}
