/*
 * Checks the operations that add, remove, move and share whole rows, and what they do to ids,
 * status and the current row. Rows pass between a primary and a deleted buffer, which may belong
 * to one report or to two, and several reports can work on one shared row store. Callers number
 * rows from 1, with 0 standing for the end or the current row, while the buffers count from 0.
 * Refusals come back as negative numbers.
 */
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/required_item.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/text/text.h"
#include "tests/rf/rows/report.h"

#include <gtest/gtest.h>

namespace {

struct Numbers : TestReport {
    explicit Numbers(int count) : TestReport({{u"n", RFValueType::longInteger}}) {
        for (int i = 1; i <= count; i++)
            add({ShrIntegerText(i)});
    }
    std::u16string rows(RFBufferKind kind = RFBufferKind::primary) { return column(1, kind); }
};

constexpr int kPrimary = 0, kDeleted = 1;

} // namespace

TEST(RowOperations, InsertAndDeleteKeepTheCurrentRow) {
    Numbers numbers(3);
    RFRowframe& report = numbers.report();
    EXPECT_EQ(rfSetCurrentItem(report, 2, 0), 0);
    EXPECT_EQ(report.InsertRow(1), 1);
    EXPECT_EQ(report.InsertRow(0), 5);
    EXPECT_EQ(numbers.rows(), u"-,1,2,3,-");
    // Counted from 0. The current row was the second, and the row inserted before it pushes it to
    // index 2, so it still holds the value 2.
    EXPECT_EQ(numbers.table().currentRow, 2);

    EXPECT_EQ(report.DeleteRow(1), 1);
    EXPECT_EQ(numbers.table().currentRow, 1);
    EXPECT_EQ(report.DeleteRow(0), 1) << "the current row";
    EXPECT_EQ(numbers.rows(), u"1,3,-");
    EXPECT_EQ(numbers.rows(RFBufferKind::deleted), u"2") << "the new row is not kept";
    EXPECT_EQ(report.DeleteRow(4), -1);
    // Deleting out of the deleted buffer is refused.
    EXPECT_EQ(report.DeleteRow(1, kDeleted), -5);
}

TEST(RowOperations, MovesWithinABuffer) {
    struct Case {
        int first, last, before;
        std::u16string_view expected;
    };
    // The target is a row number from before the move. Moving 3 to 5 before any of 3 to 6 changes
    // nothing, as 6 is already the row after them; 7 is past the end and puts them last. A last
    // row of 99 is cut to the end of the buffer.
    const Case cases[] = {
        {3, 5, 4, u"1,2,3,4,5,6"}, {3, 5, 3, u"1,2,3,4,5,6"}, {3, 5, 5, u"1,2,3,4,5,6"},  {3, 5, 6, u"1,2,3,4,5,6"},
        {3, 5, 7, u"1,2,6,3,4,5"}, {3, 5, 1, u"3,4,5,1,2,6"}, {5, 99, 2, u"1,5,6,2,3,4"}, {1, 2, 99, u"3,4,5,6,1,2"},
    };
    for (const Case& c : cases) {
        Numbers report(6);
        EXPECT_EQ(report.report().MoveRows(c.first, c.last, kPrimary, report.instance, c.before, kPrimary), 0);
        EXPECT_EQ(report.rows(), c.expected) << c.first << "-" << c.last << " before " << c.before;
    }
    Numbers report(4);
    EXPECT_EQ(report.report().copyRows(2, 3, kPrimary, report.instance, 3, kPrimary), 0);
    EXPECT_EQ(report.rows(), u"1,2,2,3,3,4");
}

TEST(RowOperations, MovesBetweenBuffersAndReports) {
    Numbers source(4), target(1);
    RFRowframe& report = source.report();
    int id = source.table().primary.row(1).id;
    EXPECT_EQ(report.MoveRows(2, 2, kPrimary, source.instance, 1, kDeleted), 0);
    // Moving an unchanged row to the deleted buffer marks it as excluded; moving it back clears
    // the mark and keeps its id.
    EXPECT_TRUE(source.table().deleted.row(0).flags.has(RFRowFlag::excluded));
    EXPECT_EQ(report.MoveRows(1, 1, kDeleted, source.instance, 1, kPrimary), 0);
    EXPECT_EQ(source.rows(), u"2,1,3,4");
    EXPECT_EQ(source.table().primary.row(0).id, id);
    EXPECT_EQ(source.table().primary.row(0).flags.word(), 0);

    EXPECT_EQ(report.MoveRows(1, 2, kPrimary, target.instance, 99, kPrimary), 0);
    EXPECT_EQ(source.rows(), u"3,4");
    EXPECT_EQ(target.rows(), u"1,2,1");
    // In another report the moved rows count as new ones with data, whatever their status was
    // before.
    EXPECT_EQ(target.table().primary.row(1).status(), RFRowStatus::newModified);

    TestReport other({{u"s", RFValueType::string}});
    // The column types do not match, so the move is refused and the source keeps its rows.
    EXPECT_EQ(report.MoveRows(1, 1, kPrimary, other.instance, 1, kPrimary), -5);
    // Discarded rows are gone for good: they do not pass through the deleted buffer.
    EXPECT_EQ(report.DiscardRows(2, 99), 0);
    EXPECT_EQ(source.rows(), u"3");
    EXPECT_EQ(source.table().deleted.rowCount(), 0);
}

TEST(RowOperations, RowIds) {
    Numbers numbers(3);
    RFRowframe& report = numbers.report();
    EXPECT_EQ(report.GetRowIdFromRow(3, kPrimary), 3);
    EXPECT_EQ(report.GetRowIdFromRow(4, kPrimary), -1);
    EXPECT_EQ(report.GetRowIdFromRow(1, 3), -5);
    report.DeleteRow(1);
    EXPECT_EQ(report.GetRowFromRowId(3, kPrimary), 2);
    // The answer is 0 when the id exists but in another buffer, and -1 for id 4, which was not
    // given to any of the three rows.
    EXPECT_EQ(report.GetRowFromRowId(1, kPrimary), 0);
    EXPECT_EQ(report.GetRowFromRowId(1, kDeleted), 1);
    EXPECT_EQ(report.GetRowFromRowId(4, kPrimary), -1);
    report.resetRows();
    numbers.add({u"9"});
    EXPECT_EQ(report.GetRowIdFromRow(1, kPrimary), 1);
}

TEST(RowOperations, ReportsShareRows) {
    Numbers owner(3);
    auto first = std::make_unique<Numbers>(1), second = std::make_unique<Numbers>(2);
    EXPECT_EQ(owner.report().ShareData(owner.instance), -5);
    EXPECT_EQ(owner.report().ShareData(first->instance), 0);
    EXPECT_EQ(owner.report().ShareData(second->instance), 0);
    second->report().InsertRow(1);
    first->table().primary.SetItemKeepOriginal(0, 1, RFValueView::ofLong(7));
    EXPECT_EQ(owner.rows(), u"7,1,2,3");

    // Each lays the rows out for itself, and keeps doing so when another leaves.
    owner.table().primary.layout(2).height = 10;
    first->table().primary.layout(2).height = 20;
    second->table().primary.layout(2).height = 30;
    // Leaving gives the report an empty store of its own, not a copy. The others keep their rows
    // and their own layout heights, even though the list of sharing reports has become shorter.
    EXPECT_EQ(first->report().ShareDataOff(), 0);
    EXPECT_EQ(first->rows(), u"");
    EXPECT_EQ(owner.table().primary.layout(2).height, 10);
    EXPECT_EQ(second->table().primary.layout(2).height, 30);
    EXPECT_EQ(owner.table().rows().reports().back(), &second->table());

    first.reset();
    // When the owner stops sharing, it keeps the rows and the remaining report is left empty.
    EXPECT_EQ(owner.report().ShareDataOff(), 0);
    EXPECT_EQ(second->rows(), u"");
    EXPECT_EQ(owner.rows(), u"7,1,2,3");
}

TEST(RowOperations, TheOwnerOfSharedRowsGoesFirst) {
    auto owner = std::make_unique<Numbers>(3);
    Numbers first(0), second(0);
    owner->report().ShareData(first.instance);
    owner->report().ShareData(second.instance);
    owner.reset();
    EXPECT_EQ(first.rows(), u"");
    // After the owner has gone, the two must not go on sharing with each other: a row inserted in
    // one does not appear in the other.
    second.report().InsertRow(0);
    EXPECT_EQ(first.rows(), u"");
    EXPECT_EQ(second.rows(), u"-");
}

TEST(RowOperations, NothingMovesDuringAPass) {
    Numbers report(3);
    {
        // While the pass is alive, changes to the rows are refused and resetRows does nothing. The
        // braces end it before the last check.
        RFRowPass pass(report.table());
        EXPECT_EQ(report.report().InsertRow(0), -1);
        EXPECT_EQ(report.report().DeleteRow(1), -1);
        EXPECT_EQ(report.report().DiscardRows(1, 1), -5);
        EXPECT_EQ(report.report().ApplyFilter(), -1);
        report.report().resetRows();
    }
    EXPECT_EQ(report.rows(), u"1,2,3");
}

TEST(RowOperations, AnUpdateSettlesTheRows) {
    Numbers numbers(3);
    RFRowframe& report = numbers.report();
    report.InsertRow(0);
    report.InsertRow(0);
    numbers.table().primary.SetItemKeepOriginal(4, 1, RFValueView::ofLong(5));
    numbers.table().primary.SetItemKeepOriginal(0, 1, RFValueView::ofLong(6));
    report.DeleteRow(2);
    // The rows are now 6, 3, an untouched new row and 5. The changed ones count as written, so
    // their values become the originals, and the deleted row is forgotten. The untouched new row
    // keeps its status and is the one row still flagged.
    report.ResetUpdate();
    EXPECT_EQ(report.DeletedCount(), 0);
    EXPECT_EQ(numbers.table().primary.item(0, 1, true).longInteger, 6);
    EXPECT_EQ(numbers.table().primary.row(2).status(), RFRowStatus::isNew) << "untouched new rows are not written";
    EXPECT_EQ(numbers.table().primary.CountFlaggedRows(), 1);
}
