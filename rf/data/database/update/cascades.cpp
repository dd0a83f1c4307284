#include "rf/data/database/update/cascades.h"

#include "rf/engine/rows/operations/initial_values.h"

namespace {

// The column may be a part of the row's own key, so the row is looked for as if it had the value.
void follow(RFUpdateWork& work, const RFUpdatedRow& row, int column, const RFValue& value) {
    RFRowStore& rows = work.columns.rows();
    rows.setOriginal(row.row(), column, value);
    const auto found = work.findNow(row, RFValueVersion::original, {column});
    row.buffer.dropOriginal(row.index, column);
    if (!found.isAlone || !work.stored.isSame(column, found.values[0], value))
        return;
    work.journal.replace(row, column, value);
    rows.setOriginal(row.row(), column, value);
}

} // namespace

void rfFollowCascade(RFUpdateWork& work) {
    for (int column = 1; column < work.columns.count(); column++) {
        const std::optional<RFValue> value = rfArgumentOf(work.columns, column);
        if (!value || value->isNull())
            continue;
        for (RFDataBuffer* buffer : work.columns.buffers())
            for (int index = 0; index < buffer->rowCount(); index++)
                if (const RFUpdatedRow row = {*buffer, index}; !row.row().isNew() && row.row().isUnsaved() &&
                                                               !row.row().hasOriginal(column) &&
                                                               !work.stored.isSame(column, row.now(column), *value))
                    follow(work, row, column, *value);
    }
}
