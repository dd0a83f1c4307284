#include "rf/control/messages.h"

#include "rf/api/columns.h"
#include "rf/control/current_item.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/table.h"
#include "rf/engine/objects/column.h"

#include <algorithm>
#include <bit>

namespace {

using Operation = int64_t (*)(RFRowframe&, int64_t first, int64_t second);

// Texts come as addresses.
std::u16string_view textAt(int64_t address) {
    const auto* text = std::bit_cast<const char16_t*>(address);
    return text ? std::u16string_view(text) : std::u16string_view();
}

int toInt(int64_t number) {
    return int(std::clamp<int64_t>(number, INT32_MIN, INT32_MAX));
}

// Moves by rows and stays inside them.
int64_t goToRow(RFRowframe& report, int64_t row) {
    const int last = report.RowCount();
    return last == 0 ? -1 : rfSetCurrentItem(report, int(std::clamp<int64_t>(row, 1, last)), rfCurrentColumn(report));
}

int64_t modifiedCount(RFRowframe& report, int64_t, int64_t) {
    const RFColumnTable& table = *report.instance.columns;
    int64_t count = 0;
    for (const RFDataBuffer* rows : {&table.primary, static_cast<const RFDataBuffer*>(&table.filtered)})
        for (int row = 0; row < rows->rowCount(); ++row)
            count += rows->row(row).isModified();
    return count;
}

int64_t shownColumnCount(RFRowframe& report, int64_t, int64_t) {
    return std::ranges::count_if(report.instance.columns->columns,
                                 [](const RFColumnDef& column) { return column.object != nullptr; });
}

int64_t borderStyle(RFRowframe& report, int64_t column, int64_t) {
    const RFColumnTable& table = *report.instance.columns;
    if (!table.isColumn(toInt(column)))
        return -2;
    const RFColumnGob* object = table.columns[size_t(column)].object;
    return object ? object->GetBorderStyle(report.instance) : -4;
}

// A transaction is about to end that the report may use.
int64_t forgetTransaction(RFRowframe& report, int64_t, int64_t transaction) {
    if (report.table->connection.transaction == std::bit_cast<CVTransaction*>(transaction))
        report.SetTransaction(nullptr);
    return 0;
}

struct Message {
    uint32_t number;
    Operation run;
};

// In the order of their numbers.
constexpr Message kMessages[] = {
    {1303,
     [](RFRowframe& r, int64_t shows, int64_t asks) -> int64_t { return r.Print(shows & 1, asks != 0) ? 1 : -1; }},
    {1304, [](RFRowframe& r, int64_t, int64_t keepsStatus) -> int64_t { return r.Update(keepsStatus == 0); }},
    {1306, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return r.Retrieve(); }},
    {1307, [](RFRowframe& r, int64_t, int64_t row) -> int64_t { return r.DeleteRow(toInt(row)); }},
    {1308, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return r.Sort(); }},
    {1309, [](RFRowframe& r, int64_t, int64_t text) -> int64_t { return r.SetSort(textAt(text)); }},
    {1310, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return r.ApplyFilter(); }},
    {1311, [](RFRowframe& r, int64_t, int64_t text) -> int64_t { return r.SetFilter(textAt(text)); }},
    {1312, [](RFRowframe& r, int64_t, int64_t before) -> int64_t { return r.InsertRow(toInt(before)); }},
    {1313, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return rfCurrentRow(r); }},
    {1314, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return rfCurrentColumn(r); }},
    {1315, [](RFRowframe& r, int64_t, int64_t row) -> int64_t { return goToRow(r, row); }},
    {1316, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return goToRow(r, rfCurrentRow(r) + 1); }},
    {1317, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return goToRow(r, rfCurrentRow(r) - 1); }},
    {1320, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return r.RowCount(); }},
    {1321, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return r.DeletedCount(); }},
    {1322, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return r.FilteredCount(); }},
    {1323, modifiedCount},
    {1329, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return r.ResetRows(), 1; }},
    {1330,
     [](RFRowframe& r, int64_t column, int64_t o) -> int64_t { return rfSetTabOrder(r, toInt(column), toInt(o)); }},
    {1333, [](RFRowframe& r, int64_t on, int64_t row) -> int64_t { return rfSelectRow(r, toInt(row), on != 0); }},
    {1334, [](RFRowframe& r, int64_t, int64_t after) -> int64_t { return rfNextSelectedRow(r, toInt(after)); }},
    {1337, [](RFRowframe& r, int64_t, int64_t row) -> int64_t { return rfIsRowSelected(r, toInt(row)); }},
    {1341, [](RFRowframe& r, int64_t, int64_t text) -> int64_t { return r.SetSQLSelect(textAt(text)); }},
    {1342, [](RFRowframe& r, int64_t, int64_t row) -> int64_t { return r.ReselectRow(toInt(row)); }},
    {1343, borderStyle},
    {1344,
     [](RFRowframe& r, int64_t column, int64_t s) -> int64_t { return rfSetBorderStyle(r, toInt(column), toInt(s)); }},
    {1350, forgetTransaction},
    {1351, [](RFRowframe& r, int64_t, int64_t) -> int64_t { return r.PrintCancel(); }},
    {1357, shownColumnCount},
};

} // namespace

std::optional<int64_t> rfHandleMessage(RFRowframe& report, uint32_t message, int64_t first, int64_t second) {
    const auto found = std::ranges::lower_bound(kMessages, message, {}, &Message::number);
    if (found == std::end(kMessages) || found->number != message)
        return std::nullopt;
    return found->run(report, first, second);
}
