// How the rows of an OLE object's range reach its control: as a text table, a table in rich text, or cell by cell,
// by what the control says about itself.
#pragma once

#include "rf/hosted/objects/ole.h"

// False when the control refused them.
bool rfOleTransferData(RFInstance&, const RFOleGob&, RFControlContainer&, RFRowRange rows);
// Orders two rows, counted from 0, by the object's groupby list.
int rfOleCompareRows(RFInstance&, const RFOleGob&, int row, int otherRow);
