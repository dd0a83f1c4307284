// Databases round in silence what a column has no digits for. These find out before the value is sent.
#pragma once

#include "runtime/database/statement.h"

// The column gives back exactly this value. Of a number of 64 bits, the 15 digits count that it is sure of.
bool ShrDbHoldsExactly(const ShrDbColumn& column, const RFValueView& value);
// Only the text of the number keeps all its digits in this column.
bool ShrDbTakesAsText(const ShrDbColumn& column, const RFValueView& value);

// No half of a surrogate pair stands alone.
bool ShrDbIsWholeText(std::u16string_view text);
