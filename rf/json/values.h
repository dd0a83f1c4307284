// What a column makes of a JSON value.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "runtime/json_parser.h"

struct ShrRegion;

// Nothing when the column cannot take it. Objects and arrays count as null. A text stays where it is.
std::optional<RFValueView> rfJsonConvertValue(const JsonNode& value, const RFColumnDef& column, const ShrRegion&);

// Nothing when it is no number, or too large.
std::optional<double> rfJsonNumber(const JsonNode& value);

// Has neither a zero, at which hosts would cut it, nor half a surrogate pair.
bool rfJsonIsSound(std::u16string_view text);
