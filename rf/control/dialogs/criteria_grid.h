// A criteria grid is a second report, in query mode, with a column for each of a report's; those that take criteria are
// shown, with the lists of their own. Its select, which has the criteria merged in, is what the report then runs.
#pragma once

#include "platform/dialogs/dialog.h"
#include "rf/control/dialogs/dialogs.h"

std::optional<std::u16string> rfCriteriaGridSyntax(const RFInstance& report, const RFCriteriaQuestion&,
                                                   const CVDialogFont& = {u"Tahoma", 8});
// For a grid that was compiled from that and is ready for use.
void rfCriteriaGridSetup(RFInstance& report, RFInstance& grid, const RFCriteriaQuestion& = {});
void rfCriteriaGridSaveData(RFInstance& report, RFInstance& grid);
