/*
 * Notes the columns that an expression refers to, so that their items can be fetched ahead.
 */
#include "rf/engine/rows/operations/read_ahead.h"

void RFReadAhead::add(const RFExprNode& tree) {
    const std::vector<RFValueType>& types = m_rows.store().columns();
    for (int column : rfExprCollectReferences(tree).columns) {
        // Only columns that the store has can be fetched.
        if (column > 0 && size_t(column) < types.size())
            m_items.push_back({column, rfIsText(types[column])});
    }
}
