// Databases round in silence what a column has no digits for. These find out before the value is sent.
#pragma once

#include "runtime/database/transaction.h"

// A column that is written to. One that nothing is known of is trusted with every value.
struct ShrDbTarget {
    ShrDbType type = ShrDbType::other;
    ShrDbDigits digits = ShrDbDigits::all;
    std::optional<int> scale = {}; // digits that it keeps behind the point, also of seconds
    ShrDbOddity oddity = ShrDbOddity::none;
    bool isNeverNull = false; // has an empty text where there is nothing to say
    bool hasEmptyText = true; // unlike a uuid, or a list
    bool isLoose = false;     // as in ShrDbColumn
};

// One for each of the columns. The names are those of a definition. When the database could not answer, the transaction
// is interrupted.
std::vector<ShrDbTarget> ShrDbDescribeTargets(CVTransaction&, std::u16string_view table,
                                              std::span<const std::u16string_view> columns);

// False for values that every column either keeps or refuses, so that nobody has to ask.
bool ShrDbMayBeRounded(const RFValueView& value);
// The column gives back exactly this value. Of a number of 64 bits, the 15 digits count that it is sure of.
bool ShrDbHoldsExactly(const ShrDbTarget& column, const RFValueView& value);
// Only the text of the number keeps all its digits in this column.
bool ShrDbTakesAsText(const ShrDbTarget& column, const RFValueView& value);

// A double gives back all digits of the number.
bool ShrDbFitsNumber(const RFDecimal& value);

// No half of a surrogate pair stands alone.
bool ShrDbIsWholeText(std::u16string_view text);
