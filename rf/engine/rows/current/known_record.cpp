/*
 * Finds a remembered row by its id while the row store has the same life, and otherwise by
 * comparing the key values it had at first.
 */
#include "rf/engine/rows/current/known_record.h"

#include "rf/engine/rows/store/row_identity.h"

#include <algorithm>

RFKnownRecord::RFKnownRecord(const RFColumnTable& table, int row) {
    if (!table.primary.isRow(row))
        return;
    m_life = table.rows().life();
    m_id = table.primary.row(row).id;
    if (table.primary.row(row).isNew())
        return;
    for (const int column : RFRowIdentity(table.owner()).keys)
        m_key.emplace_back(column, table.primary.item(row, column, true));
}

int RFKnownRecord::find(const RFColumnTable& table) const {
    const RFDataBuffer& rows = table.primary;
    if (m_life == table.rows().life())
        return rows.FindRowById(m_id);
    const auto isThere = [&](int row) {
        return std::ranges::all_of(m_key, [&](const auto& part) {
            return table.isColumn(part.first) && rfIsSameValue(rows.item(row, part.first, true), part.second);
        });
    };
    // An empty key would match the first row, since all_of is true of no parts. A new record
    // therefore gives -1 here.
    for (int row = 0; !m_key.empty() && row < rows.rowCount(); ++row)
        if (isThere(row))
            return row;
    return -1;
}
