// A criteria grid is a second report, in query mode, with a column for each of a report's; those that take criteria are
// shown, with the lists of their own. Its select, which has the criteria merged in, is what the report then runs.
#pragma once

#include "rf/control/dialogs/dialogs.h"

// With the numbers that definitions have.
struct RFCriteriaGridFont {
    std::u16string face = u"Tahoma";
    int height = -8;
    int italic = 0, underline = 0, charset = 0, pitch = 1, family = 2;
};

std::optional<std::u16string> rfCriteriaGridSyntax(const RFInstance& instance, const RFCriteriaQuestion&,
                                                   const RFCriteriaGridFont&);
// For a grid that was compiled from that and is ready for use.
void rfCriteriaGridSetup(RFInstance& instance, RFInstance& grid, const RFCriteriaQuestion& = {});
void rfCriteriaGridSaveData(RFInstance& instance, RFInstance& grid);
