// Somebody types while the changes of another copy of the report arrive.
#include "rf/api/assembly.h"
#include "rf/storage/report_file.h"
#include "tests/rf/editing/form.h"

namespace {

// Rows here count from 1 in cell() and at(), but from 0 in the primary buffer, while its columns
// count from 1. Every case edits row 3, whose number is 3, and expects it to be found again
// wherever it has gone.
TEST(ArrivingChanges, LeaveWhatIsTypedInItsRow) {
    constexpr int kIsTaken = 0, kWaits = -1;
    // Captures by copy, because the returned change runs only later in the loop.
    const auto set = [](int row, int column, std::u16string_view text) {
        return [=](RFInstance& laptop) {
            laptop.columns->primary.SetItemKeepOriginal(row, column, RFValueView::ofText(text));
        };
    };
    struct {
        const char* what;
        std::function<void(RFInstance&)> change;
        int result;
        const char* rows;
    } const cases[] = {
        {"a row above goes below", set(0, 2, u"z"), kIsTaken, "2 3 4 1"},
        {"a new row comes above", [](RFInstance& laptop) { laptop.report->InsertRow(1); }, kIsTaken, "null 1 2 3 4"},
        {"a row above goes", [](RFInstance& laptop) { laptop.report->DeleteRow(1); }, kIsTaken, "2 3 4"},
        {"another item of the row", set(2, 3, u"new"), kWaits, "1 2 3 4"},
        {"the item itself", set(2, 2, u"new"), kWaits, "1 2 3 4"},
        {"the row itself goes", [](RFInstance& laptop) { laptop.report->DeleteRow(3); }, kWaits, "1 2 3 4"},
    };
    for (const auto& [what, change, result, rows] : cases) {
        SCOPED_TRACE(what);
        Form form(formOf({{"no", "long", "", "key=yes"}, {"name"}, {"note"}},
                         R"(data(1, "b", "", 2, "c", "", 3, "d", "", 4, "e", "",))"),
                  0, RF_EX_FORM_HABITS);
        // The sort is set before the state is copied. It makes the name "z" in the first row move
        // that row to the end, giving "2 3 4 1".
        form.instance->report->SetSort(u"name a");
        const auto laptop = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*form.instance), nullptr).instance;
        change(*laptop);
        form.click(cell(3, 2));
        form.type(u"dear");
        int count = 0;
        // At this moment "dear" is only in the edit and not yet in the item. A change of another
        // row is taken at once, but one that touches the edited row is put off and leaves the rows
        // as they are.
        EXPECT_EQ(form.instance->report->SetChangeBlob(laptop->report->GetChangeBlob(count)), result);
        form.type(u"est\t");
        EXPECT_EQ(form.rows(), rows);
        // The row is looked up through the cursor, as its position may differ: when row 1 has gone
        // below, number 3 stands in the second row, index 1.
        EXPECT_EQ(form.instance->columns->primary.item(form.at().first - 1, 1).longInteger, 3);
        EXPECT_EQ(ShrToUtf8(form.instance->columns->primary.item(form.at().first - 1, 2).text), "dearest");
    }
}

} // namespace
