// Rows as text: for people in columns, for other programs with tabs.
#pragma once

#include <string>

class Report;

std::string rowsInColumns(const Report& report);
std::string rowsWithTabs(const Report& report);
