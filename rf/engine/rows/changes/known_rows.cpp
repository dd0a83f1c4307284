/*
 * Answers whether a stored row belongs to this report by a digest of its key values, kept in a map
 * from digest to row id. The map is filled late: has looks there first and lets readKeys go
 * through the buffers only when the digest is missing and rows may have changed since. findGone
 * adds keys that the database knows but the report does not hold.
 */
#include "rf/engine/rows/changes/known_rows.h"

#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/row_record.h"
#include "rf/engine/rows/store/row_identity.h"

#include <algorithm>

size_t RFKnownRows::keyOf(const RFColumnTable& table, const StoredValues& valueOf) {
    const bool hasKey = std::ranges::any_of(table.columns, rfIsKey);
    RF_MI_DATA_BLOB stream;
    for (int column = 1; column < table.count(); column++)
        if (const RFColumnDef& definition = table.columns[size_t(column)];
            rfTravels(definition.type) && (!hasKey || rfIsKey(definition)))
            rfWriteItem(stream, valueOf(column));
    const std::vector<std::byte> bytes = stream.takeBytes();
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

std::vector<bool> RFKnownRows::findGone(RFColumnTable& table, const std::vector<StoredValues>& rows) {
    // These keys get the id 0, and try_emplace leaves the id of a key that is already there.
    return table.instance.extensions.data.findGoneRows(
        *table.instance.report, rows, [&](const StoredValues& valueOf) { m_keys.try_emplace(keyOf(table, valueOf)); });
}

// Rows that have stayed as they were retrieved are read once.
void RFKnownRows::readKeys(RFColumnTable& table) {
    const int32_t unchanged = table.rows().ledger.firstVersion();
    // Row ids of another life say nothing about these rows, so all are read again.
    if (std::exchange(m_life, table.rows().life()) != table.rows().life())
        m_lastRow = 0;
    for (const RFDataBuffer* buffer : table.buffers())
        for (int index = 0; index < buffer->rowCount(); index++)
            if (const RFRow& row = buffer->row(index);
                (row.id > m_lastRow || row.changes != unchanged) && !row.isNew() && !isClaimed(row))
                m_keys[keyOf(table, [&](int column) { return buffer->item(index, column, true); })] = row.id;
    m_lastRow = table.rows().lastId();
    m_rowChanges = table.rowChanges;
}

bool RFKnownRows::has(RFColumnTable& table, const StoredValues& valueOf) {
    const size_t wanted = m_areRetrieved ? keyOf(table, valueOf) : 0;
    if (!m_areRetrieved || m_keys.contains(wanted))
        return true;
    // Without a change since the last reading another pass would find nothing new.
    if (m_life == 0 || m_rowChanges != table.rowChanges)
        readKeys(table);
    return m_keys.contains(wanted);
}

int32_t RFKnownRows::idOf(size_t key) const {
    const auto found = m_keys.find(key);
    return found == m_keys.end() ? 0 : found->second;
}
