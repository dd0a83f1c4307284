// What nobody has saved in the reports that stand in a report's rows. A report file brings it.
#pragma once

#include "app/report.h"

int64_t nestedChangeCount(const Report& report);
// Gives what kept the first of the rows from being saved.
std::string saveNestedChanges(const Report& report);
