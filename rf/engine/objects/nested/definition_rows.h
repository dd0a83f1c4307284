// The rows that came with a report's definition, and are stored with it again.
#pragma once

#include "rf/engine/rows/store/row_store.h"

struct RFInstance;

class RFDefinitionRows {
public:
    // As they are now, those that a filter hides last. None when the report has got other rows since.
    explicit RFDefinitionRows(const RFInstance&);

    int count() const { return int(m_rows.size()); }
    RFValueView item(int row, int column) const;
    // To a copy of the definition, which has no columns but those that are written.
    void copyTo(RFInstance& copy) const;

private:
    const RFInstance& m_instance;
    std::shared_ptr<RFRowStore> m_store;
    RFRowStore::Rows m_rows;
};
