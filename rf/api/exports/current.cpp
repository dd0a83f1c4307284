// Exported functions: the current item and its text.
#include "rf/api/entry.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <bit>

namespace {

// Runs the operation only while the report has a current object, and answers RF_NO_CURRENT
// otherwise, so the operations below need not check for one. Both branches are widened to int64_t
// because the lambda needs a single return type.
template <typename Result, typename Operation>
Result withCurrentItem(RFWindow window, Operation operation) {
    return rfWithWindow<Result>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int64_t {
        return rfCurrentObject(report) ? int64_t(operation(report)) : int64_t(RF_NO_CURRENT);
    });
}

} // namespace

int16_t rfGetCurrentRowCol(RFWindow window, int32_t* row, int16_t* column) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        // Both places are checked before either is written, so a call with one null leaves the
        // other place as it was.
        if (!row || !column)
            return rfRefuse(RF_UNKNOWN, kNoPlace);
        *row = rfCurrentRow(report);
        *column = int16_t(rfCurrentColumn(report));
        // The row and column are already written here, even if the answer becomes RF_NO_CURRENT.
        // Success needs a row above 0 and at least one column with an object: row 3 in a report
        // without such a column still answers RF_NO_CURRENT.
        const bool showsColumns = std::ranges::any_of(report.instance.columns->columns,
                                                      [](const RFColumnDef& shown) { return shown.object; });
        return *row > 0 && showsColumns ? 0 : RF_NO_CURRENT;
    });
}

int64_t rfGetCurrentCol(RFWindow window, int16_t asName) {
    return rfWithWindow<int64_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& report) { return rfCurrentColumnForHost(report, asName != 0); });
}

int16_t rfSetCurrentRowCol(RFWindow window, int32_t row, int16_t column) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        const int result = rfSetCurrentItem(report, row, column);
        // Selected cells are given up only once the move has succeeded; a refused move leaves the
        // selection alone.
        if (result == 0)
            rfClearCellSelection(report.instance);
        return result;
    });
}

int16_t rfGetCurrentText(RFWindow window, char16_t* buffer, int16_t capacity) {
    return withCurrentItem<int16_t>(window, [&](RFRowframe& report) -> int {
        const std::optional<std::u16string> text = rfCurrentText(report);
        // A missing text is handed over as an empty one. RF_NULL is answered only if that worked,
        // so an error from rfGiveText wins over it.
        const int result = rfGiveText(text.value_or(u""), buffer, capacity);
        return result == 0 && !text ? RF_NULL : result;
    });
}

int16_t rfGetCurrentTextLength(RFWindow window) {
    return withCurrentItem<int16_t>(window,
                                    [](RFRowframe& report) { return rfCurrentText(report).value_or(u"").size(); });
}

int64_t rfSetCurrentText(RFWindow window, const char16_t* text) {
    return withCurrentItem<int64_t>(window, [&](RFRowframe& report) -> int {
        if (!text)
            return rfRefuse(RF_UNKNOWN, u"There is no text.");
        // A crosstab gives the same answer as a report without a current item, before anything is
        // typed.
        if (report.instance.presentation == RFPresentation::crosstab)
            return RF_NO_CURRENT;
        rfTypeText(report, text);
        return 0;
    });
}
