/*
 * Reads and changes the rows of one buffer. The row pointers and the memory of the items belong to
 * the shared store, so replaced items are released there, and a row moves between buffers as a
 * pointer.
 */
#include "rf/engine/common/data_buffer.h"

#include "rf/engine/common/column_table.h"

#include <algorithm>

std::u16string_view RFDataBuffer::GetName() const {
    // In the order of RFBufferKind, whose number is the index.
    constexpr std::u16string_view kNames[] = {u"Primary", u"Deleted", u"Filter"};
    return kNames[size_t(m_kind)];
}

RFRowLayout& RFDataBuffer::layout(int index) const {
    return row(index).layout(m_table.reportIndex());
}

RFRow& RFDataBuffer::NewRow() {
    // Must come first, so that the row is made for the current columns.
    m_table.syncColumns();
    m_rows->push_back(m_store->makeRow());
    return *m_rows->back();
}

void RFDataBuffer::PutItem(int row, int column, const RFValueView& value) {
    // With 3 rows, index 3 appends a row; higher ones are not provided for.
    if (row == rowCount())
        NewRow();
    SetItem(row, column, value);
}

void RFDataBuffer::SetItem(int row, int column, const RFValueView& value) {
    RFValueType type = m_store->columns()[column];
    // Made before the old item is released, since `value` may be a view of that very text.
    RFItem made = m_table.makeItem(column, value);
    RFItem& item = this->row(row).item(column);
    m_store->releaseItem(item, type);
    item = made;
}

void RFDataBuffer::SetItemKeepOriginal(int index, int column, const RFValueView& value) {
    RFRow& row = this->row(index);
    RFItem made = m_table.makeItem(column, value);
    RFItem& item = row.item(column);
    if (!row.isNew()) {
        if (m_table.columns[column].flags.has(RFColumnFlag::key))
            row.flags.set(RFRowFlag::keyChanged);
        m_store->makeOriginals(row);
    }
    // From A to B to C, the first change moves A to the originals, and the second releases B. New
    // rows have no originals.
    if (row.isNew() || row.hasOriginal(column))
        m_store->releaseItem(item, m_store->columns()[column]);
    else
        row.originals[column - 1] = item;
    item = made;
    row.flags.set(RFRowFlag::modified);
    row.changes++;
}

int RFDataBuffer::AppendRow(RFRow* row) {
    m_rows->push_back(row);
    return rowCount() - 1;
}

void RFDataBuffer::InsertRowAt(int index, RFRow* row) {
    m_rows->insert(m_rows->begin() + index, row);
}

// The row is only taken out, not destroyed; the caller has to place it or destroy it.
RFRow* RFDataBuffer::RemoveRowAt(int index) {
    RFRow* row = (*m_rows)[index];
    m_rows->erase(m_rows->begin() + index);
    return row;
}

void RFDataBuffer::DestroyRow(int index) {
    m_store->destroyRow(RemoveRowAt(index));
}

int RFDataBuffer::FindRowById(int32_t id) const {
    auto found = std::find_if(m_rows->begin(), m_rows->end(), [id](const RFRow* row) { return row->id == id; });
    return found == m_rows->end() ? -1 : int(found - m_rows->begin());
}

int RFDataBuffer::CountFlaggedRows() const {
    return int(std::count_if(m_rows->begin(), m_rows->end(), [](const RFRow* row) { return row->flags.word() != 0; }));
}
