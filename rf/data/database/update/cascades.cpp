#include "rf/data/database/update/cascades.h"

#include "rf/engine/rows/operations/initial_values.h"

namespace {

// A cascade leaves no row with the old value. Where some have it, the new one leads to other rows.
bool hasLeft(RFUpdateWork& work, int column, const RFValueView& before) {
    RFRowStatement select = {u"SELECT count(*) FROM " + work.stored.table + u" WHERE "};
    if (!work.stored.appendCondition(select.sql, column, before, RFStoredColumns::Match::exact, &select.values))
        return false;
    select.sql.append(u" ").append(work.stored.lockToReadNow());
    constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
    const auto found = work.runner.find(select.sql, select.values, kWanted);
    return found.succeeded() && found.values[0].view().asNumber() == 0;
}

void follow(RFUpdateWork& work, int column, const RFValue& value) {
    std::optional<RFValue> left;
    for (RFDataBuffer* buffer : work.columns.buffers())
        for (int index = 0; index < buffer->rowCount(); index++) {
            const RFUpdatedRow row = {*buffer, index};
            if (row.row().isNew() || !row.row().isUnsaved() || row.row().hasOriginal(column) ||
                !work.builder.identity.isFoundBy(row.row(), column) ||
                work.stored.isSame(column, row.now(column), value))
                continue;
            if (!left || !rfIsSameValue(*left, row.now(column))) {
                if (!hasLeft(work, column, row.now(column)))
                    return;
                left = row.now(column);
            }
            work.journal.replace(row, column, value);
            work.columns.rows().setOriginal(row.row(), column, value);
        }
}

} // namespace

void rfFollowCascade(RFUpdateWork& work) {
    for (int column = 1; column < work.columns.count(); column++)
        if (const std::optional<RFValue> value = rfArgumentOf(work.columns, column); value && !value->isNull())
            follow(work, column, *value);
}
