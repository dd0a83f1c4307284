// When an update fails for one row, its user may give up that row's changes to save the others.
#pragma once

#include "rf/engine/report/above/questions.h"

class RFRowframe;

// The row shows what the database holds now; one that it does not have goes, and one that was to be deleted comes back.
// False when the database does not tell: nothing is given up then.
bool rfGiveUpChanges(RFRowframe&, const RFRefusedRow&);

// The column that the reason names, or else the first one that was changed. 0 when none is shown.
int rfColumnToMend(const RFColumnTable&, const RFRow&, std::u16string_view reason);
