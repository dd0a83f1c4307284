// Makes the definition of a new crosstab: its columns, subtotals, totals and headings.
#pragma once

#include "rf/crosstab/column_keys.h"
#include "rf/crosstab/lists.h"

struct RFCrosstabDef {
    const RFInstance& instance; // gives the select with its arguments, the source names, units and colours
    const RFInstance& source;   // that the lists were compiled for
    const RFCrosstabLists& lists;
    const RFCrosstabKeys* keys = nullptr; // of a static crosstab; a dynamic one gets templates
    // A crosstab whose columns give their look, and in a dynamic one their names, to those that show the same
    // expression. Without one the source's columns give the look.
    const RFInstance* old = nullptr;
};

// Not yet made ready for use. Null when it cannot be made.
std::unique_ptr<RFInstance> rfGenerateCrosstab(const RFCrosstabDef&);
