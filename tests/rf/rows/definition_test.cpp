// What a definition asks of the rows.
#include "rf/api/assembly.h"
#include "rf/engine/render/paint/items/repeated_values.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/required_item.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

namespace {

// Uses the compiler's error text as the failure message, then makes the report quiet so that its
// own messages do not reach the message handler.
std::unique_ptr<RFInstance> compile(std::u16string_view text) {
    std::u16string error;
    auto instance = rfCompile(text, error);
    EXPECT_TRUE(instance) << ShrToUtf8(error);
    instance->isQuiet = true;
    return instance;
}

// Compiling does not run the filter or the sort: the six rows stay in data order until a test
// applies them. The fourth row, with a null city and n = 0, is the one the filter drops and the
// required city stops at.
constexpr std::u16string_view kSales = uR"-(release 25;
rowframe(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)
table(column=(type=char(10) updatewhereclause=yes name=region dbname="region")
      column=(type=char(10) update=yes updatewhereclause=yes name=city dbname="city")
      column=(type=long name=n dbname="n")
      sort="region A n A " filter="n > 0")
group(level=1 by=("region") header.height=0 trailer.height=0)
column(band=detail id=1 x="0" y="0" width="50" height="20" name=region)
column(band=detail id=2 x="50" y="0" width="50" height="20" name=city edit.required=yes)
compute(band=detail x="100" y="0" width="50" height="20" name=half expression="int(n / 2)")
sparse(names="region~thalf~tcity")
data("b", "y", 3, "a", "x", 2, "a", "x", 3, "a", null, 0, "a", "z", 4, "b", "x", 6))-";

} // namespace

TEST(DefinedRows, FilterAndSort) {
    auto instance = compile(kSales);
    RFRowframe& report = *instance->report;
    EXPECT_EQ(report.ApplyFilter(), 1);
    EXPECT_EQ(report.Sort(), 1);
    std::u16string rows;
    for (int row = 0; row < report.RowCount(); row++)
        rows += instance->columns->primary.item(row, 1).asText() + instance->columns->primary.item(row, 3).asText();
    EXPECT_EQ(rows, u"a2a3a4b3b6");
}

TEST(DefinedRows, ConditionsSeeTheRowsInOrder) {
    struct Case {
        std::u16string filter, sort, expected;
    };
    // In data order n is 3, 9, 1, 7, 5, 8, 2, so the filter must look at sorted rows. Descending,
    // the first three are 9, 8, 7. Ascending, the running sum goes 1, 3, 6, 11 and passes 10 at
    // the fourth row. Against the row before, 5 > 3 + 1 and 7 > 5 + 1 hold, but 8 > 7 + 1 does
    // not. The last case compares with the largest n of the row's own region.
    const Case cases[] = {
        {u"getrow() <= 3", u"n d", u"987"},
        {u"cumulativesum(n) <= 10", u"n a", u"123"},
        {u"n > n[-1] + 1", u"n a", u"57"},
        {u"n = max(n for group 1)", u"region a n a", u"859"},
    };
    for (const Case& c : cases) {
        auto instance = compile(uR"-(release 25; rowframe() detail(height=20)
table(column=(type=char(10) name=region dbname="region") column=(type=long name=n dbname="n") filter=")-" +
                                c.filter + uR"-(" sort=")-" + c.sort + uR"-(")
group(level=1 by=("region") header.height=0 trailer.height=0)
data("a", 3, "c", 9, "a", 1, "c", 7, "b", 5, "a", 8, "b", 2))-");
        instance->report->InitRuntime();
        std::u16string rows;
        for (int row = 0; row < instance->report->RowCount(); row++)
            rows += instance->columns->primary.item(row, 2).asText();
        EXPECT_EQ(rows, c.expected) << ShrToUtf8(c.filter);
    }
}

TEST(DefinedRows, RepeatedValuesAreShownOnce) {
    auto instance = compile(kSales);
    instance->report->ApplyFilter();
    instance->report->Sort();
    std::string shown;
    RFRepeatedValues repeated(*instance);
    for (int row = 0; row < 5; row++) {
        repeated.moveTo(row);
        for (std::u16string_view name : {u"region", u"half", u"city"}) {
            const RFGob* object = instance->report->FindObjectByName(name);
            shown += repeated.hides(*object) ? '-' : 'x';
        }
        shown += ' ';
    }
    // As region, half and city the sorted rows are a/1/x, a/1/x, a/2/z, b/1/y and b/3/x. A dash
    // marks a value equal to the one in the row before, so the first row shows everything.
    EXPECT_EQ(shown, "xxx --- -xx xxx -xx ");
}

TEST(DefinedRows, RequiredItemsThatAreEmpty) {
    auto instance = compile(kSales);
    RFRowframe& report = *instance->report;
    auto found = report.FindRequired(0, 1, 0, false);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->row, 4);
    EXPECT_EQ(found->columnName, u"city");
    // The search starts at the given row and column. City is column 2, so starting at column 3 of
    // row 4 passes its null, and rows 5 and 6 have a city.
    EXPECT_FALSE(report.FindRequired(0, 4, 3, false));
    EXPECT_FALSE(report.FindRequired(0, 1, 0, true)) << "nobody changed the row";
    report.InsertRow(1);
    EXPECT_EQ(report.FindRequired(0, 1, 0, false)->row, 1);
}

TEST(DefinedRows, PendingFilter) {
    auto instance = compile(kSales);
    RFRowframe& report = *instance->report;
    report.SetFilter(u"n > 3");
    // Sets aside the filter as it stands now, so the next SetFilter does not replace it. First n =
    // 0 leaves one row, then the pending n > 3 brings back the rows with 4 and 6.
    report.SetFilterPending();
    report.SetFilter(u"n = 0");
    report.ApplyFilter();
    EXPECT_EQ(report.RowCount(), 1);
    report.ApplyPendingFilter();
    EXPECT_EQ(report.RowCount(), 2);
}
