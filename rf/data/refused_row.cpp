/*
 * Settles rows whose changes the database has refused: either they return to what the database or
 * the last retrieve gave, or their changes are marked anew for another save. Rows are passed on by
 * id, because events and removals shift their positions, and each function looks the position up
 * again. Buffers count rows from 0, while DiscardRows, MoveRows and the select of a single row
 * count from 1, hence the many + 1 and - 1. Deleted rows move back to the primary buffer before
 * they are restored.
 */
#include "rf/data/refused_row.h"

#include "rf/data/database/retrieve/reselect.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/row_changes.h"

namespace {

// Restores the retrieved values. Updatable columns are left out when a select has just read them again.
void restoreItems(RFColumnTable& table, RFDataBuffer& rows, int index, bool withUpdatable) {
    for (int column = 1; column < table.count(); ++column)
        if (withUpdatable || !table.columns[size_t(column)].flags.has(RFColumnFlag::updatable))
            rows.SetItem(index, column, RFValue(rows.item(index, column, true)));
}

bool readAnew(RFRowframe& report, RFDataBuffer& rows, int32_t id) {
    const int row = rows.FindRowById(id) + 1;
    const bool isShown = rows.GetKind() == RFBufferKind::primary;
    // Only rows in the primary buffer are selected again. A filtered one counts as unreadable and
    // gets back all its retrieved values, updatable columns included.
    const RFRowNow now = isShown ? rfReadRowAnew(report, row) : RFRowNow::unreadable;
    report.instance.stopIfEnded();
    // Events during the select can shift rows, so the number is good only while it still leads to
    // the same id.
    if (!rows.isRowNumber(row) || rows.row(row - 1).id != id)
        return true; // the host has moved or deleted the row in an event
    if (now == RFRowNow::gone)
        return report.DiscardRows(row, row, int(rows.GetKind())) == 0;
    if (now == RFRowNow::unknown)
        return false;
    // After a select that worked, updatable columns are left out, or the values just read would be
    // overwritten with older ones.
    restoreItems(*report.instance.columns, rows, row - 1, now == RFRowNow::unreadable);
    // Comes after restoreItems, so that the row ends as unmodified whatever SetItem has marked.
    rows.setRowStatus(row - 1, RFRowStatus::notModified);
    if (isShown)
        rfInstanceRowsChanged(report.instance, {RFRowsChange::itemChanged, row - 1});
    return true;
}

bool isNamedIn(std::u16string_view text, const RFColumnDef& column) {
    const std::u16string_view stored = column.databaseName;
    // From "customer.name" only "name" remains. Without a dot rfind gives npos, and npos + 1 is 0,
    // so that the whole name is taken.
    const std::u16string_view name = stored.substr(stored.rfind(u'.') + 1);
    const auto isLetter = [&](size_t at) { return at < text.size() && (std::iswalnum(text[at]) || text[at] == u'_'); };
    for (size_t at = text.find(name); !name.empty() && at != text.npos; at = text.find(name, at + 1))
        if (!isLetter(at - 1) && !isLetter(at + name.size()))
            return true;
    return false;
}

} // namespace

int rfColumnToMend(const RFColumnTable& table, const RFRow& row, std::u16string_view reason) {
    int first = 0;
    for (int column = 1; column < table.count(); ++column) {
        // In a new row each column with an object is a candidate, in others only a changed one.
        const bool isOpen = table.columns[size_t(column)].object && (row.isNew() || row.hasOriginal(column));
        if (isOpen && isNamedIn(reason, table.columns[size_t(column)]))
            return column;
        if (isOpen && first == 0)
            first = column;
    }
    return first;
}

void rfTakeBackDeletion(RFRowframe& report, int32_t id) {
    RFColumnTable& table = *report.instance.columns;
    // An id that is not found gives row 0. The row goes in front of the current one, or of row 1
    // when there is no current row.
    const int row = table.deleted.FindRowById(id) + 1, before = std::max(rfCurrentRow(report), 1);
    if (row == 0 ||
        report.MoveRows(row, row, int(RFBufferKind::deleted), report.instance, before, int(RFBufferKind::primary)) != 0)
        return;
    // The row has another index in its new buffer, so it is looked up once more.
    if (const int back = table.primary.FindRowById(id); back >= 0) {
        table.primary.restoreRow(back);
        table.primary.setRowStatus(back, RFRowStatus::notModified);
    }
}

void rfInsistOnChanges(RFRowframe& report, const RFRefusedRow& refused) {
    RFColumnTable& table = *report.instance.columns;
    RFDataBuffer& rows = table.buffer(refused.buffer);
    const int index = rows.FindRowById(refused.id);
    if (!rows.isRow(index))
        return;
    // Unchanged items are passed by, so that insisting does not touch columns that the user has
    // left alone. Blobs tell a change by isChanged, other columns by having an original.
    for (int column = 1; column < table.count(); ++column) {
        const RFBlobCell* const blob =
            table.columns[size_t(column)].isBlob() ? rfBlobCell(rows.row(index).item(column)) : nullptr;
        if (blob && blob->isChanged)
            rows.changeBlob(index, column, blob->content.read().value_or(""));
        else if (!table.columns[size_t(column)].isBlob() && rows.row(index).hasOriginal(column))
            rows.SetItemKeepOriginal(index, column, RFValue(rows.item(index, column)));
    }
    if (!refused.isGone)
        return;
    rows.setOriginals(index, {});
    // The ledger finds its accounts by row id, so the row must leave it before it gets a new one.
    table.rows().ledger.rowLeaves(rows.row(index)); // nobody is to take it for the one that was saved, and deleted
    table.rows().restoreId(rows.row(index), table.rows().lastId() + 1);
}

int rfSettleRefusedRows(RFRowframe& report, bool keepsOwn) {
    RFColumnTable& table = *report.rowOwner().instance.columns;
    const RFRowLedger& ledger = table.rows().ledger;
    std::vector<RFRefusedRow> refused;
    // The cast gives both entries the same type, without which the list of the loop cannot be
    // deduced.
    for (const RFDataBuffer* rows : {&table.primary, static_cast<RFDataBuffer*>(&table.filtered)})
        for (int index = 0; index < rows->rowCount(); ++index) {
            const RFRow& row = rows->row(index);
            const std::optional<RFRowOrigin>& origin = ledger.account(row.id).origin;
            const RFRowLedger::Refusal* const refusal = origin ? ledger.refusal(origin->label) : nullptr;
            // Gone means that the refusal noted for this row's label found no such row in the
            // database.
            const bool isGone = refusal && !refusal->found.exists();
            if (row.isModified() && !row.isNew() && (isGone || ledger.isRefused(row)))
                refused.push_back({.buffer = rows->GetKind(), .id = row.id, .isGone = isGone});
        }
    // Rows are handled only after all are collected, and by id, since discarding shifts the
    // others: without row 3, row 5 becomes row 4.
    for (const RFRefusedRow& row : refused) {
        RFDataBuffer& rows = table.buffer(row.buffer);
        const int index = rows.FindRowById(row.id);
        if (keepsOwn)
            rfInsistOnChanges(report.rowOwner(), row);
        else if (row.isGone)
            report.rowOwner().DiscardRows(index + 1, index + 1, int(row.buffer));
        else
            rows.restoreRow(index), rows.setRowStatus(index, RFRowStatus::notModified);
    }
    if (!refused.empty())
        rfInstanceRowsChanged(report.instance, {RFRowsChange::itemChanged});
    return int(refused.size());
}

bool rfGiveUpChanges(RFRowframe& report, const RFRefusedRow& refused) {
    RFColumnTable& table = *report.instance.columns;
    RFDataBuffer& rows = table.buffer(refused.buffer);
    const int row = rows.FindRowById(refused.id) + 1;
    if (row == 0)
        return true; // the host has removed the row already
    // The database has no such row that could be read, so a new one is simply removed.
    if (rows.row(row - 1).isNew())
        return report.DiscardRows(row, row, int(refused.buffer)) == 0;
    if (refused.buffer != RFBufferKind::deleted)
        return readAnew(report, rows, refused.id);
    // readAnew selects only rows of the primary buffer, so a deleted row moves there first. If the
    // move fails, nothing is read.
    const int before = std::max(rfCurrentRow(report), 1);
    return report.MoveRows(row, row, int(refused.buffer), report.instance, before, int(RFBufferKind::primary)) == 0 &&
           readAnew(report, table.primary, refused.id);
}
