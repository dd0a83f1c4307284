/*
 * Checks how single items are read, converted and changed, and how row status follows from that. A
 * change goes through the buffer or the rfTable functions; the buffer keeps the retrieved value
 * beside the new one and marks the row, and setting the row's status later settles or drops those
 * marks. Row numbers differ by layer: RFDataBuffer counts rows from 0, while report methods and
 * the rfTable functions count from 1. Columns count from 1 in both.
 */
#include "rf/engine/rows/store/items.h"
#include "runtime/text/text.h"
#include "tests/rf/rows/report.h"

#include <gtest/gtest.h>

namespace {

constexpr RFFlags<RFColumnFlag> kKey = {RFColumnFlag::updatable, RFColumnFlag::key};

TestReport orders() {
    return TestReport({{u"id", RFValueType::longInteger, kKey},
                       {u"name", RFValueType::string},
                       {u"price", RFValueType::decimal},
                       {u"day", RFValueType::date},
                       {u"stamp", RFValueType::datetime},
                       {u"count", RFValueType::unsignedLong}});
}

} // namespace

TEST(Items, AChangeKeepsWhatWasRetrieved) {
    TestReport report = orders();
    report.add({u"1", u"one"});
    RFDataBuffer& rows = report.table().primary;

    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"two"));
    // The second change must not overwrite the original kept by the first: it stays "one", the
    // retrieved value, and does not become "two".
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"three"));
    EXPECT_EQ(rows.item(0, 2).text, u"three");
    EXPECT_EQ(rows.item(0, 2, true).text, u"one");
    EXPECT_EQ(rows.item(0, 1, true).longInteger, 1) << "an unchanged item is its own original";
    EXPECT_EQ(rows.row(0).status(), RFRowStatus::dataModified);
    EXPECT_FALSE(rows.row(0).flags.has(RFRowFlag::keyChanged));

    // Column 1 carries the key flag, so changing it also marks the row as having a changed key,
    // which the change of the name did not do.
    rows.SetItemKeepOriginal(0, 1, RFValueView::ofLong(2));
    EXPECT_TRUE(rows.row(0).flags.has(RFRowFlag::keyChanged));

    // Making the row unmodified drops the kept originals and clears the flags, so asking for the
    // original now gives the current value.
    rows.setRowStatus(0, RFRowStatus::notModified);
    EXPECT_EQ(rows.item(0, 2, true).text, u"three") << "the update made it the stored value";
    EXPECT_EQ(rows.row(0).flags.word(), 0);
}

TEST(Items, ANewRowHasNoOriginals) {
    TestReport report = orders();
    ASSERT_EQ(report.report().InsertRow(0), 1);
    RFDataBuffer& rows = report.table().primary;
    EXPECT_EQ(rows.row(0).status(), RFRowStatus::isNew);
    // A new row has no retrieved value to keep: the original reads as the current 7, and setting
    // the key column does not count as a key change.
    rows.SetItemKeepOriginal(0, 1, RFValueView::ofLong(7));
    EXPECT_EQ(rows.row(0).status(), RFRowStatus::newModified);
    EXPECT_EQ(rows.item(0, 1, true).longInteger, 7);
    EXPECT_FALSE(rows.row(0).flags.has(RFRowFlag::keyChanged));
    rows.setRowStatus(0, RFRowStatus::notModified);
    EXPECT_EQ(rows.row(0).status(), RFRowStatus::isNew) << "it is still not in the database";
}

TEST(Items, ColumnStatus) {
    TestReport report = orders();
    report.add({u"1", u"one"});
    RFColumnTable& table = report.table();
    EXPECT_EQ(rfTableSetColumnStatus(table, {0, 1, 2}, 1), RFItemResult::done);
    EXPECT_TRUE(rfTableGetColumnStatus(table, {0, 1, 2}).value);
    EXPECT_EQ(rfTableGetRowStatus(table, 0, 1).value, RFRowStatus::dataModified);
    EXPECT_EQ(rfTableSetColumnStatus(table, {0, 1, 1}, 1), RFItemResult::done);
    // The row stays modified as long as one of its columns is marked, here column 1. Once that
    // mark goes too, the row's flags are back to zero. Marks can be set and cleared without
    // touching the value.
    EXPECT_EQ(rfTableSetColumnStatus(table, {0, 1, 2}, 0), RFItemResult::done);
    EXPECT_EQ(rfTableGetRowStatus(table, 0, 1).value, RFRowStatus::dataModified) << "another column is changed";
    EXPECT_EQ(rfTableSetColumnStatus(table, {0, 1, 1}, 0), RFItemResult::done);
    EXPECT_EQ(table.primary.row(0).flags.word(), 0);
    EXPECT_EQ(table.primary.item(0, 1).longInteger, 1);
}

TEST(Items, SettersConvertOrRefuse) {
    struct Case {
        int column;
        RFValueView value;
        std::u16string_view expected; // empty: refused, and the item stays null
    };
    // A whole-number column refuses a real fraction such as 12.9 but takes 0.29 * 100, which is
    // slightly below 29 in floating point. 3e9 is beyond a signed 32-bit long. In the unsigned
    // column -1 wraps to 4294967295, while 5e9 is out of range. Decimals round to the column's
    // scale of 2. Text is not parsed for a decimal, nor is a number turned into text. A date
    // becomes midnight in a datetime column, a time without a date is refused, and a date column
    // drops the time.
    const Case cases[] = {
        {1, RFValueView::ofNumber(12.9), u""},
        {1, RFValueView::ofNumber(0.29 * 100), u"29"},
        {1, RFValueView::ofNumber(3e9), u""},
        {6, RFValueView::ofLong(-1), u"4294967295"},
        {6, RFValueView::ofNumber(-1), u"4294967295"},
        {6, RFValueView::ofNumber(5e9), u""},
        {3, RFValueView::ofNumber(2.345), u"2.35"},
        {3, RFValueView::ofText(u"2"), u""},
        {2, RFValueView::ofText(u"2"), u"2"},
        {2, RFValueView::ofLong(2), u""},
        {5, RFValueView::ofDateTime(RFDateTime::date(2024, 1, 31), RFValueType::date), u"2024-01-31 00:00:00"},
        {5, RFValueView::ofDateTime(RFDateTime::time(10, 20, 30), RFValueType::time), u""},
        {4, RFValueView::ofDateTime(RFDateTime::dateTime(2024, 1, 31, 10, 20, 30)), u"2024-01-31"},
    };
    for (const Case& c : cases) {
        TestReport report = orders();
        report.add({});
        RFItemResult result = rfTableSetItemTyped(report.table(), {0, 1, c.column}, c.value);
        // A null item gives an empty text, so an empty expected value stands for both the refusal
        // and the untouched item.
        EXPECT_EQ(result, c.expected.empty() ? RFItemResult::wrongType : RFItemResult::done);
        EXPECT_EQ(report.table().primary.item(0, c.column).asText(), c.expected);
    }
}

TEST(Items, AnswersSayWhatWasWrong) {
    TestReport report = orders();
    report.add({u"1"});
    RFColumnTable& table = report.table();
    EXPECT_EQ(rfTableIsItemNull(table, {0, 2, 1}).result, RFItemResult::noRow);
    EXPECT_EQ(rfTableIsItemNull(table, {3, 1, 1}).result, RFItemResult::noBuffer);
    // Both the buffer and the column are wrong here; the column is reported, so it takes
    // precedence over the buffer.
    EXPECT_EQ(rfTableIsItemNull(table, {3, 1, 7}).result, RFItemResult::noColumn);
    EXPECT_EQ(rfTableGetItemTyped(table, RFValueType::date, {0, 1, 1}).result, RFItemResult::wrongType);
    EXPECT_EQ(rfTableGetItemTyped(table, RFValueType::number, {0, 1, 3}).result, RFItemResult::isNull);
    EXPECT_EQ(rfTableGetItemTyped(table, RFValueType::number, {0, 1, 1}).value.number, 1);
    EXPECT_EQ(rfTableSetRowStatus(table, 0, 1, 4), RFItemResult::noBuffer);
}

TEST(Items, InitialValues) {
    TestReport report({{u"a", RFValueType::string, {}, u"Fill With Spaces"},
                       {u"b", RFValueType::string, {}, u"EMPTY"},
                       {u"c", RFValueType::longInteger, {}, u"42"},
                       {u"d", RFValueType::date, {}, u"Today"},
                       {u"e", RFValueType::date, {}, u"no date"},
                       {u"f", RFValueType::string},
                       {u"g", RFValueType::number, {}, u"$1,234.50"},
                       {u"h", RFValueType::date, {}, u"12/31/2026"}});
    ASSERT_EQ(report.report().InsertRow(0), 1);
    RFDataBuffer& rows = report.table().primary;
    // Ten spaces for a column length of 11: the filling stops one short of the length.
    EXPECT_EQ(rows.item(0, 1).text, std::u16string(10, u' '));
    EXPECT_FALSE(rows.item(0, 2).isNull());
    EXPECT_EQ(rows.item(0, 3).longInteger, 42);
    EXPECT_TRUE(rows.item(0, 4).dateTime.hasDate() && !rows.item(0, 4).dateTime.hasTime());
    // A text that cannot be read as a date leaves the item null, just like a column without an
    // initial value, whereas "EMPTY" above gives an empty text that is not null.
    EXPECT_TRUE(rows.item(0, 5).isNull());
    EXPECT_TRUE(rows.item(0, 6).isNull());
    EXPECT_EQ(rows.item(0, 7).number, 1234.5);
    EXPECT_EQ(rows.item(0, 8).asText(), u"2026-12-31");
}

TEST(Items, TextsSayOfATimeWhatThereIs) {
    TestReport report({{u"a", RFValueType::datetime}, {u"b", RFValueType::time}});
    report.add({u"2026-12-31 00:00:00", u"00:00:00"});
    report.add({u"2026-12-31 10:20:30", u"10:20:30"});
    report.add({u"2026-12-31 10:20:30.000123", u"10:20:30.5"});
    const auto texts = [&](int row) {
        return ShrToUtf8(rfTableGetItemString(report.table(), {0, row, 1}).value + u" | " +
                         rfTableGetItemString(report.table(), {0, row, 2}).value);
    };
    // A datetime at midnight is shown as a date alone, but a time column still shows 00:00:00. A
    // fraction appears when there is one, filled up to six digits, so .5 becomes .500000.
    EXPECT_EQ(texts(1), "12/31/2026 | 00:00:00");
    EXPECT_EQ(texts(2), "12/31/2026 10:20:30 | 10:20:30");
    EXPECT_EQ(texts(3), "12/31/2026 10:20:30.000123 | 10:20:30.500000");
}

TEST(Items, ColumnsComeAndGoUnderTheRows) {
    TestReport report = orders();
    report.add({u"1", u"one", u"1.50"});
    report.table().primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"two"));
    RFColumnDef added;
    added.type = RFValueType::string;
    report.table().columns.push_back(std::move(added));
    // Columns are indexed by their number, so the one added after the first six is column 7. A
    // deleted column keeps its place, and the numbers after it do not shift.
    report.table().columns[3].type = RFValueType::none; // deleted
    // Has to follow a change to the column list, before the rows are used again. Kept values and
    // originals survive it, and the deleted column reads as null although it held 1.50.
    report.table().columnsChanged();
    report.table().primary.SetItem(0, 7, RFValueView::ofText(u"new"));
    EXPECT_EQ(report.table().primary.item(0, 2).text, u"two");
    EXPECT_EQ(report.table().primary.item(0, 2, true).text, u"one");
    EXPECT_TRUE(report.table().primary.item(0, 3).isNull());
    EXPECT_EQ(report.table().primary.item(0, 7).text, u"new");
}
