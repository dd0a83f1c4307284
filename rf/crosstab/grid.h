// Calculates the keys and cells of a crosstab from its source rows. Expressions may call functions of the host. The
// source is not changed.
#pragma once

#include "rf/crosstab/column_keys.h"
#include "rf/crosstab/lists.h"

class RFCrosstabGrid {
public:
    RFCrosstabGrid(RFInstance& source, const RFCrosstabLists& lists);

    // Finds the groups of columns in the order of their keys. With `isLimited`, only as many as a crosstab can have.
    // They follow `order` first, if there is one.
    void CollectColumnKeys(bool isLimited, const RFProperty& order = nullptr);
    // Call this after `CollectColumnKeys`. It calculates rows and cells. Rows are in the order in which they first
    // occur, group by group.
    void FillRows();

    struct Cell {
        int row, group;
    };

    RFCrosstabKeys keys;
    int keyCount = 0; // of columns, including those beyond the limit
    bool isTruncated() const { return keyCount > int(keys.size()); }
    int rowCount = 0;
    std::vector<RFValue> rowKeys; // row by row, one for each level
    std::vector<Cell> cells;      // only cells with source rows
    std::vector<RFValue> values;  // cell by cell, one for each value
    // A value that is no total, and of several different ones shows the last.
    const RFPropertyExpr* hidesRows = nullptr;

private:
    const RFPropertyExpr* hidingValue(RFExprEvaluator& evaluator, int firstRow, int lastRow) const;

    RFInstance& m_source;
    const RFCrosstabLists& m_lists;
    const int m_sourceRowCount;
    std::vector<int> m_groupOfRow;
};

// The order of keys: nulls first, texts by code unit. -1, 0 or 1.
int rfCrosstabCompareKeys(const RFValueView& a, const RFValueView& b);
