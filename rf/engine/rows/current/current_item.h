// What people look at and have marked: the current row and column, and the selected rows. Rows count from 1.
#pragma once

#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <functional>

struct RFCurrentItem {
    int row = 0, column = 0;       // 0: none
    const RFGob* object = nullptr; // when several show the column; null stands for any of them

    bool operator==(const RFCurrentItem& other) const {
        return row == other.row && column == other.column && (!object || !other.object || object == other.object);
    }
};

int rfCurrentRow(const RFRowframe&);             // 0 when there is none
int rfCurrentColumn(const RFRowframe&);          // likewise
RFColumnGob* rfCurrentObject(const RFRowframe&); // the object that shows the current item
RFCurrentItem rfCurrentItem(const RFRowframe&);
// The columns that can be seen and edited in a row, in the order of the tab key.
std::vector<const RFColumnGob*> rfOpenColumns(RFRowframe&, int row);
bool rfIsOpenColumn(RFRowframe&, const RFColumnGob&, int row); // whether it is one of them

// What was typed is accepted first, and the host may refuse to leave the row. Column 0 keeps the column. An item that
// is protected or hidden hands on to the next one of its row. 0 also when the host refused; -1 no such row or a text
// that is not accepted, -2 no such column, -3 a report without items to go to, -4 a column that the tab key passes
// over.
int rfSetCurrentItem(RFRowframe&, int row, int column);
// The same for an item that the caller has chosen; column 0 leaves no column current.
int rfGoToItem(RFRowframe&, RFCurrentItem);
// After the tab order changed: the current column is one that the tab key stops at, if there is any.
void rfKeepToTabStops(RFRowframe&);
// After objects were hidden: nobody types into what is out of sight.
void rfLeaveHiddenItem(RFRowframe&);

// After the rows changed, the current item goes where its record stands. The host is not asked, and hears of it by
// rfAnnounceCurrentItem.
void rfFollowRows(RFRowframe&, const RFRowsEvent&);
// Raises the events of a new current item, unless the host has heard of it already.
void rfAnnounceCurrentItem(RFRowframe&, bool isOtherObject = false);
// After the rows were put in order: each report that shows them begins with the first one again, unless its host keeps
// the record that it is at.
void rfGoToTop(RFInstance&);
// Before records are hidden, deleted or replaced. False when a host keeps one of them.
bool rfMayTakeCurrentRows(RFInstance&, const std::function<bool(int row)>& isTaken);

// 0 and below: all rows. Gives 0, -1 for no such row, -5 for a report that has no rows to select.
int rfSelectRow(RFRowframe&, int row, bool isSelected);
int rfNextSelectedRow(const RFRowframe&, int after); // 0 when there is none
int rfIsRowSelected(const RFRowframe&, int row);     // 1, 0, or -1 for no such row
