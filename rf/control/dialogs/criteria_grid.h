// A criteria grid is a second report in query mode, with a column for each column of the first one. Those that take
// criteria are shown, with the same lists. The first report then runs the grid's select, into which the criteria are
// merged.
#pragma once

#include "rf/control/dialogs/dialogs.h"

// The values are those of font attributes in definitions.
struct RFCriteriaGridFont {
    std::u16string face = u"Tahoma";
    int height = -8;
    int italic = 0, underline = 0, charset = 0, pitch = 1, family = 2;
};

std::optional<std::u16string> rfCriteriaGridSyntax(const RFInstance& instance, const RFCriteriaQuestion&,
                                                   const RFCriteriaGridFont&);
// Finishes a grid that was compiled from this definition.
void rfCriteriaGridSetup(RFInstance& instance, RFInstance& grid, const RFCriteriaQuestion& = {});
void rfCriteriaGridSaveData(RFInstance& instance, RFInstance& grid);
