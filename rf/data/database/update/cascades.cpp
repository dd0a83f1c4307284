/*
 * Moves unsaved rows of a nested report to the key that their parent's row has now, if the table
 * has no rows left under the old one. The arguments supply the new key, and each row its old one.
 * A count in the table decides, and its result serves the next rows as long as their old key is
 * the same.
 */
#include "rf/data/database/update/cascades.h"

#include "rf/engine/rows/operations/initial_values.h"

#include <algorithm>

namespace {

using Values = std::vector<std::pair<int, RFValue>>; // by columns

// A cascade leaves no row with the old values. Where some have them, the new ones lead to other rows.
bool haveLeft(RFUpdateWork& work, const Values& before) {
    RFRowStatement select = {u"SELECT count(*) FROM " + work.stored.table};
    for (const auto& [column, value] : before) {
        // The address tells the first pair from the others. The list must not be empty, since
        // front() needs a pair; without a key the caller skips all rows.
        select.sql += &column == &before.front().first ? u" WHERE " : u" AND ";
        if (!work.stored.appendCondition(select.sql, column, value, RFStoredColumns::Match::exact, &select.values))
            return false;
    }
    select.sql.append(u" ").append(work.stored.lockToReadNow());
    constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
    const auto found = work.runner.find(select.sql, select.values, kWanted);
    // A failed query counts as not moved, and the rows stay as they are.
    return found.succeeded() && found.values[0].view().asNumber() == 0;
}

} // namespace

void rfFollowCascade(RFUpdateWork& work) {
    Values key; // of the parent's row, as the database has it now
    for (int column = 1; column < work.columns.count(); column++)
        if (const std::optional<RFValue> value = rfArgumentOf(work.columns, column); value && !value->isNull())
            key.emplace_back(column, *value);
    Values before;
    bool areMoved = false;
    for (RFDataBuffer* buffer : work.columns.buffers())
        for (int index = 0; index < buffer->rowCount(); index++) {
            const RFUpdatedRow row = {*buffer, index};
            const auto isSet = [&](const auto& each) { return row.row().hasOriginal(each.first); };
            const auto isOlder = [&](const auto& each) {
                return work.builder.identity.isFoundBy(row.row(), each.first) &&
                       !work.stored.isSame(each.first, row.now(each.first), each.second);
            };
            // A row with an original in a key column has a change of its own there, which must not
            // be overwritten.
            if (row.row().isNew() || !row.row().isUnsaved() || std::ranges::any_of(key, isSet) ||
                std::ranges::none_of(key, isOlder))
                continue;
            Values own;
            for (const auto& [column, value] : key)
                own.emplace_back(column, row.now(column));
            // Old keys 5, 5, 6, 5 take three queries, as just the last one is remembered.
            if (!std::ranges::equal(own, before, rfIsSameValue, &Values::value_type::second,
                                    &Values::value_type::second)) {
                areMoved = haveLeft(work, own);
                before = std::move(own);
            }
            // If the parent has 7 and the row 5, the row gets 7 when the count for 5 is 0, and
            // keeps 5 when it is 1.
            for (const auto& [column, value] : key)
                if (areMoved && !work.stored.isSame(column, row.now(column), value)) {
                    work.journal.replace(row, column, value);
                    work.columns.rows().setOriginal(row.row(), column, value);
                }
        }
}
