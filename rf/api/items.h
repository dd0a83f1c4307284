// Items and the values of computed fields, as exports, slots and property paths read and write them.
#pragma once

#include "include/rowframe.h"
#include "rf/engine/rows/store/items.h"

class RFRowframe;

// The most rows that one call can add. A larger number is a mistake and would use up the memory.
inline constexpr int kMostMadeRows = 20'000'000;

// These return an RFItemResult, or RF_UNKNOWN when there is no pointer for the value.
int rfReportGetItem(RFRowframe&, const RFItemPlace&, double* value);
int rfReportGetItem(RFRowframe&, const RFItemPlace&, RFDecimalValue* value);
int rfReportGetItem(RFRowframe&, const RFItemPlace&, RFDateTimeValue* value);
int rfReportGetItemText(RFRowframe&, const RFItemPlace&, char16_t* buffer, int32_t capacity);

// Adds zeros to a decimal, so that it has as many decimals as its column. Other values are returned unchanged.
RFValueView rfWithColumnDecimals(const RFColumnTable&, int column, const RFValueView& value);
RFItemAnswer<RFValue> rfReportItem(RFRowframe&, const RFItemPlace&); // a null is a value here
RFItemAnswer<std::u16string> rfReportItemText(RFRowframe&, const RFItemPlace&);
// As scripts read it: a computed field without its display format, a condition as "true" or "false".
RFItemAnswer<std::u16string> rfReportPlainItemText(RFRowframe&, const RFItemPlace&);
// A text that does not depend on the region. rfReportSetItemFromText can read it.
RFItemAnswer<std::u16string> rfReportExactItemText(RFRowframe&, const RFItemPlace&);
// For a column the same as rfTableGetItemLength. For a computed field the longest text that its expression can have in
// any row.
int rfReportItemLength(RFRowframe&, const RFItemPlace&);
RFItemAnswer<std::u16string> rfReportFormattedItemText(RFRowframe&, const RFItemPlace&); // in the column's format

// Whether a number would change its sign in the column. Columns store the bits of an integer, so a large unsigned
// number would become negative in the database, or the other way round.
bool rfChangesSign(RFValueType column, const RFValueView& value);
int rfReportSetItem(RFRowframe&, const RFItemPlace&, const RFValueView& value);
// RF_UNKNOWN, without any change, when the text is not a value of the column's type. A null pointer sets the item to
// null.
int rfReportSetItemFromText(RFRowframe&, const RFItemPlace&, const char16_t* text);
