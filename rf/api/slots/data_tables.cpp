// Slots: rows that come from tables of the host, which fills the report and reads it back.
#include "rf/api/slots/data_tables.h"

#include "rf/api/items.h"
#include "rf/api/slots/adapters.h"
#include "rf/api/slots/interface_id.h"
#include "rf/engine/report/above/data_table.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/host_function.h"

#include <atomic>
#include <bit>

namespace RFRowframeFunctions {
#define RF_SLOTS "include/rowframe/slots/IRowframeFunctions.inc"
#include "rf/api/slots/bodies.inc"
} // namespace RFRowframeFunctions

static_assert(sizeof(IRowframeFunctionsSlots) == 30 * sizeof(void*));

namespace {

constexpr int kBusy = -2, kIsBound = -6;
constexpr RFGuid kFunctionsId = {0xA0BDF675, 0x0B33, 0x491E, {0xB9, 0x87, 0xED, 0x42, 0x8F, 0x74, 0xD2, 0x09}};

constexpr IRowframeFunctionsSlots kSlots = {
#define RF_BODIES RFRowframeFunctions
#define RF_SLOTS "include/rowframe/slots/IRowframeFunctions.inc"
#include "rf/api/slots/table.inc"
};
IRowframeFunctions functions = {&kSlots};
std::atomic<IRFDataTables*> dataTables = nullptr;

template <typename... Arguments>
void tell(RFInstance& instance, auto slot, Arguments... arguments) {
    if (IRFDataTables* tables = dataTables)
        ShrHostFunction(tables->slots->*slot)(tables, arguments...);
    instance.stopIfEnded();
}

int update(RFInstance& instance) {
    if (instance.states.of<RFDataTableLink>().isBound)
        return kIsBound;
    if (!dataTables)
        return RF_FAILED;
    tell(instance, &IRFDataTablesSlots::Update, &functions, rfHandleOf(instance));
    return 0;
}

// The host's table is not told of items that it writes itself during a retrieve.
void itemChanged(RFInstance& instance, int row, int column) {
    if (!instance.isRetrieving)
        tell(instance, &IRFDataTablesSlots::ItemChanged, &instance, row, int16_t(column));
}

void rowFocusChanging(RFInstance& instance, int newRow, int oldRow) {
    tell(instance, &IRFDataTablesSlots::RowFocusChanging, &instance, newRow, oldRow);
}

int retrieve(RFRowframe& report, auto slot, int32_t table, bool RFDataTableLink::*flag) {
    RFInstance& owner = report.rowOwner().instance;
    if (!dataTables)
        return RF_FAILED;
    if (std::exchange(owner.isRetrieving, true))
        return kBusy;
    tell(owner, slot, &functions, rfHandleOf(owner), table);
    owner.isRetrieving = false;
    owner.states.of<RFDataTableLink>(RFDataTableLink{false, false, update, itemChanged, rowFocusChanging}).*flag = true;
    return 0;
}

RFInstance* reportOf(RFInstance* given) {
    const auto number = std::bit_cast<uintptr_t>(given);
    RFInstance* ofHandle = number <= UINT32_MAX ? rfReportOfHandle(RFWindow(number)) : nullptr;
    return ofHandle ? ofHandle : given;
}

// The operation's answer goes to `out`; one below 0 is a failure.
template <typename Operation>
int32_t answers(RFInstance* given, int32_t* out, Operation operation) {
    int32_t answer = 0;
    rfSlotAnswers(reportOf(given), &answer, operation);
    rfPut(out, answer);
    return answer < 0 ? RF_E_FAIL : RF_S_OK;
}

} // namespace

void rfSetDataTables(IRFDataTables* tables) {
    const RFExportedCall call;
    dataTables = tables && tables->slots ? tables : nullptr;
}

int rfDataTableRetrieve(RFRowframe& report, int32_t table, bool isLinked) {
    if (isLinked)
        return retrieve(report, &IRFDataTablesSlots::RetrieveLinked, table, &RFDataTableLink::isLinked);
    return retrieve(report, &IRFDataTablesSlots::Retrieve, table, &RFDataTableLink::isBound);
}

namespace RFSemanticFunctions {

int32_t DataTableRetrieveLinked(RFInstance* instance, int32_t, int32_t table, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return rfDataTableRetrieve(report, table, true); });
}

int32_t DataTableRetrieve(RFInstance* instance, int32_t, int32_t table, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return rfDataTableRetrieve(report, table, false); });
}

} // namespace RFSemanticFunctions

namespace RFRowframeFunctions {

int32_t QueryInterface(const RFGuid* id, void** found) {
    const bool isKnown = rfAsksFor(id, kFunctionsId);
    rfPut(found, isKnown ? &functions : nullptr);
    return isKnown ? RF_S_OK : RF_E_NOINTERFACE;
}

int32_t AddRef() {
    return 1;
}

int32_t Release() {
    return 1;
}

int32_t RowCount(RFInstance* instance, int32_t* count) {
    return answers(instance, count, &RFRowframe::RowCount);
}

int32_t FilteredCount(RFInstance* instance, int32_t* count) {
    return answers(instance, count, &RFRowframe::FilteredCount);
}

int32_t DeletedCount(RFInstance* instance, int32_t* count) {
    return answers(instance, count, &RFRowframe::DeletedCount);
}

int32_t ColumnCount(RFInstance* instance, int32_t* count) {
    return answers(instance, count, [&](RFRowframe& report) { return report.instance.columns->count() - 1; });
}

int32_t InsertRow(RFInstance* instance, int32_t before, int16_t rows, int32_t* row) {
    return answers(instance, row, [&](RFRowframe& report) { return report.InsertRow(before, rows); });
}

int32_t DeleteRow(RFInstance* instance, int32_t row, int16_t rows) {
    return answers(instance, nullptr, [&](RFRowframe& report) { return report.DeleteRow(row, rows); });
}

int32_t IsItemNull(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t original, int16_t* isNull) {
    return answers(instance, nullptr, [&](RFRowframe& report) {
        const auto item = rfReportItem(report, {rows, row, column, original != 0});
        rfPut(isNull, item.isDone() && item.value.isNull() ? -1 : 0);
        return int(item.result);
    });
}

int32_t GetItemText(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t original,
                    char16_t** text) {
    return answers(instance, nullptr, [&](RFRowframe& report) {
        const auto item = rfReportItemText(report, {rows, row, column, original != 0});
        if (item.isDone())
            rfPutOwn(text, rfNewHostText(item.value));
        return int(item.result);
    });
}

int32_t SetItemNumber(RFInstance* instance, int32_t row, int16_t column, int16_t rows, double value) {
    return answers(instance, nullptr, [&](RFRowframe& report) {
        return rfReportSetItem(report, {rows, row, column}, RFValueView::ofNumber(value));
    });
}

int32_t SetItemString(RFInstance* instance, int32_t row, int16_t column, int16_t rows, RFText text) {
    return answers(instance, nullptr, [&](RFRowframe& report) {
        return rfReportSetItemFromText(report, {rows, row, column}, text);
    });
}

int32_t GetItemStatus(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int32_t* status) {
    return answers(instance, status,
                   [&](RFRowframe& report) { return rfGetItemStatus(rfHandleOf(report.instance), row, column, rows); });
}

int32_t SetItemStatus(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t status) {
    return answers(instance, nullptr, [&](RFRowframe& report) {
        return rfSetItemStatus(rfHandleOf(report.instance), row, column, rows, status);
    });
}

int32_t GetColumnType(RFInstance* instance, int16_t column, int32_t* type) {
    return answers(instance, type,
                   [&](RFRowframe& report) { return rfGetColumnType(rfHandleOf(report.instance), column); });
}

int32_t GetColumnNumber(RFInstance* instance, RFText name, int16_t* column) {
    RFExternalFunctions::GetColumnNumber(reportOf(instance), name, column);
    return RF_S_OK;
}

// clang-format off
int32_t Reserved4() { return RF_S_OK; }
int32_t Reserved9() { return RF_S_OK; }
int32_t Reserved10() { return RF_S_OK; }
int32_t Reserved11() { return RF_S_OK; }
int32_t Reserved12() { return RF_S_OK; }
int32_t Reserved13() { return RF_S_OK; }
int32_t Reserved14() { return RF_S_OK; }
int32_t Reserved16() { return RF_S_OK; }
int32_t Reserved17() { return RF_S_OK; }
int32_t Reserved23() { return RF_S_OK; }
int32_t Reserved24() { return RF_S_OK; }
int32_t Reserved25() { return RF_S_OK; }
int32_t Reserved29() { return RF_S_OK; }
// clang-format on

} // namespace RFRowframeFunctions
