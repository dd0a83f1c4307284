// Running sums in the header and the footer of a page: what one page carries forward is brought forward by the next,
// whatever runs over the end of the page. A row counts where it begins, as in the totals of a page.
#pragma once

#include "rf/engine/expr/property.h"

class RFBand;

struct RFCarriedField {
    RFProperty expression;
    int row;
};
// The field of such a band as it counts there: `row` is the first or the last one that the page shows a part of.
RFCarriedField rfCarriedField(const RFBand&, RFProperty expression, int row);
