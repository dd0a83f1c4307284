#pragma once

#include "app/report.h"

#include <string>

// A generated graph shows nothing yet. The first column gives its categories and a second one without numbers its
// series; without such a one, each column of numbers is a series. Amounts are added up, and of prices and other
// measures the average is drawn; without numbers the rows are counted. The headings of a report that shows the rows
// themselves name its axes.
void fillGraph(Report& report, const Report& rows, const std::string& title);
// Calmer colours than those that the library gives to series.
void colorChart(RFWindow window, const char16_t* name);
