// For people who filter as they write selects: conditions of a report are read otherwise in two places, for the sake of
// stored definitions.
#pragma once

#include <string_view>

class RFRowframe;

// Tells the log where the condition, which the rows are filtered by now, gives other rows than SQL would, and how to
// write it.
void rfTellOfSqlHabits(RFRowframe&, std::u16string_view condition);
