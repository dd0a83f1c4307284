// The three buffers of a report's rows: shown, deleted since the last update, hidden by the filter. Reading an item is
// the hottest thing the engine does: it is inline and copies no text. Rows count from 0, columns from 1.
#pragma once

#include "rf/engine/expr/property.h"
#include "rf/engine/rows/store/shown_rows.h"

class RFColumnTable;
class RFKeptBytes;
struct RFInstance;

class RFDataBuffer {
public:
    RFDataBuffer(RFColumnTable& table, RFBufferKind kind) : m_table(table), m_kind(kind) {}
    RFDataBuffer(const RFDataBuffer&) = delete;

    RFBufferKind GetKind() const { return m_kind; }
    std::u16string_view GetName() const;

    const RFRowStore& store() const { return *m_store; }
    int rowCount() const { return int(m_rows->size()); }
    bool isRow(int row) const { return size_t(row) < m_rows->size(); }
    bool isRowNumber(int number) const { return number >= 1 && number <= rowCount(); } // as hosts count
    RFRow& row(int index) const { return *(*m_rows)[index]; }
    // How this report shows the row.
    RFRowLayout& layout(int index) const { return m_shown->layout(row(index)); }
    RFRowLayout* findLayout(int index) const { return m_shown->findLayout(row(index)); } // none before the first layout
    bool isSelected(int index) const { return m_shown->isSelected(row(index)); }

    // The value of a column in a row, or the one it was retrieved with. Null outside the rows.
    RFValueView item(int row, int column, bool original = false) const {
        const std::vector<RFValueType>& columns = m_store->columns();
        if (!isRow(row) || size_t(column) - 1 >= columns.size() - 1)
            return {};
        const RFRow& r = *(*m_rows)[row];
        return (original ? r.original(column) : r.item(column)).view(columns[column]);
    }

    // Filling the buffer. A value of another type is converted; what does not fit becomes null.
    RFRow& NewRow();                                             // at the end, all items null
    void PutItem(int row, int column, const RFValueView& value); // makes the row when it is the next one
    void SetItem(int row, int column, const RFValueView& value); // the status of the row stays
    // A change by a user or a script: keeps the retrieved value and marks the row as modified.
    void SetItemKeepOriginal(int row, int column, const RFValueView& value);
    // Sets the value that the database gave an item while its row was being saved. The retrieved value stays until the
    // save counts.
    void setItemWhileSaved(int row, int column, const RFValueView& value);
    // A change of a blob by a user or a script. For all other functions the item stays null.
    void changeBlob(int row, int column, std::string_view bytes);
    void putBlobBack(int row, int column, const RFKeptBytes& before); // as it was before such changes
    // Takes what the database has by now as the retrieved values. The items stay, and those that differ count as
    // changed.
    void setOriginals(int row, const RFRowVersion& stored);
    void setRowStatus(int row, RFRowStatus status);
    void restoreRow(int row); // as it was retrieved
    // Marks the nulls of a new row as untouched, so that the database may fill them. Those that have an original value
    // stay as they are.
    void leaveNullsToDatabase(int row);
    // The database has the row as it is now. A deleted one is gone.
    void settleRow(int row);
    // Marks one item as changed or as the retrieved one. Its value stays.
    void setColumnModified(int row, int column, bool isModified);
    void dropOriginal(int row, int column); // the value that is there now counts as retrieved
    void GrowBy(int rows) { m_rows->reserve(m_rows->size() + rows); }

    // Moving rows about. Their ids, values and status go with them.
    int AppendRow(RFRow* row);
    void markDeleted(RFRow& row) const; // when this is the delete buffer; otherwise the mark is removed
    void InsertRowAt(int index, RFRow* row);
    RFRow* RemoveRowAt(int index); // the row lives on
    void DestroyRow(int index);
    std::vector<RFRow*> removeRows(int first, int end); // end: one past the last
    void insertRows(int before, const std::vector<RFRow*>& rows);
    void destroyRows(int first, int end);
    void forgetRows(const std::vector<bool>& marked); // without destroying them: another buffer has them
    void reorder(const std::vector<int>& order);      // `order` has the former index of each row

    int FindRowById(int32_t id, int near = 0) const; // -1 when there is none
    int CountFlaggedRows() const;                    // new, modified, deleted or otherwise marked

private:
    friend class RFColumnTable;

    void forgetIfUnchanged(RFRow& row); // a row whose items are all as they were retrieved is not modified

    RFColumnTable& m_table;
    RFBufferKind m_kind;
    RFShownRows* m_shown = nullptr;
    RFRowStore* m_store = nullptr;
    RFRowStore::Rows* m_rows = nullptr;
};

class RFDeleteBuffer : public RFDataBuffer {
    using RFDataBuffer::RFDataBuffer;
};

class RFFilterBuffer : public RFDataBuffer {
public:
    using RFDataBuffer::RFDataBuffer;

    RFProperty condition;   // rows stay shown when it is true; none: no filter
    bool isChanged = false; // set, but not applied yet
};
