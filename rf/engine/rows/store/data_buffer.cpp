#include "rf/engine/rows/store/data_buffer.h"

#include "rf/engine/rows/store/column_table.h"

#include <algorithm>

std::u16string_view RFDataBuffer::GetName() const {
    constexpr std::u16string_view kNames[] = {u"Primary", u"Deleted", u"Filter"};
    return kNames[size_t(m_kind)];
}

RFRow& RFDataBuffer::NewRow() {
    m_table.syncColumns();
    m_rows->push_back(m_store->makeRow());
    return *m_rows->back();
}

void RFDataBuffer::PutItem(int row, int column, const RFValueView& value) {
    if (row == rowCount())
        NewRow();
    SetItem(row, column, value);
}

void RFDataBuffer::SetItem(int row, int column, const RFValueView& value) {
    RFValueType type = m_store->columns()[column];
    RFItem made = m_table.makeItem(column, value);
    RFItem& item = this->row(row).item(column);
    m_store->releaseItem(item, type);
    item = made;
}

void RFDataBuffer::SetItemKeepOriginal(int index, int column, const RFValueView& value) {
    RFRow& row = this->row(index);
    m_store->keepShared(row);
    RFItem made = m_table.makeItem(column, value);
    RFItem& item = row.item(column);
    if (!row.isNew()) {
        if (m_table.columns[column].flags.has(RFColumnFlag::key))
            row.flags.set(RFRowFlag::keyChanged);
        m_store->makeOriginals(row);
    }
    if (row.isNew() || row.hasOriginal(column))
        m_store->releaseItem(item, m_store->columns()[column]);
    else
        row.originals[column - 1] = item;
    item = made;
    row.setModified();
    row.changes++;
}

void RFDataBuffer::SetItemWhileSaved(int index, int column, const RFValueView& value) {
    RFRow& row = this->row(index);
    if (!row.isNew() && !row.hasOriginal(column))
        m_store->setOriginal(row, column, item(index, column));
    SetItem(index, column, value);
    row.changes++;
}

void RFDataBuffer::DropOriginal(int index, int column) {
    RFRow& row = this->row(index);
    if (!row.hasOriginal(column))
        return;
    m_store->releaseItem(row.originals[column - 1], m_store->columns()[column]);
    row.originals[column - 1] = RFItem::notKept();
}

void RFDataBuffer::MergeItem(int index, int column, const RFValueView& value, const std::optional<RFValue>& original) {
    SetItem(index, column, value);
    RFRow& row = this->row(index);
    row.changes++;
    if (original)
        m_store->setOriginal(row, column, *original);
}

void RFDataBuffer::SetOriginals(int index, const std::vector<RFValue>& values) {
    RFRow& row = this->row(index);
    row.flags.set(RFRowFlag::isNew, false);
    row.flags.set(RFRowFlag::keyChanged, false);
    m_store->dropOriginals(row);
    for (int column = 1; column < m_table.count(); column++) {
        const RFValueView value = values[size_t(column)];
        if (m_table.columns[column].isBlob() || rfIsSameValue(value, item(index, column)))
            continue;
        m_store->setOriginal(row, column, value);
        if (m_table.columns[column].flags.has(RFColumnFlag::key))
            row.flags.set(RFRowFlag::keyChanged);
    }
}

void RFDataBuffer::SetRowStatus(int index, RFRowStatus status) {
    RFRow& row = this->row(index);
    if (status != RFRowStatus::notModified)
        m_store->keepShared(row);
    switch (status) {
    case RFRowStatus::notModified: // a new row stays new
        row.flags.set(RFRowFlag::modified, false);
        row.flags.set(RFRowFlag::keyChanged, false);
        m_store->dropOriginals(row);
        break;
    case RFRowStatus::dataModified:
        row.setModified();
        row.flags.set(RFRowFlag::isNew, false);
        break;
    case RFRowStatus::newModified:
        row.setModified();
        [[fallthrough]];
    case RFRowStatus::isNew:
        if (!row.isNew()) // what others saved of it was another row
            row.sharing = RFRowSharing::none;
        row.flags.set(RFRowFlag::isNew);
        row.flags.set(RFRowFlag::keyChanged, false);
        break;
    }
}

void RFDataBuffer::SetColumnModified(int index, int column, bool isModified) {
    RFRow& row = this->row(index);
    if (isModified == row.hasOriginal(column))
        return;
    bool isKey = m_table.columns[column].flags.has(RFColumnFlag::key);
    if (isModified) {
        m_store->keepShared(row);
        m_store->setOriginal(row, column, item(index, column));
        row.setModified();
        if (isKey && !row.isNew())
            row.flags.set(RFRowFlag::keyChanged);
        return;
    }
    DropOriginal(index, column);
    if (isKey)
        row.flags.set(RFRowFlag::keyChanged, false);
    if (std::none_of(row.originals, row.originals + m_table.count() - 1, [](const RFItem& i) { return i.isKept(); })) {
        row.flags.set(RFRowFlag::modified, false);
        m_store->dropOriginals(row);
    }
}

int RFDataBuffer::AppendRow(RFRow* row) {
    m_rows->push_back(row);
    return rowCount() - 1;
}

void RFDataBuffer::MarkDeleted(RFRow& row) const {
    const bool isDeleted = m_kind == RFBufferKind::deleted;
    if (isDeleted == row.flags.has(RFRowFlag::excluded))
        return;
    m_store->keepShared(row);
    row.flags.set(RFRowFlag::excluded, isDeleted);
    if (isDeleted)
        return row.noteChange();
    if (row.sharing < RFRowSharing::copied)
        return;
    row.restoredFrom = std::max(row.restoredFrom, row.sharing);
    if (row.sharing >= RFRowSharing::given && row.flags.word() == 0)
        row.setModified(); // so that the other copy hears of it
    row.noteChange();
}

void RFDataBuffer::InsertRowAt(int index, RFRow* row) {
    m_rows->insert(m_rows->begin() + index, row);
}

RFRow* RFDataBuffer::RemoveRowAt(int index) {
    RFRow* row = (*m_rows)[index];
    m_rows->erase(m_rows->begin() + index);
    return row;
}

void RFDataBuffer::DestroyRow(int index) {
    m_store->destroyRow(RemoveRowAt(index));
}

std::vector<RFRow*> RFDataBuffer::RemoveRows(int first, int end) {
    std::vector<RFRow*> removed(m_rows->begin() + first, m_rows->begin() + end);
    m_rows->erase(m_rows->begin() + first, m_rows->begin() + end);
    return removed;
}

void RFDataBuffer::InsertRows(int before, const std::vector<RFRow*>& rows) {
    m_rows->insert(m_rows->begin() + before, rows.begin(), rows.end());
}

void RFDataBuffer::DestroyRows(int first, int end) {
    for (RFRow* row : RemoveRows(first, end))
        m_store->destroyRow(row);
}

void RFDataBuffer::ForgetRows(const std::vector<bool>& marked) {
    size_t kept = 0;
    for (size_t i = 0; i < m_rows->size(); i++) {
        if (!marked[i])
            (*m_rows)[kept++] = (*m_rows)[i];
    }
    m_rows->resize(kept);
}

void RFDataBuffer::Reorder(const std::vector<int>& order) {
    RFRowStore::Rows before = *m_rows;
    for (size_t i = 0; i < order.size(); i++)
        (*m_rows)[i] = before[order[i]];
}

int RFDataBuffer::FindRowById(int32_t id) const {
    auto found = std::find_if(m_rows->begin(), m_rows->end(), [id](const RFRow* row) { return row->id == id; });
    return found == m_rows->end() ? -1 : int(found - m_rows->begin());
}

int RFDataBuffer::CountFlaggedRows() const {
    return int(std::count_if(m_rows->begin(), m_rows->end(), [](const RFRow* row) { return row->flags.word() != 0; }));
}
