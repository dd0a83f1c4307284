/*
 * Turns a deletion of rows into one undo step that can be taken back and made again.
 * rfAboutToDelete records a row while it still exists, and rfNoteDeletedRows hands the records to
 * the control's list of changes as three handlers. Taking back moves a row out of the buffer of
 * deleted rows or, if it was new, inserts it again from its recorded items. The handlers share one
 * list of records, because an inserted row gets another id and a later step must look for that
 * one.
 */
#include "rf/control/rows/deleted_rows.h"

#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/store/items.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

namespace {

// Gives its new id; 0 when the host refuses it.
int32_t insertAgain(RFInstance& instance, const RFDeletedRow& deleted) {
    const int row = instance.report->InsertRow(deleted.row);
    instance.stopIfEnded();
    if (row <= 0)
        return 0;
    RFColumnTable& owner = instance.columns->owner();
    // Element i belongs to column i + 1. Items without a value are skipped, and a row that was not
    // modified keeps what InsertRow gave it.
    for (size_t i = 0; i < deleted.items.size() && deleted.wasModified; ++i)
        if (const std::optional<RFValue>& item = deleted.items[i])
            rfTableSetItemTyped(owner, {int(RFBufferKind::primary), row, int(i) + 1}, *item);
    instance.stopIfEnded();
    return owner.primary.row(row - 1).id;
}

// Restores a deleted row and returns its number, from 1. 0 when it cannot come back because the deletion was saved, or
// the host has removed it.
int bringBack(RFInstance& instance, RFDeletedRow& deleted, std::unordered_map<int32_t, int32_t>& newIds) {
    RFColumnTable& owner = instance.columns->owner();
    const int last = owner.deleted.rowCount() - 1; // the one that has gone last comes first
    // FindRowById counts from 0 and gives a negative number for no row, so the added 1 makes 0
    // mean not found. A row that was not new has no items and can return only through this buffer.
    if (const int number = owner.deleted.FindRowById(deleted.id, last) + 1)
        instance.report->MoveRows(number, number, int(RFBufferKind::deleted), instance, deleted.row,
                                  int(RFBufferKind::primary));
    // Unless a host has restored it.
    else if (!deleted.items.empty() && owner.primary.FindRowById(deleted.id, deleted.row - 1) < 0)
        if (const int32_t id = insertAgain(instance, deleted))
            newIds[std::exchange(deleted.id, id)] = id;
    instance.stopIfEnded();
    return owner.primary.FindRowById(deleted.id, deleted.row - 1) + 1;
}

bool bringBack(RFRowframeCtrl& control, std::vector<RFDeletedRow>& rows) {
    RFInstance& instance = control.instance();
    std::unordered_map<int32_t, int32_t> newIds;
    int place = 0;
    // Backwards, because deleteAgain notes each number just before its own deletion: if rows 3 and
    // 4 go one after the other, both are noted as 3. The second comes back at 3, then the first
    // comes back at 3 and pushes it to 4.
    for (RFDeletedRow& row : std::views::reverse(rows))
        if (const int found = bringBack(instance, row, newIds))
            place = found;
    instance.states.of<RFUserChanges>().rowsHaveNewIds(newIds);
    if (place > 0)
        control.scrolling().Navigate(RFNavigation::row, place);
    return place > 0;
}

bool deleteAgain(RFInstance& instance, RFDeletedRow& deleted) {
    const RFColumnTable& owner = instance.columns->owner();
    const int row = owner.primary.FindRowById(deleted.id, deleted.row - 1) + 1;
    if (row == 0 || !rfMayTakeCurrentRows(instance, [row](int taken) { return taken + 1 == row; }))
        return false;
    // Recorded afresh, since the number and the items may have changed after the row came back.
    deleted = rfAboutToDelete(owner, row);
    const bool isDeleted = instance.report->DeleteRow(row) == 1;
    instance.stopIfEnded();
    return isDeleted;
}

} // namespace

RFDeletedRow rfAboutToDelete(const RFColumnTable& table, int row) {
    if (!table.primary.isRowNumber(row))
        return {0, row, {}};
    const RFRow& known = table.primary.row(row - 1);
    RFDeletedRow deleted{known.id, row, {}, known.isModified()};
    // Other rows leave the items empty, which tells bringBack not to insert them.
    for (int column = 1; column < table.count() && known.isNew(); ++column)
        deleted.items.push_back(rfIsNull(known.item(column), RFNullKind::notGiven)
                                    ? std::nullopt
                                    : std::optional<RFValue>(table.primary.item(row - 1, column)));
    return deleted;
}

void rfNoteDeletedRows(RFRowframeCtrl& control, std::vector<RFDeletedRow> deleted) {
    const auto rows = std::make_shared<std::vector<RFDeletedRow>>(std::move(deleted));
    control.changes().note({.takeBack = [&control, rows] { return bringBack(control, *rows); },
                            .makeAgain =
                                [&control, rows] {
                                    // A row that cannot be deleted does not stop the others, and
                                    // one deletion is enough for success.
                                    int count = 0;
                                    for (RFDeletedRow& row : *rows)
                                        count += deleteAgain(control.instance(), row);
                                    return count > 0;
                                },
                            .isUnsaved =
                                [rows](const std::unordered_set<int32_t>& unsaved) {
                                    return std::ranges::any_of(
                                        *rows, [&](const auto& row) { return unsaved.contains(row.id); });
                                }});
}
