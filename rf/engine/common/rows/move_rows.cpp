// Rows move between buffers and reports.
#include "rf/engine/common/instance.h"
#include "rf/engine/common/rows/row_changes.h"
#include "rf/engine/definition/rowframe.h"

#include <algorithm>

namespace {

// Also the answer to rows that are in a pass, not only to wrong numbers.
constexpr int kBadArgument = -5;

struct RowRange {
    RFDataBuffer& buffer;
    int first, end; // from 0, one past the last
    int count() const { return end - first; }
};

// Which rows a host means, and where they shall stand.
struct RowMove {
    // Turns the host's numbers, from 1 and inclusive, into indexes with an open end. Rows 2 to 4
    // before 99 in a target of 6 rows give first 1, end 4 and before 6, which appends.
    static std::optional<RowMove> check(RFColumnTable& from, int first, int last, int buffer, RFColumnTable& to,
                                        int before, int targetBuffer) {
        RFDataBuffer* source = from.buffer(buffer);
        RFDataBuffer* target = to.buffer(targetBuffer);
        if (!source || !target || from.rows().isInPass() || to.rows().isInPass())
            return std::nullopt;
        last = std::min(last, source->rowCount());
        before = std::min(before, target->rowCount() + 1);
        // Buffers of one store have the same columns anyway, so they are compared only between
        // different stores.
        if (first < 1 || last < first || before < 1 || (&from.rows() != &to.rows() && !from.hasSameColumns(to)))
            return std::nullopt;
        return RowMove{{*source, first - 1, last}, *target, before - 1};
    }

    // References to the buffers, not copies: a move is valid only while both tables exist.
    RowRange rows;
    RFDataBuffer& target;
    int before;
};

void markDeleted(RFRow& row, const RFDataBuffer& target) {
    // Clears the mark as well, so a row taken back out of the delete buffer counts as present
    // again.
    row.flags.set(RFRowFlag::excluded, target.GetKind() == RFBufferKind::deleted);
}

// The rows keep their identity, status and original values.
void moveWithinReport(const RowMove& move) {
    std::vector<RFRow*> rows = move.rows.buffer.RemoveRows(move.rows.first, move.rows.end);
    int before = move.before;
    // The place was counted before the rows were taken out. With indexes 1 to 3 moving before 5,
    // it becomes 2; a place inside the range, such as 2, becomes 1 and the rows stay where they
    // were.
    if (&move.rows.buffer == &move.target && before > move.rows.first)
        before = std::max(before - move.rows.count(), move.rows.first);
    if (&move.rows.buffer != &move.target) {
        for (RFRow* row : rows)
            markDeleted(*row, move.target);
    }
    move.target.InsertRows(before, rows);
}

// The copies are new rows.
void copy(const RFColumnTable& from, const RowMove& move) {
    std::vector<RFRow*> copies;
    for (int row = move.rows.first; row < move.rows.end; row++) {
        // Each copy is built at the end of the target and taken out again, so the source rows keep
        // their indexes even when source and target are the same buffer.
        RFRow& copy = move.target.NewRow();
        for (int column = 1; column < from.count(); column++)
            move.target.SetItem(move.target.rowCount() - 1, column, move.rows.buffer.item(row, column));
        // Set after the items, so that these flags hold whatever filling them did to the status.
        copy.flags = {RFRowFlag::isNew, RFRowFlag::modified};
        markDeleted(copy, move.target);
        copies.push_back(move.target.RemoveRowAt(move.target.rowCount() - 1));
    }
    // All at once, which keeps the copies in the order of their sources.
    move.target.InsertRows(move.before, copies);
}

// The current row stays with its values where that is possible.
struct CurrentRowKeeper {
    explicit CurrentRowKeeper(RFColumnTable& table) : table(table) {
        if (table.primary.isRow(table.currentRow))
            row = &table.primary.row(table.currentRow);
    }
    ~CurrentRowKeeper() {
        // The pointer is still good because rows are only taken out and put back meanwhile, not
        // destroyed. A current row that left the primary buffer is not found, and the row now at
        // its place takes over, or else the last one.
        int place = row ? table.primary.FindRowById(row->id) : -1;
        table.currentRow = place >= 0 ? place : std::min(table.currentRow, table.primary.rowCount() - 1);
        if (table.currentRow < 0 && table.primary.rowCount() > 0)
            table.currentRow = 0;
    }
    RFColumnTable& table;
    RFRow* row = nullptr;
};

} // namespace

// Within one store the rows themselves move. Between stores they are copied and then discarded at
// the source, so they arrive as new rows without their original values.
int RFRowframe::MoveRows(int first, int last, int buffer, RFInstance& target, int before, int targetBuffer) {
    RFColumnTable& from = *instance.columns;
    RFColumnTable& to = *target.columns;
    std::optional<RowMove> move = RowMove::check(from, first, last, buffer, to, before, targetBuffer);
    if (!move)
        return kBadArgument;
    if (&from.rows() != &to.rows()) {
        int result = CopyRows(first, last, buffer, target, before, targetBuffer);
        // The source is left untouched unless copying succeeded.
        return result == 0 ? DiscardRows(first, last, buffer) : result;
    }
    {
        // The block ends before the reports are told, so that they already find the restored
        // current row.
        CurrentRowKeeper keeper(from);
        moveWithinReport(*move);
    }
    rfInstanceRowsChanged(instance, {RFRowsChange::ordered});
    return 0;
}

int RFRowframe::CopyRows(int first, int last, int buffer, RFInstance& target, int before, int targetBuffer) {
    RFColumnTable& to = *target.columns;
    std::optional<RowMove> move = RowMove::check(*instance.columns, first, last, buffer, to, before, targetBuffer);
    if (!move)
        return kBadArgument;
    {
        CurrentRowKeeper keeper(to);
        copy(*instance.columns, *move);
    }
    rfInstanceRowsChanged(target, {RFRowsChange::inserted});
    return 0;
}
