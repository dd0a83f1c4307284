// Warns people who write a filter as they would in SQL. Reports read conditions differently in two places, and stored
// definitions rely on that.
#pragma once

#include <string_view>

class RFRowframe;
struct RFInstance;

// Tells the log where the condition, which the rows are filtered by now, gives other rows than SQL would, and how to
// write it.
void rfTellOfSqlHabits(RFRowframe&, std::u16string_view condition);
// The same for the order of "and", "or" and "not" alone, which is known before there are rows.
void rfTellOfSqlOrder(RFInstance&, std::u16string_view condition);
