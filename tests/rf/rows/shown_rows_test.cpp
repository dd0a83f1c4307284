/*
 * Checks two promises of the containers behind the rows on show: a row's layout keeps its address
 * while rows are added, and a row list keeps its order through edits anywhere in it. The second
 * test makes the same random edits to the list and to a plain vector, then compares both after
 * each step.
 */
#include "rf/engine/rows/store/shown_rows.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// The layout pass holds the layout of one row while it comes to others, which may be new.
TEST(ShownRows, LayoutsStayWhereTheyAreWhileRowsCome) {
    RFShownRows shown;
    RFRowStore::Rows& rows = shown.store->rows(RFBufferKind::primary);
    rows.push_back(shown.store->makeRow());
    RFRowLayout* const first = &shown.layout(*rows[0]);
    first->placeInLine = 3;
    for (int count = 1; count < 1000; ++count) {
        rows.push_back(shown.store->makeRow());
        // A row that was just made must not be taken for the owner of the first layout.
        EXPECT_EQ(shown.findLayout(*rows.back()) != first, true);
        shown.layout(*rows.back()).placeInLine = 0;
    }
    EXPECT_EQ(&shown.layout(*rows[0]), first);
    EXPECT_EQ(first->placeInLine, 3);
}

// Long enough for several blocks, some of them full.
TEST(RowList, KeepsTheOrderThroughAnyInsertionAndDeletion) {
    RFRowStore store;
    RFRowList list;
    std::vector<RFRow*> expected;
    // The fixed seed makes a failing step come again in the next run.
    std::mt19937 random(1);
    const auto upTo = [&](size_t end) { return size_t(random() % end); };
    const auto isSame = [&] {
        size_t at = 0;
        while (at < list.size() && list[at] == expected[at])
            ++at;
        return at == list.size();
    };
    while (expected.size() < 4096 * 3)
        list.push_back(expected.emplace_back(store.makeRow()));
    for (int step = 0; step < 2000; ++step) {
        // First it grows by more than a block, then it shrinks.
        const bool isInsertion = upTo(10) < (step < 1000 ? 8u : 2u);
        const size_t at = upTo(3) == 0 ? 0 : upTo(expected.size());
        // One step in twenty takes a range, which may be empty. As at lies below the size, upTo is
        // not asked for a remainder by zero here.
        const size_t count = upTo(20) == 0 ? upTo(expected.size() - at) : 1;
        if (isInsertion && count == 1) {
            RFRow* const row = store.makeRow();
            list.insert(at, row);
            expected.insert(expected.begin() + std::ptrdiff_t(at), row);
        } else if (isInsertion) {
            // The same row stands here up to 500 times, so the list must accept duplicates.
            const std::vector<RFRow*> rows(std::min<size_t>(count, 500), expected[at]);
            list.insert(at, rows);
            expected.insert(expected.begin() + std::ptrdiff_t(at), rows.begin(), rows.end());
        } else if (count == 1) {
            list.erase(at);
            expected.erase(expected.begin() + std::ptrdiff_t(at));
        } else {
            const size_t end = at + std::min<size_t>(count, 300);
            list.erase(at, end);
            expected.erase(expected.begin() + std::ptrdiff_t(at), expected.begin() + std::ptrdiff_t(end));
        }
        // The sizes come first, as isSame reads expected at each index of the list.
        ASSERT_EQ(list.size(), expected.size());
        ASSERT_TRUE(isSame()) << "step " << step;
    }
}

} // namespace
