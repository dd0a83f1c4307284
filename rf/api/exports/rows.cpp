// Exported functions: rows, and which of them are shown in which order.
#include "rf/api/entry.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/engine/common/query/query_mode.h"
#include "rf/engine/common/rows/required_item.h"
#include "rf/engine/common/rows/search.h"
#include "rf/engine/common/store/items.h"

int32_t rfRowCount(RFWindow window, int16_t buffer) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        switch (buffer) {
        case RF_PRIMARY:
            return rowframe.RowCount();
        case RF_DELETED:
            return rowframe.DeletedCount();
        case RF_FILTERED:
            return rowframe.FilteredCount();
        default:
            return RF_UNKNOWN;
        }
    });
}

int32_t rfInsertRow(RFWindow window, int32_t before) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) { return rowframe.InsertRow(before); });
}

int32_t rfDeleteRow(RFWindow window, int32_t row) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) { return rowframe.DeleteRow(row); });
}

int16_t rfRowsDiscard(RFWindow window, int32_t first, int32_t last, int16_t buffer) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& rowframe) { return rowframe.DiscardRows(first, last, buffer); });
}

int16_t rfRowsMove(RFWindow window, int32_t first, int32_t last, int16_t buffer, RFWindow target, int32_t before,
                   int16_t targetBuffer, int16_t mode) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        RFInstance* other = rfReportOfHandle(target);
        if (!other || mode < 0 || mode > RF_COPY)
            return RF_UNKNOWN;
        return mode == RF_COPY ? rowframe.CopyRows(first, last, buffer, *other, before, targetBuffer)
                               : rowframe.MoveRows(first, last, buffer, *other, before, targetBuffer);
    });
}

int32_t rfGetNextModifiedRow(RFWindow window, int32_t after, int16_t buffer) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        const RFDataBuffer* rows = rowframe.instance.columns->buffer(buffer);
        if (!rows || after < 0 || rowframe.instance.isQueryMode)
            return RF_UNKNOWN;
        for (int index = after; index < rows->rowCount(); ++index)
            if (rows->row(index).isModified())
                return index + 1;
        return 0;
    });
}

int16_t rfClearOriginalValues(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& rowframe) -> int {
        const RFDataRows dataRows(rowframe.instance);
        if (rowframe.instance.columns->rows().isInPass()) // an update is going through the deleted rows
            return RF_FAILED;
        rowframe.ResetUpdate();
        return 0;
    });
}

int16_t rfShareData(RFWindow window, RFWindow owner) {
    return rfWithWindow<int16_t>(owner, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        RFInstance* viewer = rfControlReport(window);
        return viewer ? rowframe.ShareData(*viewer) : RF_UNKNOWN;
    });
}

int16_t rfShareDataOff(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& rowframe) { return rowframe.ShareDataOff(); });
}

int32_t rfSetFilter(RFWindow window, const char16_t* condition) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        const int result = rfSetFilterOrAsk(rowframe, condition);
        return result < 0 ? result : rowframe.ApplyFilter();
    });
}

int32_t rfSetSort(RFWindow window, const char16_t* keys) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        const int result = rfSetSortOrAsk(rowframe, keys);
        return result < 0 ? result : rowframe.Sort();
    });
}

int32_t rfFind(RFWindow window, const char16_t* condition, int32_t start, int32_t end) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        return condition ? rfFindRow(rowframe.instance, condition, start, end) : RF_UNKNOWN;
    });
}

int32_t rfFindGroupChange(RFWindow window, int32_t start, int16_t level) {
    return rfWithWindow<int32_t>(
        window, RF_UNKNOWN, [&](RFRowframe& rowframe) { return rfFindGroupChange(rowframe.instance, start, level); });
}

int16_t rfFindRequired(RFWindow window, int16_t buffer, int32_t* row, int16_t* column, char16_t* name,
                       int16_t onlyChanged) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        if (!row || !column || !name)
            return RF_UNKNOWN;
        const auto found = rowframe.FindRequired(buffer, *row, *column, onlyChanged != 0);
        *row = found ? found->row : 0;
        *column = found ? int16_t(found->column) : int16_t(0);
        rfCopyEndedToHost(found ? std::u16string_view(found->columnName) : u"", name, RF_NAME_LENGTH);
        return 0;
    });
}

int16_t rfSetDetailHeight(RFWindow window, int32_t first, int32_t last, int32_t height) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& rowframe) { return rowframe.SetDetailHeight(first, last, height); });
}
