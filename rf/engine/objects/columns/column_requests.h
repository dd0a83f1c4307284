// What hosts and messages ask about columns. Codes below 0 are those of include/rowframe.h.
#pragma once

#include "rf/engine/report/rowframe.h"

inline constexpr int kFirstComputedField = 1001; // lower numbers are those of columns

// The number of a column or computed field, by its name or that of its object. The name is read in any case of letters,
// up to a tab. 0 when there is none.
int rfReportColumnNumber(const RFRowframe&, std::u16string_view name);
const RFComputeGob* rfReportComputedField(const RFRowframe&, int number); // null when there is none

// Modify of one attribute. RF_NO_EXPRESSION when the value is refused.
int rfModifyColumn(RFRowframe&, int column, std::u16string_view attribute, std::u16string_view value);
int rfGetBorderStyle(RFRowframe&, int column);
int rfSetBorderStyle(RFRowframe&, int column, int style);
// 0 takes the column out of the way of the tab key. Gives the place it had, 0 for none.
int rfSetTabOrder(RFRowframe&, int column, int order);
// The number of the current column, or the address of its name; 0 when there is none.
int64_t rfCurrentColumnForHost(const RFRowframe&, bool asName);
