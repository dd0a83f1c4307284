// What happens to the rows of a report, and who hears of it.
#pragma once

#include "rf/engine/common/column_table.h"

enum class RFRowsChange {
    replaced, // all of them: retrieved, reset, shared, merged
    ordered,  // sorted, filtered or moved
    inserted,
    deleted,
    itemChanged,
};

struct RFRowsEvent {
    RFRowsChange change = RFRowsChange::replaced;
    int row = -1;   // from 0; -1 when several rows changed
    int column = 0; // of a changed item
};

// To be called after the rows of a report changed. Every report that shows them gets its totals and groups right again
// and is told: RFRowframe::RowsChanged.
void rfInstanceRowsChanged(RFInstance& instance, const RFRowsEvent& event);

// Held while rows are compared, filtered or added up. Host functions in expressions may do anything meanwhile: rows are
// then neither added, removed nor reordered, and texts stay where they are, even if the report goes.
class RFRowPass {
public:
    explicit RFRowPass(RFColumnTable& table);
    ~RFRowPass();
    RFRowPass(const RFRowPass&) = delete;

private:
    std::shared_ptr<RFRowStore> m_rows;
};
