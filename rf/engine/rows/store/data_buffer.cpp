/*
 * Edits the rows of one buffer and records what their items held before, so that a change can be
 * saved or undone. An edit first announces itself to the store and its ledger, then keeps the
 * former value in the row's originals or the blob cell's stored content, and then sets the flags.
 * settleRow ends this record after a save, while restoreRow puts the former values back. Buffers
 * hold only pointers to rows: taking a row out doesn't free it, and destroyRow of the store has to
 * do that.
 */
#include "rf/engine/rows/store/data_buffer.h"
#include "platform/rows_by.h"

#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/given_item.h"

#include <algorithm>

namespace {

// Null for columns of other types, and where no blob has come yet.
RFBlobCell* blobCellOf(const RFColumnTable& table, const RFRow& row, int column) {
    return table.columns[size_t(column)].isBlob() ? rfBlobCell(row.item(column)) : nullptr;
}

// Blobs need a test of their own because their changes are marked in the cell and not by an
// original value.
bool hasChangedItem(const RFColumnTable& table, const RFRow& row) {
    for (int column = 1; column < table.count(); column++)
        if (const RFBlobCell* cell = blobCellOf(table, row, column);
            row.hasOriginal(column) || (cell && cell->isChanged))
            return true;
    return false;
}

} // namespace

std::u16string_view RFDataBuffer::GetName() const {
    constexpr CVRowsBy<RFBufferKind, std::u16string_view> kNames({u"Primary", u"Deleted", u"Filter"});
    return kNames[m_kind];
}

RFRow& RFDataBuffer::NewRow() {
    // The store has to know the current columns before it makes a row for them.
    m_table.syncColumns();
    m_rows->push_back(m_store->makeRow());
    return *m_rows->back();
}

void RFDataBuffer::PutItem(int row, int column, const RFValueView& value) {
    // Only the row directly behind the last is added; a higher index isn't valid.
    if (row == rowCount())
        NewRow();
    SetItem(row, column, value);
}

void RFDataBuffer::SetItem(int row, int column, const RFValueView& value) {
    RFValueType type = m_store->columns()[column];
    // The new item is made before the old one is released, since the value may be a view into the
    // old one.
    RFItem made = m_table.makeItem(column, value);
    RFItem& item = this->row(row).item(column);
    m_store->releaseItem(item, type);
    item = made;
}

void RFDataBuffer::SetItemKeepOriginal(int index, int column, const RFValueView& value) {
    // The listener, the store and the ledger are told while the item still has its former value.
    if (m_store->heard)
        m_store->heard->noteBefore(*this, index, column);
    RFRow& row = this->row(index);
    m_store->beginChange(row);
    m_store->ledger.itemIsSet(row, column);
    RFItem made = m_table.makeItem(column, value);
    RFItem& item = row.item(column);
    if (!row.isNew()) {
        if (m_table.columns[column].flags.has(RFColumnFlag::key))
            row.flags.set(RFRowFlag::keyChanged);
        m_store->makeOriginals(row);
    }
    // The first change moves the old item into the originals without a copy; later ones release
    // the value between. After 5, 7 and 9 the original is still 5. A new row has no former values
    // to keep. Originals start at data column 1, hence the index less one.
    if (row.isNew() || row.hasOriginal(column))
        m_store->releaseItem(item, m_store->columns()[column]);
    else
        row.originals[column - 1] = item;
    item = made;
    row.flags.set(RFRowFlag::modified);
}

void RFDataBuffer::setItemWhileSaved(int index, int column, const RFValueView& value) {
    RFRow& row = this->row(index);
    // An item counts as filled in by the save when it was null in a new row or had no original in
    // an existing one. For the existing row the present value becomes the original, which must
    // happen before SetItem releases it.
    const bool isFilledIn = row.isNew() ? item(index, column).isNull() : !row.hasOriginal(column);
    if (isFilledIn)
        m_store->ledger.itemIsFilledIn(row, column);
    if (isFilledIn && !row.isNew())
        m_store->setOriginal(row, column, item(index, column));
    SetItem(index, column, value);
}

void RFDataBuffer::changeBlob(int index, int column, std::string_view bytes) {
    RFRow& row = this->row(index);
    m_store->beginChange(row);
    m_store->ledger.itemIsSet(row, column);
    RFBlobCell& cell = rfMakeBlobCell(row.item(column));
    // Only the first change remembers the stored content: after A, B and C it is still A.
    if (!cell.isChanged) {
        cell.stored = cell.content;
        cell.expected.clear();
    } else if (!cell.expected.empty() && cell.stored) { // a colleague's, in whose place that was shown here
        cell.expected.push_back(rfBlobDigest(cell.stored->read().value_or("")));
    }
    cell.content = RFKeptBytes(bytes);
    cell.isChanged = true;
    row.flags.set(RFRowFlag::modified);
}

void RFDataBuffer::putBlobBack(int index, int column, const RFKeptBytes& before) {
    RFRow& row = this->row(index);
    m_store->beginChange(row);
    m_store->ledger.itemIsSet(row, column);
    RFBlobCell& cell = rfMakeBlobCell(row.item(column));
    cell.content = before;
    // The comparison is by identity, so equal bytes kept separately still count as a change. So
    // does a cell whose stored content is unknown.
    cell.isChanged = cell.stored != before;
    if (!row.isNew())
        forgetIfUnchanged(row);
}

void RFDataBuffer::dropOriginal(int index, int column) {
    RFRow& row = this->row(index);
    if (!row.hasOriginal(column))
        return;
    m_store->releaseItem(row.originals[column - 1], m_store->columns()[column]);
    // The mark means that there is no original, which differs from an original that is null.
    row.originals[column - 1] = RFItem::notKept();
}

void RFDataBuffer::setOriginals(int index, const RFRowVersion& stored) {
    RFRow& row = this->row(index);
    row.flags.set(RFRowFlag::isNew, !stored.exists());
    row.flags.set(RFRowFlag::keyChanged, false);
    // The originals are built anew from the stored version. If it has 1 and "a" and the row has 1
    // and "b", only the second column gets an original, "a", and the row is modified.
    m_store->dropOriginals(row);
    for (int column = 1; column < m_table.count(); column++) {
        if (!stored.exists()) {
            // The row will be inserted again. Another row may have its former number by now.
            row.flags.set(RFRowFlag::modified);
            if (m_table.columns[column].flags.has(RFColumnFlag::identity))
                SetItem(index, column, RFValueView(m_store->columns()[column]));
            continue;
        }
        if (m_table.columns[column].isBlob()) {
            const auto blob = stored.blobs.find(column);
            if (RFBlobCell* cell = rfBlobCell(row.item(column)); cell && blob != stored.blobs.end()) {
                cell->stored = blob->second;
                cell->expected.clear();
                // This too compares identity and not bytes.
                cell->isChanged = !(cell->content == blob->second);
            }
            continue;
        }
        const RFValueView value = stored.values[size_t(column)];
        if (rfIsSameValue(value, item(index, column)))
            continue;
        m_store->setOriginal(row, column, value);
        row.flags.set(RFRowFlag::modified);
        if (m_table.columns[column].flags.has(RFColumnFlag::key))
            row.flags.set(RFRowFlag::keyChanged);
    }
}

void RFDataBuffer::leaveNullsToDatabase(int index) {
    RFRow& row = this->row(index);
    // Blob columns are left out because their items look null while they may point to a cell,
    // which would be lost. For the others, a former value decides the kind of null; without one
    // the null counts as not given.
    for (int column = 1; column < int(m_store->columns().size()); column++)
        if (const RFValueType type = m_store->columns()[size_t(column)]; row.item(column).isNull() && !rfIsBlob(type))
            row.item(column) = rfNullItem(row.hasOriginal(column) ? rfNullKindToldBy(row.original(column).view(type))
                                                                  : RFNullKind::notGiven);
}

void RFDataBuffer::setRowStatus(int index, RFRowStatus status) {
    RFRow& row = this->row(index);
    // Going to notModified ends a change, so none is begun for it.
    if (status != RFRowStatus::notModified)
        m_store->beginChange(row);
    switch (status) {
    case RFRowStatus::notModified: // a new row stays new
        row.flags.set(RFRowFlag::modified, false);
        row.flags.set(RFRowFlag::keyChanged, false);
        m_store->ledger.rowIsSaved(row); // before the original values go, which tell what was written
        m_store->dropOriginals(row);
        break;
    case RFRowStatus::dataModified:
        row.flags.set(RFRowFlag::modified);
        row.flags.set(RFRowFlag::isNew, false);
        break;
    case RFRowStatus::newModified:
        row.flags.set(RFRowFlag::modified);
        [[fallthrough]];
    case RFRowStatus::isNew:
        // A row that is new already keeps its ledger entries, as its identity doesn't change.
        if (!row.isNew()) { // from now on this is another row than the one that others know
            m_store->ledger.rowIsSaved(row);
            m_store->written.forget(row.id);
        }
        row.flags.set(RFRowFlag::isNew);
        row.flags.set(RFRowFlag::keyChanged, false);
        break;
    }
}

void RFDataBuffer::restoreRow(int index) {
    RFRow& row = this->row(index);
    m_store->written.rowChanges(row, *m_store);
    // The values go back before setRowStatus drops the originals. A changed blob whose stored
    // content is unknown can't be put back and stays as it is.
    for (int column = 1; column < m_table.count(); column++) {
        if (row.hasOriginal(column))
            SetItem(index, column, RFValue(item(index, column, true)));
        if (RFBlobCell* cell = blobCellOf(m_table, row, column); cell && cell->isChanged && cell->stored)
            *cell = {.content = *cell->stored};
    }
    setRowStatus(index, RFRowStatus::notModified);
    // Clears the remaining flags too, among them isNew, which setRowStatus leaves alone.
    row.flags = {};
}

void RFDataBuffer::settleRow(int index) {
    RFRow& row = this->row(index);
    if (m_kind == RFBufferKind::deleted) {
        if (row.flags.has(RFRowFlag::written))
            m_store->ledger.deletionIsSaved(row);
        // The rows behind move up by one, which a caller that loops over indexes has to allow for.
        return DestroyRow(index);
    }
    // Has to be worked out before setRowStatus clears the modified flag.
    const bool isSaved = row.isModified() || m_store->written.has(row.id); // and no new row that nobody has filled
    for (int column = 1; isSaved && column < m_table.count(); column++)
        if (RFBlobCell* cell = blobCellOf(m_table, row, column)) {
            cell->isChanged = false;
            const auto& overtaken = m_store->ledger.account(row.id).overtakenBlobs;
            // Content that the ledger holds as later than the saved one takes its place.
            if (const auto later = overtaken.find(column); later != overtaken.end())
                cell->content = later->second;
        }
    setRowStatus(index, RFRowStatus::notModified);
    // A saved row stops being new; an empty new one that wasn't saved stays new.
    row.flags.set(RFRowFlag::isNew, row.isNew() && !isSaved);
}

void RFDataBuffer::setColumnModified(int index, int column, bool isModified) {
    RFRow& row = this->row(index);
    // For a null in a new row, the kind of null tells whether it was given on purpose. Blob items
    // are spared, as their data is the cell pointer.
    if (row.isNew() && row.item(column).isNull() && !rfIsBlob(m_store->columns()[size_t(column)]))
        row.item(column) = rfNullItem(isModified ? RFNullKind::given : RFNullKind::notGiven);
    if (isModified == row.hasOriginal(column))
        return;
    bool isKey = m_table.columns[column].flags.has(RFColumnFlag::key);
    if (isModified) {
        m_store->beginChange(row);
        // The original equals the present value here: its mere presence marks the column as
        // modified.
        m_store->setOriginal(row, column, item(index, column));
        row.flags.set(RFRowFlag::modified);
        if (isKey && !row.isNew())
            row.flags.set(RFRowFlag::keyChanged);
        return;
    }
    dropOriginal(index, column);
    if (isKey)
        row.flags.set(RFRowFlag::keyChanged, false);
    forgetIfUnchanged(row);
}

void RFDataBuffer::forgetIfUnchanged(RFRow& row) {
    // One changed item, blob or not, is enough to keep the row modified.
    if (hasChangedItem(m_table, row))
        return;
    row.flags.set(RFRowFlag::modified, false);
    m_store->dropOriginals(row);
}

int RFDataBuffer::AppendRow(RFRow* row) {
    m_rows->push_back(row);
    return rowCount() - 1;
}

void RFDataBuffer::markDeleted(RFRow& row) const {
    const bool isDeleted = m_kind == RFBufferKind::deleted;
    // Returns early so that a row whose mark is right already doesn't begin a change.
    if (isDeleted == row.flags.has(RFRowFlag::excluded))
        return;
    m_store->beginChange(row);
    row.flags.set(RFRowFlag::excluded, isDeleted);
}

void RFDataBuffer::InsertRowAt(int index, RFRow* row) {
    m_rows->insert(size_t(index), row);
}

RFRow* RFDataBuffer::RemoveRowAt(int index) {
    // The caller gets the row and has to put it into a buffer or have it destroyed.
    RFRow* row = (*m_rows)[index];
    m_rows->erase(size_t(index));
    return row;
}

void RFDataBuffer::DestroyRow(int index) {
    m_store->destroyRow(RemoveRowAt(index));
}

std::vector<RFRow*> RFDataBuffer::removeRows(int first, int end) {
    std::vector<RFRow*> removed;
    // The range excludes end, and the pointers are collected before the erase, after which nothing
    // here would lead to the rows.
    for (int index = first; index < end; index++)
        removed.push_back(&row(index));
    m_rows->erase(size_t(first), size_t(end));
    return removed;
}

void RFDataBuffer::insertRows(int before, const std::vector<RFRow*>& rows) {
    m_rows->insert(size_t(before), rows);
}

void RFDataBuffer::destroyRows(int first, int end) {
    for (RFRow* row : removeRows(first, end))
        m_store->destroyRow(row);
}

void RFDataBuffer::forgetRows(const std::vector<bool>& marked) {
    // Closes the gaps in one pass and keeps the order: A, B, C with B marked becomes A, C. The
    // marked rows aren't destroyed, so something else must hold them. There has to be a mark for
    // each row.
    size_t kept = 0;
    for (size_t i = 0; i < m_rows->size(); i++) {
        if (!marked[i])
            (*m_rows)[kept++] = (*m_rows)[i];
    }
    m_rows->resize(kept);
}

void RFDataBuffer::reorder(const std::vector<int>& order) {
    // order[i] is the old index of the row that comes to place i: {2, 0, 1} turns A, B, C into C,
    // A, B. The copy is needed as places are overwritten before they are read. A repeated index
    // would lose another row.
    RFRowStore::Rows before = *m_rows;
    for (size_t i = 0; i < order.size(); i++)
        (*m_rows)[i] = before[order[i]];
}

int RFDataBuffer::FindRowById(int32_t id, int near) const {
    // Searches outwards, which is quick when the row has hardly moved: from 5 it tries 5, 4, 6, 3.
    // isRow skips the side that has run out, so near may also lie outside the rows.
    for (int before = near - 1, behind = near; before >= 0 || behind < rowCount(); before--, behind++)
        for (const int index : {behind, before})
            if (isRow(index) && row(index).id == id)
                return index;
    return -1;
}

int RFDataBuffer::CountFlaggedRows() const {
    int count = 0;
    for (const RFRow* row : *m_rows)
        count += row->flags.word() != 0;
    return count;
}
