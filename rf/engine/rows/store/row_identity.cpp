/*
 * Works out which columns identify a row in the database when it is updated or deleted. The
 * constructor collects the keys, picks a version column and settles how other columns are
 * compared; the methods then apply that choice to one row or to the whole table.
 */
#include "rf/engine/rows/store/row_identity.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/selected_columns.h"
#include "runtime/text/text.h"

bool rfIsWritable(const RFColumnDef& column) {
    return column.isFetched() && column.type != RFValueType::timestamp;
}

// A timestamp column is never a key, even when flagged as one, so keys and version cannot overlap.
bool rfIsKey(const RFColumnDef& column) {
    return column.flags.has(RFColumnFlag::key) && rfIsWritable(column);
}

RFRowIdentity::RFRowIdentity(const RFColumnTable& table) : m_table(table) {
    const RFTable* const definition = table.instance.report ? table.instance.report->table.get() : nullptr;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (rfIsKey(column))
            keys.push_back(number);
        if (!definition || !column.isFetched() || column.type != RFValueType::timestamp)
            continue;
        // The first one, unless a later one names the table that is updated.
        const size_t dot = column.databaseName.find(u'.');
        // With "a.ts" before "orders.ts" and updates going to orders, the second replaces the
        // first. Without a match the first stays.
        if (version == 0 || (dot != column.databaseName.npos &&
                             ShrEqualsIgnoringCase(column.databaseName.substr(0, dot), definition->updateTable)))
            version = number;
    }
    // A version column overrides the definition's updateWhere.
    if (version != 0) // for rows whose version is not known
        m_compared = Compared::updatable;
    else if (definition && definition->updateWhere > 0 && definition->updateWhere <= int16_t(Compared::last))
        m_compared = Compared(definition->updateWhere);
}

bool RFRowIdentity::isFoundBy(const RFRow& row, int column) const {
    if (rfIsKey(m_table.columns[size_t(column)]))
        return true;
    // Once the row's version is known, only keys are needed besides it. Under Compared::changed, a
    // column without an original value is left out because this row never changed it.
    return !knowsVersion(row) && mayBeCompared(column) && (m_compared != Compared::changed || row.hasOriginal(column));
}

bool RFRowIdentity::mayBeCompared(int number) const {
    const RFColumnDef& column = m_table.columns[size_t(number)];
    if (rfIsKey(column) || !rfIsWritable(column) || column.flags.has(RFColumnFlag::notInWhere) ||
        m_compared == Compared::none)
        return false;
    // Looked up on first need and kept, after the cheaper tests have dropped keys and excluded
    // columns.
    if (!m_selected)
        m_selected = &RFSelectedColumns::of(m_table);
    if (m_selected->isComputed(number)) // the table has another value
        return false;
    switch (m_compared) {
    case Compared::none:
        return false;
    case Compared::updatable:
        return column.flags.has(RFColumnFlag::updatable);
    case Compared::changed:
        return true;
    }
    return false;
}

// If columns 2, 3 and 5 may be compared, Compared::changed gives {2}, {3}, {5}, since each row may
// have changed different ones; otherwise they share one list. With no such column the result is
// empty.
std::vector<std::vector<int>> RFRowIdentity::comparedColumns() const {
    if (version != 0)
        return {{version}};
    std::vector<std::vector<int>> lists;
    for (int column = 1; column < m_table.count(); ++column) {
        if (!mayBeCompared(column))
            continue;
        if (m_compared == Compared::changed || lists.empty())
            lists.emplace_back();
        lists.back().push_back(column);
    }
    return lists;
}
