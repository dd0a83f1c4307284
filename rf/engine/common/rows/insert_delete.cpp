// Rows come and go.
#include "rf/engine/common/instance.h"
#include "rf/engine/common/rows/initial_values.h"
#include "rf/engine/common/rows/row_changes.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/definition/rowframe.h"

#include <algorithm>

namespace {

constexpr int kRefused = -1;
constexpr int kBadArgument = -5;

// A row leaves its buffer. Rows that the database knows wait in the delete buffer for the next update.
void deleteRow(RFColumnTable& table, RFDataBuffer& buffer, int index) {
    // A new row is unknown to the database and a table that cannot update writes nothing, so
    // neither needs a trace in the delete buffer.
    if (buffer.row(index).isNew() || !table.canUpdate()) {
        buffer.DestroyRow(index);
        return;
    }
    RFRow* row = buffer.RemoveRowAt(index);
    // Marks a row that lies in the delete buffer; moving rows between buffers keeps the same mark
    // up to date.
    row->flags.set(RFRowFlag::excluded);
    table.deleted.AppendRow(row);
}

} // namespace

int RFRowframe::RowCount() const {
    return instance.columns->primary.rowCount();
}

int RFRowframe::FilteredCount() const {
    return instance.columns->filtered.rowCount();
}

int RFRowframe::DeletedCount() const {
    return instance.columns->deleted.rowCount();
}

// Rows are numbered from 1 for the caller. The result is the number of the new row, 0 for a
// crosstab and -1 when refused.
int RFRowframe::InsertRow(int row, int bufferNumber) {
    RFColumnTable& table = *instance.columns;
    RFDataBuffer* buffer = table.buffer(bufferNumber);
    if (instance.presentation == RFPresentation::crosstab)
        return 0;
    if (!buffer || table.rows().isInPass())
        return kRefused;

    rfTableAppendInitialRow(table, buffer->GetKind());
    int index = buffer->rowCount() - 1;
    // The row was appended and is now put in place. With 5 rows before, row 3 moves it from index
    // 5 to index 2 and returns 3; row 0 or 9 leaves it at the end and returns 6.
    if (row >= 1 && row <= index) {
        buffer->InsertRowAt(row - 1, buffer->RemoveRowAt(index));
        index = row - 1;
    }
    if (buffer == &table.primary) {
        // The current row keeps pointing at the same row when one is put before it: index 2
        // becomes 3 after an insert at index 1. The first row of an empty buffer becomes current,
        // from -1 to 0.
        if (table.currentRow >= index || buffer->rowCount() == 1)
            table.currentRow++;
        rfInstanceRowsChanged(instance, {RFRowsChange::inserted, index});
    }
    return index + 1;
}

// Success is 1 for the primary buffer but 0 for the filtered one.
int RFRowframe::DeleteRow(int row, int bufferNumber) {
    RFColumnTable& table = *instance.columns;
    RFDataBuffer* buffer = table.buffer(bufferNumber);
    if (instance.presentation == RFPresentation::crosstab)
        return 0;
    if (!buffer || buffer == &table.deleted)
        return kBadArgument;
    if (table.rows().isInPass())
        return kRefused;

    // The current row and the layout refer to the primary buffer, so nothing else has to be
    // adjusted or told here.
    if (buffer != &table.primary) {
        if (!buffer->isRow(row - 1))
            return kBadArgument;
        deleteRow(table, *buffer, row - 1);
        return 0;
    }
    // Row 0 means the current row; without one the index is -1 and fails the check below.
    int index = row == 0 ? table.currentRow : row - 1;
    if (!buffer->isRow(index))
        return kRefused;
    deleteRow(table, *buffer, index);
    // Rows behind the deleted one move up. If the last of 4 rows was current and goes, 3 equals
    // the new count and becomes 2; when the only row goes, the result is -1.
    if (table.currentRow > index || table.currentRow == buffer->rowCount())
        table.currentRow--;
    rfInstanceRowsChanged(instance, {RFRowsChange::deleted, index});
    return 1;
}

// Unlike DeleteRow, the rows do not pass through the delete buffer, so the next update knows
// nothing of them.
int RFRowframe::DiscardRows(int first, int last, int bufferNumber) {
    RFColumnTable& table = *instance.columns;
    RFDataBuffer* buffer = table.buffer(bufferNumber);
    if (!buffer)
        return kBadArgument;
    last = std::min(last, buffer->rowCount());
    if (first < 1 || last < first || table.rows().isInPass())
        return kBadArgument;

    // From 1 and inclusive becomes from 0 with an open end: rows 2 to 4 are indexes 1 up to but
    // not including 4.
    buffer->DestroyRows(first - 1, last);
    if (buffer == &table.primary) {
        // After rows 2 to 4 of 6 went, current index 4 becomes 1. An index inside the range stays
        // and now means a row that moved up, unless the end of the buffer limits it.
        if (table.currentRow >= last)
            table.currentRow -= last - first + 1;
        table.currentRow = std::min(table.currentRow, buffer->rowCount() - 1);
        rfInstanceRowsChanged(instance, {RFRowsChange::deleted});
    }
    return 0;
}

void RFRowframe::ResetRows() {
    RFColumnTable& table = *instance.columns;
    if (table.rows().isInPass())
        return;
    table.rows().reset();
    // Reports that share the store lost the same rows, so each of them loses its current row.
    for (RFColumnTable* shown : table.rows().reports())
        shown->currentRow = -1;
    rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
}

void RFRowframe::ResetUpdate() {
    RFColumnTable& table = *instance.columns;
    table.deleted.DestroyRows(0, table.deleted.rowCount());
    for (RFDataBuffer* buffer :
         {static_cast<RFDataBuffer*>(&table.primary), static_cast<RFDataBuffer*>(&table.filtered)}) {
        for (int index = 0; index < buffer->rowCount(); index++) {
            // The state has to be read before SetRowStatus sets it to not modified. A new row
            // without changes stays new.
            RFRow& row = buffer->row(index);
            if (row.isModified())
                row.flags.set(RFRowFlag::isNew, false); // otherwise it was not written
            buffer->SetRowStatus(index, RFRowStatus::notModified);
        }
    }
}
