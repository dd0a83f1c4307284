// What a column of decimals makes of a number that comes from a database, a service or a definition.
#pragma once

#include "runtime/value/decimal.h"

struct RFColumnDef;
struct RFInstance;

// Rounded to the places that the column has. Whoever wrote the definition is told once for each column, because totals
// and products are calculated from what is left.
RFDecimal rfRoundedForColumn(RFInstance&, const RFColumnDef&, const RFDecimal& value);
