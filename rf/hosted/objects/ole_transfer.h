// Passes the rows of an OLE object's range to its control: as a text table, as a table in rich text, or cell by cell.
// The class of the control decides which.
#pragma once

#include "rf/hosted/objects/ole.h"

// False when the control refused the rows.
bool rfOleTransferData(RFInstance&, const RFOleGob&, RFControlContainer&, RFRowRange rows);
// Orders two rows, counted from 0, by the object's groupby list.
int rfOleCompareRows(RFInstance&, const RFOleGob&, int row, int otherRow);
