// Makes the definition of a new crosstab: its columns, subtotals, totals and headings.
#pragma once

#include "rf/crosstab/column_keys.h"
#include "rf/crosstab/lists.h"

struct RFCrosstabDef {
    const RFInstance& instance; // gives the select with its arguments, the source names, units and colours
    const RFInstance& source;   // the lists were compiled for this report
    const RFCrosstabLists& lists;
    const RFCrosstabKeys* keys = nullptr; // of a static crosstab; a dynamic one gets templates
    // An earlier crosstab. New columns get the look, and in a dynamic crosstab the names, of its columns with the same
    // expression. Without it, they get the look of the source's columns.
    const RFInstance* old = nullptr;
};

// Returns a compiled report that is not yet finished, or null when the crosstab cannot be made.
std::unique_ptr<RFInstance> rfGenerateCrosstab(const RFCrosstabDef&);
