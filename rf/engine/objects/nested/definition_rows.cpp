/*
 * Collects the rows stored with a report's definition and writes them into a copy of it. The
 * constructor picks the store and lists its rows; item and copyTo work from that list, so rows
 * added later are not seen.
 */
#include "rf/engine/objects/nested/definition_rows.h"

#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/rows/store/column_table.h"

RFDefinitionRows::RFDefinitionRows(const RFInstance& instance) : m_instance(instance) {
    const RFColumnTable* table = instance.columns.get();
    // Rows kept for a nested child go first. The table's own rows count only while they are marked
    // as the definition's.
    const RFNestedInfo* info = instance.states.find<RFNestedInfo>();
    if (info && info->storedRows)
        m_store = info->storedRows;
    else if (table && table->ownsRows() && table->rows().isOfDefinition())
        m_store = table->sharedRows();
    if (!m_store)
        return;
    for (RFBufferKind kind : {RFBufferKind::primary, RFBufferKind::filtered})
        for (RFRow* row : m_store->rows(kind))
            m_rows.push_back(row);
}

// row must be below count(). A column outside the store gives an empty value.
RFValueView RFDefinitionRows::item(int row, int column) const {
    const std::vector<RFValueType>& types = m_store->columns();
    return size_t(column) < types.size() ? m_rows[size_t(row)]->item(column).view(types[size_t(column)])
                                         : RFValueView();
}

void RFDefinitionRows::copyTo(RFInstance& copy) const {
    if (m_rows.empty())
        return;
    RFColumnTable& target = *copy.columns;
    target.rows().setOfDefinition();
    for (int row = 0; row < count(); ++row) {
        target.primary.NewRow();
        int written = 0;
        for (int column = 1; column < m_instance.columns->count(); ++column) {
            const RFColumnDef& definition = m_instance.columns->columns[size_t(column)];
            // Deleted columns take no number, while blobs take one and stay unset: with column 2
            // deleted and column 3 a blob, column 4 is written to 3.
            if (!definition.isDeleted() && ++written < target.count() && !definition.isBlob())
                target.primary.SetItem(row, written, item(row, column));
        }
    }
}
