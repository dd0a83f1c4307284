// Exported functions: rows, and which of them are shown in which order.
#include "include/rowframe/dialogs.h"
#include "rf/api/entry.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/crosstab/crosstab_report.h"
#include "rf/data/patience.h"
#include "rf/data/refused_row.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/rows/operations/required_item.h"
#include "rf/engine/rows/operations/search.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/operations/sql_habits.h"
#include "rf/engine/rows/store/items.h"
#include "rf/engine/rows/totals/group_order.h"
#include "rf/gen/pages/select_page.h"
#include "rf/graph/report/graph_object.h"
#include "rf/output/bands/people_order.h"

#include <algorithm>
#include <bit>

namespace {

int32_t compareRows(RFInstance* instance, int32_t row, int32_t otherRow, auto compare) {
    return rfWithReport<int32_t>(instance, 0, [&](RFRowframe& report) {
        const RFDataRows dataRows(report.instance);
        const RFDataBuffer& rows = report.instance.columns->primary;
        const bool areRows = rows.isRowNumber(row) && rows.isRowNumber(otherRow);
        return areRows ? compare(report.instance, row - 1, otherRow - 1) : 0;
    });
}

RFValueView rankedValue(int kind, const void* value) {
    const auto moment = [&](RFValueType type) {
        return RFValueView::ofDateTime(std::bit_cast<RFDateTime>(*static_cast<const RFDateTimeValue*>(value)), type);
    };
    if (!value)
        return {};
    switch (kind) {
    case RF_ORDER_TEXT:
        return RFValueView::ofText(static_cast<const char16_t*>(value));
    case RF_ORDER_NUMBER:
        return RFValueView::ofNumber(*static_cast<const double*>(value));
    case RF_ORDER_DATE:
        return moment(RFValueType::date);
    case RF_ORDER_TIME:
        return moment(RFValueType::time);
    case RF_ORDER_DATETIME:
        return moment(RFValueType::datetime);
    case RF_ORDER_DECIMAL:
        return RFValueView::ofDecimal(std::bit_cast<RFDecimal>(*static_cast<const RFDecimalValue*>(value)));
    default:
        return {};
    }
}

} // namespace

int32_t rfRowCount(RFWindow window, int16_t buffer) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        switch (buffer) {
        case RF_PRIMARY:
            return report.RowCount();
        case RF_DELETED:
            return report.DeletedCount();
        case RF_FILTERED:
            return report.FilteredCount();
        default:
            return rfRefuse(RF_UNKNOWN, kNoBuffer);
        }
    });
}

int32_t rfInsertRow(RFWindow window, int32_t before) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) { return report.InsertRow(before); });
}

int32_t rfDeleteRow(RFWindow window, int32_t row) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) { return report.DeleteRow(row); });
}

int16_t rfRowsDiscard(RFWindow window, int32_t first, int32_t last, int16_t buffer) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& report) { return report.DiscardRows(first, last, buffer); });
}

int16_t rfRowsMove(RFWindow window, int32_t first, int32_t last, int16_t buffer, RFWindow target, int32_t before,
                   int16_t targetBuffer, int16_t mode) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFInstance* other = rfReportOfHandle(target);
        if (!other)
            return rfNoteNoReport(), RF_UNKNOWN;
        if (mode < 0 || mode > RF_COPY)
            return rfRefuse(RF_UNKNOWN, u"Rows are moved or copied: there is no other way.");
        return mode == RF_COPY ? report.copyRows(first, last, buffer, *other, before, targetBuffer)
                               : report.MoveRows(first, last, buffer, *other, before, targetBuffer);
    });
}

int32_t rfGetNextModifiedRow(RFWindow window, int32_t after, int16_t buffer) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        const RFDataBuffer* rows = report.instance.columns->buffer(buffer);
        if (!rows || after < 0)
            return rfRefuse(RF_UNKNOWN, rows ? u"There is no such row." : kNoBuffer);
        if (report.instance.isQueryMode)
            return rfRefuse(RF_UNKNOWN, u"In query mode the report shows criteria, no rows.");
        for (int index = after; index < rows->rowCount(); ++index)
            if (rows->row(index).isModified())
                return index + 1;
        return 0;
    });
}

int16_t rfClearOriginalValues(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& report) -> int {
        const RFDataRows dataRows(report.instance);
        if (report.instance.columns->rows().isInPass()) // an update is going through the deleted rows
            return RF_FAILED;
        report.ResetUpdate();
        return 0;
    });
}

int16_t rfShareData(RFWindow window, RFWindow owner) {
    return rfWithWindow<int16_t>(owner, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFInstance* viewer = rfControlReport(window);
        return viewer ? report.ShareData(*viewer) : (rfNoteNoReport(), RF_UNKNOWN);
    });
}

int16_t rfShareDataOff(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& report) { return report.ShareDataOff(); });
}

int32_t rfSetFilter(RFWindow window, const char16_t* condition) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFArrangement before(report);
        const int result = rfSetFilterOrAsk(report, condition);
        if (result < 0 && !condition)
            ShrNoteReason(u"Nobody gave a filter.");
        return result < 0 ? result : before.tryOthers([&] { return rfApplyFilter(report); });
    });
}

int32_t rfSetSort(RFWindow window, const char16_t* keys) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFArrangement before(report);
        const int result = rfSetSortOrAsk(report, keys);
        if (result < 0 && !keys)
            ShrNoteReason(u"Nobody gave an order.");
        return result < 0 ? result : before.tryOthers([&] { return rfSort(report); });
    });
}

int32_t rfFilterForUser(RFWindow window, const char16_t* condition) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        const RFPatience patience(report.instance, u"Filtering", report.RowCount());
        if (const RFInstance* const rows = rfRowsOfSelect(report.instance))
            return rows->report->SetFilter(rfHostText(condition)) < 0 ? RF_FAILED : rfApplyFilter(*rows->report);
        RFCrosstabRF* const crosstab = RFCrosstabRF::of(report.instance);
        const int32_t result =
            crosstab ? crosstab->filterSource(rfHostText(condition)) : rfSetFilter(window, condition ? condition : u"");
        if (result >= 0)
            rfTellOfSqlHabits(report, rfHostText(condition));
        return result;
    });
}

int32_t rfSettleConflicts(RFWindow window, int32_t keepsOwn) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& report) { return rfSettleRefusedRows(report, keepsOwn != 0); });
}

int32_t rfSortForUser(RFWindow window, const char16_t* keys) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        std::u16string order(rfHostText(keys)), missing;
        if (const RFCrosstabRF* const crosstab = RFCrosstabRF::of(report.instance))
            order = rfWithKeys(order, [&](const std::u16string& called) {
                const std::optional<std::u16string> key = crosstab->lineKeyOf(called);
                missing = key ? missing : called;
                return key.value_or(u"");
            });
        if (!missing.empty())
            return rfRefuse(RF_FAILED, missing + u" makes the columns of the crosstab, and its lines have none.");
        RFArrangement before(report);
        const int result = report.SetSort(rfOrderForPeople(report, order, RFGroupsMove::withRows));
        if (result >= 0)
            rfSortChartAsRows(report);
        const RFPatience patience(report.instance, u"Sorting", report.RowCount());
        return result < 0 ? result : before.tryOthers([&] { return rfSort(report); });
    });
}

int32_t rfTableSortCmp(RFInstance* instance, int32_t row, int32_t otherRow) {
    return compareRows(instance, row, otherRow, [](RFInstance& instance, int first, int second) {
        const std::vector<RFSortKey> keys = instance.columns->owner().sortKeys; // host functions may set others
        return rfCompareRows(instance, keys, first, second);
    });
}

int32_t rfTableGroupSortCmp(RFInstance* instance, int32_t row, int32_t otherRow) {
    return compareRows(instance, row, otherRow, rfCompareRowsByGroups);
}

int32_t rfTableAggrSortCmp(const RFValueOrder* order, const RFRankedValue* value, const RFRankedValue* other) {
    const RFExportedCall call;
    if (!order || !value || !other)
        return 0;
    const RFValueView first = rankedValue(order->kind, value->value), second = rankedValue(order->kind, other->value);
    // Datetimes without a date are compared by their times.
    const bool areTimes = first.isNull() && second.isNull() && rfIsDateTime(first.type) && rfIsDateTime(second.type);
    const int byValue =
        areTimes ? RFDateTime::compareTimes(first.dateTime, second.dateTime) : rfCompareValues(first, second);
    const int result = std::clamp(byValue, -1, 1);
    return order->is_descending && !first.isNull() && !second.isNull() ? -result : result;
}

int32_t rfFind(RFWindow window, const char16_t* condition, int32_t start, int32_t end) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        return condition ? rfFindRow(report.instance, condition, start, end)
                         : rfRefuse(RF_UNKNOWN, u"There is no condition.");
    });
}

int32_t rfFindGroupChange(RFWindow window, int32_t start, int16_t level) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& report) { return rfFindGroupChange(report.instance, start, level); });
}

int16_t rfFindRequired(RFWindow window, int16_t buffer, int32_t* row, int16_t* column, char16_t* name,
                       int16_t onlyChanged) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (!row || !column || !name)
            return rfRefuse(RF_UNKNOWN, kNoPlace);
        const auto found = report.FindRequired(buffer, *row, *column, onlyChanged != 0);
        *row = found ? found->row : 0;
        *column = found ? int16_t(found->column) : int16_t(0);
        rfCopyEndedToHost(found ? std::u16string_view(found->columnName) : u"", name, RF_NAME_LENGTH);
        return 0;
    });
}

int16_t rfSetDetailHeight(RFWindow window, int32_t first, int32_t last, int32_t height) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& report) { return report.SetDetailHeight(first, last, height); });
}
