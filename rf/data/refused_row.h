// When an update fails for one row, its user may give up that row's changes to save the others.
#pragma once

#include "rf/engine/report/above/questions.h"

class RFRowframe;

// Restores the row as the database has it now. A row that the database does not have is removed, and a deleted one is
// restored. False, without any change, when the database cannot be read.
bool rfGiveUpChanges(RFRowframe&, const RFRefusedRow&);

// What was changed in the row counts as changed once more, now that its user knows what somebody else has made of it. A
// row that the database does not have any more is entered anew.
void rfInsistOnChanges(RFRowframe&, const RFRefusedRow&);

// The same for all rows in which somebody else was faster, or the other way round: they become what the database has.
// Gives how many there were.
int rfSettleRefusedRows(RFRowframe&, bool keepsOwn);

// Shows a row again that was to be deleted, as it was retrieved.
void rfTakeBackDeletion(RFRowframe&, int32_t id);

// The column that the error message names, or else the first changed one. 0 when that is not shown.
int rfColumnToMend(const RFColumnTable&, const RFRow&, std::u16string_view reason);
