// From source rows to the keys and cells of a crosstab. The source stays as it is; its host functions may run.
#pragma once

#include "rf/crosstab/column_keys.h"
#include "rf/crosstab/lists.h"

class RFCrosstabGrid {
public:
    RFCrosstabGrid(RFInstance& source, const RFCrosstabLists& lists);

    // The groups of columns in the order of their keys; with the limit, as many as fit.
    void CollectColumnKeys(bool isLimited);
    // Then their cells. Rows come in the order in which the groups meet them.
    void FillRows();

    struct Cell {
        int row, group;
    };

    RFCrosstabKeys keys;
    int keyCount = 0; // of columns, with those that there is no room for
    bool isTruncated() const { return keyCount > int(keys.size()); }
    int rowCount = 0;
    std::vector<RFValue> rowKeys; // row by row, one for each level
    std::vector<Cell> cells;      // those that have source rows
    std::vector<RFValue> values;  // cell by cell, one for each value

private:
    RFInstance& m_source;
    const RFCrosstabLists& m_lists;
    const int m_sourceRowCount;
    std::vector<int> m_groupOfRow;
};

// The order of keys: nulls first, texts by code unit. -1, 0 or 1.
int rfCrosstabCompareKeys(const RFValueView& a, const RFValueView& b);
