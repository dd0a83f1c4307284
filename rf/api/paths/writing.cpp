// Values that are assigned to rows through a path. All of them are checked before the first row changes.
#include "rf/api/items.h"
#include "rf/api/paths/path.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/data_table.h"
#include "rf/engine/rows/operations/being_saved.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <numeric>

using enum RFPathResult;

namespace {

// Turns a value from the host into a flat list of column values, puts them into rows of a buffer
// and then announces the change. rfStorageSetData works out the range and leaves the rest to an
// Assignment, which first reads and then stores. Reading fills the list and may also change the
// columns of the range, and storing relies on both, so it must come after a reading that gave
// done. Values from an array go row by row into the target rows, while a value that is no array is
// repeated in each of them.
bool isSingle(const RFHostValue& value) {
    return !VmIsArray(value) && !VmIsStructure(value);
}

// A null without a type fits text, numeric and date or time columns. Other values, typed nulls
// among them, must match the kind of the column: a text is not taken for a number, but a date and
// a datetime can stand for each other.
bool accepts(RFValueType column, const RFHostValue& value) {
    const auto given = VmType(value.type);
    if (given == VmType::any && VmIsNull(value))
        return column == RFValueType::string || rfIsNumeric(column) || rfIsDateTime(column);
    switch (column) {
    case RFValueType::string:
        return given == VmType::text;
    case RFValueType::datetime:
    case RFValueType::date:
        return given == VmType::date || given == VmType::datetime;
    case RFValueType::time:
        return given == VmType::time;
    default:
        return rfIsNumeric(column) && VmIsNumericType(given);
    }
}

// Keeps references to the path, table and buffer, so it must not outlive the call that made it.
// The table is the owner of the columns, which need not be the table that the path's own instance
// shows.
class Assignment {
public:
    Assignment(const RFPath& path, const RFPathRange& range, size_t indexCount)
        : m_path(path), m_table(path.instance->columns->owner()), m_rows(m_table.buffer(path.buffer())), m_range(range),
          m_indexCount(indexCount) {}

    RFPathResult read(const RFHostValue& value);
    RFPathResult store();

private:
    RFPathResult readItem(const RFHostValue& value, int column);
    RFPathResult readRow(std::span<const RFHostValue> items, RFPathResult whenNested);
    RFPathResult readArray(const RFHostValue& array);
    RFPathResult readFlatRow(const RFHostValue& array);
    std::vector<int> targetRows() const;
    void makeRows(int count);
    void storeItem(int row, int column, const RFValue& value);
    void announce(const std::vector<int>& rows, bool hasNewRows);
    void tellDataTable(const std::vector<int>& rows);

    // Six values in a range of three columns are two rows. This is right only once the columns are
    // final, because readFlatRow can change the width.
    int valueRows() const { return int(m_values.size()) / m_range.width(); }

    const RFPath& m_path;
    RFColumnTable& m_table;
    RFDataBuffer& m_rows;
    RFPathRange m_range;
    const size_t m_indexCount;
    std::vector<RFValue> m_values; // row after row
    // While this is false, m_values holds one row that serves for all target rows.
    bool m_isArray = false;
    // Set when an array is assigned to all data, without indexes or selection. The old rows then
    // go away in store.
    bool m_replacesRows = false;
};

RFPathResult Assignment::readItem(const RFHostValue& value, int column) {
    const RFValueType type = m_table.columns[size_t(column)].type;
    if (type == RFValueType::none) // a destroyed column leaves its number unused
        return m_values.emplace_back(), done;
    // A value has to pass the type check, the sign check and the fitting to the column. A null
    // skips the fitting and takes the type of the column instead.
    const std::optional<RFValueView> view = accepts(type, value) ? VmValueView(value) : std::nullopt;
    std::optional<RFValue> fitting;
    if (view && !rfChangesSign(type, *view))
        fitting = view->isNull() ? RFValue(RFValueView(type)) : m_table.fitToColumn(column, *view);
    if (!fitting)
        return wrongType;
    m_values.push_back(std::move(*fitting));
    return done;
}

// Needs exactly one item for each column of the range. An array in place of an item ends the
// reading with the result that the caller chose, because it means a different mistake in each
// case.
RFPathResult Assignment::readRow(std::span<const RFHostValue> items, RFPathResult whenNested) {
    if (items.size() != size_t(m_range.width()))
        return noColumn;
    int column = m_range.firstColumn;
    for (const RFHostValue& item : items)
        if (const RFPathResult result = VmIsArray(item) ? whenNested : readItem(item, column++); result != done)
            return result;
    return done;
}

// If the indexes name no columns, the bounds of the array do.
RFPathResult Assignment::readFlatRow(const RFHostValue& array) {
    const std::span<const RFHostValue> items = VmValueItems(array);
    // Four indexes already fix the columns. Otherwise an array of 3 items whose first bound is 2
    // means columns 2 to 4. The count of the table includes number 0, so a count of 6 allows
    // columns 1 to 5.
    if (m_indexCount != 4) {
        const int64_t first = array.array->first, last = first + int64_t(items.size()) - 1;
        if (first < 1 || last >= m_table.count())
            return noColumn;
        m_range.firstColumn = int(first);
        m_range.lastColumn = int(last);
    }
    return readRow(items, failed);
}

RFPathResult Assignment::readArray(const RFHostValue& array) {
    const std::span<const RFHostValue> elements = VmValueItems(array);
    if (elements.empty())
        return noRow;
    if (array.array->dimensions > 1)
        return wrongIndexes;
    const bool isData = m_path.has(RFPathFlag::data);
    m_isArray = true;
    // Must be set before the branch below, since a flat array assigned to all data also replaces
    // the rows: they become a single one.
    m_replacesRows = isData && m_indexCount == 0 && !m_path.has(RFPathFlag::selected);
    // The first element decides: if it is a single value, the whole array is one row. An array
    // further on in it then fails in readRow.
    if (isData && isSingle(elements.front()))
        return readFlatRow(array);
    // Elements beyond the range are ignored: 10 elements for rows 2 to 4 give 3 rows.
    const size_t wanted = std::min(elements.size(), size_t(m_range.lastRow - m_range.firstRow + 1));
    m_values.reserve(wanted * size_t(m_range.width()));
    for (const RFHostValue& element : elements.first(wanted)) {
        // An element for data is a whole row. An element for a column is one item, wrapped as a
        // row of width 1.
        const RFPathResult result = isData ? readRow(VmValueItems(element), wrongType) : readRow({&element, 1}, failed);
        if (result != done)
            return result;
    }
    return done;
}

RFPathResult Assignment::read(const RFHostValue& value) {
    if (m_table.rows().isEmpty()) // column types are taken over before the first row
        m_table.columnsChanged();
    if (rfPathIsOneItem(m_path, m_indexCount))
        return readItem(value, m_range.firstColumn);
    if (!rfStorageColumnsReadable(m_table, m_range))
        return failed;
    if (VmIsArray(value))
        return readArray(value);
    // A structure is one row but no array, so its values can be repeated in several selected rows.
    if (VmIsStructure(value))
        return readRow(VmValueItems(value), wrongType);
    // A plain value cannot say how it should spread over columns, so it needs a range of exactly
    // one.
    return m_range.width() == 1 ? readItem(value, m_range.firstColumn) : failed;
}

// The rows that get the values. A value that is no array goes into every selected row, or else into the first row of
// the range.
std::vector<int> Assignment::targetRows() const {
    // Without a selection the rows follow each other from the first of the range: two rows of
    // values from row 3 on go into rows 3 and 4.
    std::vector<int> rows(static_cast<size_t>(valueRows()));
    std::iota(rows.begin(), rows.end(), int(m_range.firstRow));
    if (!m_path.has(RFPathFlag::selected))
        return rows;
    rows = rfPathSelectedRows(m_path, m_range.firstRow);
    // Selected rows after the range are dropped. An array then fills only as many as it has rows
    // for: 3 rows of values go into the first 3 of 5 selected rows. This keeps store from reading
    // past the end of m_values.
    std::erase_if(rows, [&](int row) { return row > m_range.lastRow; });
    if (m_isArray && rows.size() > size_t(valueRows()))
        rows.resize(size_t(valueRows()));
    return rows;
}

// Shown rows that the values do not fill get their initial values.
void Assignment::makeRows(int count) {
    const RFBufferKind kind = m_rows.GetKind();
    // Number 0 is counted but is no column of the range, so a width of one less than the count
    // covers whole rows.
    const bool fillsRows = m_replacesRows || m_range.width() == m_table.count() - 1;
    while (m_rows.rowCount() < count) {
        // With 3 rows in the primary buffer and values for all columns of row 5, rows 3 and 4 get
        // initial values and row 5 is made empty, because the values fill it. Rows in other
        // buffers are made empty.
        const bool isEmpty = kind != RFBufferKind::primary || (fillsRows && m_rows.rowCount() >= m_range.firstRow);
        RFRow& row = isEmpty ? m_rows.NewRow() : rfTableAppendInitialRow(m_table, kind);
        if (isEmpty)
            m_rows.leaveNullsToDatabase(m_rows.rowCount() - 1);
        row.flags.set(RFRowFlag::isNew);
        row.flags.set(RFRowFlag::excluded, m_path.has(RFPathFlag::deleted));
        // A new row is marked as modified here only when the whole contents are replaced.
        row.flags.set(RFRowFlag::modified, m_replacesRows);
    }
}

// Only rows of the primary buffer are marked as modified.
void Assignment::storeItem(int row, int column, const RFValue& value) {
    const bool isOriginal = m_path.has(RFPathFlag::original);
    // The place of a destroyed column is skipped. Its empty value in m_values only keeps the later
    // columns in step.
    if (!m_table.isColumn(column))
        return;
    // Original values are written to the row's own originals if it has them. Otherwise the item
    // itself is set, without keeping an original.
    if (isOriginal && m_rows.row(row).originals)
        m_table.rows().setOriginal(m_rows.row(row), column, value);
    else if (isOriginal || m_rows.GetKind() != RFBufferKind::primary)
        m_rows.SetItem(row, column, value);
    else
        m_rows.SetItemKeepOriginal(row, column, value);
}

// Sends one message that fits the size of the change. Other buffers are not shown and need only
// the notice for hidden rows, and replaced rows need no details.
void Assignment::announce(const std::vector<int>& rows, bool hasNewRows) {
    RFInstance& instance = *m_path.instance;
    RFColumnTable& shown = *instance.columns;
    if (m_rows.GetKind() != RFBufferKind::primary)
        return rfInstanceHiddenRowsChanged(instance);
    if (m_replacesRows)
        return rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
    // The search needs the rows in ascending order. If the current item got a new value, text
    // typed into it is dropped, since it belongs to the old one.
    if (std::ranges::binary_search(rows, shown.currentRow) && shown.currentColumn >= m_range.firstColumn &&
        shown.currentColumn <= m_range.lastColumn)
        shown.typed.reset();
    // Only a change of a single item in an existing row names its row and column. Larger changes
    // are announced without a place.
    if (!hasNewRows && rows.size() == 1 && m_range.width() == 1)
        rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged, rows.front(), m_range.firstColumn});
    else
        rfInstanceRowsChanged(instance, {hasNewRows ? RFRowsChange::inserted : RFRowsChange::itemChanged});
}

// Passes each changed item on to a bound data table, which counts rows from 1. Other buffers and
// original values are not passed on.
void Assignment::tellDataTable(const std::vector<int>& rows) {
    RFInstance& owner = m_path.report().rowOwner().instance;
    const auto* link = owner.states.find<RFDataTableLink>();
    if (!link || !link->isBound || m_path.buffer() != RFBufferKind::primary || m_path.has(RFPathFlag::original))
        return;
    for (const int row : rows)
        for (int column = m_range.firstColumn; column <= m_range.lastColumn; ++column)
            link->itemChanged(owner, row + 1, column);
}

RFPathResult Assignment::store() {
    // A selection makes no rows. With indexes the buffer must reach the last row of the range, so
    // a last row of 6 needs 7 rows. Without indexes the number of value rows counts.
    const int64_t needed = m_path.has(RFPathFlag::selected) ? 0 : m_indexCount > 0 ? m_range.lastRow + 1 : valueRows();
    const bool hasNewRows = m_replacesRows || needed > m_rows.rowCount();
    // The checks from here on come before the first change, because destroyed rows could not be
    // brought back afterwards.
    if (needed - m_rows.rowCount() > kMostMadeRows)
        return noRow;
    if (RFRowsBeingSaved::includes(m_table))
        return failed;
    if (hasNewRows && (m_table.rows().isInPass() || m_path.instance->presentation == RFPresentation::crosstab))
        return failed;
    const std::vector<int> rows = targetRows();
    if (m_replacesRows)
        m_rows.destroyRows(0, m_rows.rowCount());
    makeRows(int(needed));
    for (size_t i = 0; i < rows.size(); ++i) {
        // In an array, row i of the values starts at i times the width: with 3 columns, row 2
        // starts at value 6. A value that is no array starts at 0 for each row.
        const RFValue* value = &m_values[m_isArray ? i * size_t(m_range.width()) : 0];
        for (int column = m_range.firstColumn; column <= m_range.lastColumn; ++column)
            storeItem(rows[i], column, *value++);
    }
    // The change is announced only when all items are stored, so whoever reacts to it finds the
    // finished rows.
    announce(rows, hasNewRows);
    tellDataTable(rows);
    return done;
}

} // namespace

// Any result but done, from the range or from reading, is returned before store has touched a row.
RFPathResult rfStorageSetData(const RFPath& path, RFPathIndexes indexes, const RFHostValue& value) {
    const RFDataRows dataRows(*path.instance);
    RFPathRange range;
    if (const RFPathResult result = rfPathRange(path, indexes, range); result != done)
        return result;
    Assignment assignment(path, range, indexes.size());
    const RFPathResult result = assignment.read(value);
    return result == done ? assignment.store() : result;
}
