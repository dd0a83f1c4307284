#include "rf/engine/rows/store/shown_rows.h"

#include <gtest/gtest.h>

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
        EXPECT_EQ(shown.findLayout(*rows.back()) != first, true);
        shown.layout(*rows.back()).placeInLine = 0;
    }
    EXPECT_EQ(&shown.layout(*rows[0]), first);
    EXPECT_EQ(first->placeInLine, 3);
}

} // namespace
