#include "rf/engine/rows/changes/known_rows.h"

#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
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

void RFKnownRows::askAgain(RFColumnTable& table) {
    if (m_areRetrieved)
        table.instance.extensions.data.selectKeys(
            *table.instance.report, [&](const StoredValues& valueOf) { m_keys.insert(keyOf(table, valueOf)); });
}

bool RFKnownRows::has(RFColumnTable& table, const StoredValues& valueOf) {
    const size_t wanted = m_areRetrieved ? keyOf(table, valueOf) : 0;
    if (!m_areRetrieved || m_keys.contains(wanted))
        return true;
    if (!m_keys.empty() && m_rowChanges == table.rowChanges)
        return false;
    m_rowChanges = table.rowChanges;
    for (const RFDataBuffer* buffer : table.buffers())
        for (int row = 0; row < buffer->rowCount(); row++)
            if (!buffer->row(row).isNew() && !isClaimed(buffer->row(row)))
                m_keys.insert(keyOf(table, [&](int column) { return buffer->item(row, column, true); }));
    return m_keys.contains(wanted);
}
