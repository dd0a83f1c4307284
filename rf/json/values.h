// Converts JSON values to the types of columns.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "runtime/json_parser.h"

struct ShrRegion;

// Nothing when the value does not fit the column. Objects and arrays count as null. A text is not copied, and a decimal
// not rounded yet.
std::optional<RFValueView> rfJsonConvertValue(const JsonNode& value, const RFColumnDef& column, const ShrRegion&);

// Nothing when it is no number, or too large.
std::optional<double> rfJsonNumber(const JsonNode& value);

// Whether the text has neither a zero character, at which hosts would cut it, nor half a surrogate pair.
bool rfJsonIsSound(std::u16string_view text);

// An object or array as JSON again.
std::u16string rfJsonText(const JsonNode& container);
