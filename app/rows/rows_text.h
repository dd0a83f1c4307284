// Rows as text: for people in columns, for other programs with tabs. Both give the values as they are stored, the same
// in every country: numbers with a point, dates as 2026-01-31.
#pragma once

#include <rowframe.h>

#include <string>

std::string rowsInColumns(RFWindow report, bool hasHeadings);
std::string rowsWithTabs(RFWindow report, bool hasHeadings);
