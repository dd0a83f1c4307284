// What people look at and have marked: the current row and column, and the selected rows. Rows count from 1.
#pragma once

#include "rf/engine/definition/rowframe.h"

int rfCurrentRow(const RFRowframe&);    // 0 when there is none
int rfCurrentColumn(const RFRowframe&); // likewise

// Moves on without asking the host, and tells it when it wants to know.
void rfMoveToRow(RFRowframe&, int row);
// The host may refuse to leave the row. Column 0 keeps to no column. 0 also when the host refused; -1 no such row, -2
// no such column, -3 a report without items to go to, -4 a column that the tab key passes over.
int rfSetCurrentItem(RFRowframe&, int row, int column);

int rfSelectRow(RFRowframe&, int row, bool isSelected); // 0 and below: all rows. Gives 0, or -1 for no such row
int rfNextSelectedRow(const RFRowframe&, int after);    // 0 when there is none
int rfIsRowSelected(const RFRowframe&, int row);        // 1, 0, or -1 for no such row
