// A record that is found again after its rows have moved, and after they were read anew: then by its key.
#pragma once

#include "rf/engine/rows/store/column_table.h"

#include <utility>
#include <vector>

class RFKnownRecord {
public:
    RFKnownRecord() = default; // none
    RFKnownRecord(const RFColumnTable& table, int row);

    int find(const RFColumnTable& table) const; // its index among the rows that are shown; -1 when it is gone

private:
    uint64_t m_life = 0; // of the row store
    int32_t m_id = 0;
    std::vector<std::pair<int, RFValue>> m_key; // empty for a new row, which no retrieve brings back
};

// Where somebody was before the rows were read anew. They stay there if that record has come again.
struct RFPlaceBefore {
    RFKnownRecord record;
    int column = 0;
    int32_t scrollY = 0;
};
