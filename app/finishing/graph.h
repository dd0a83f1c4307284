#pragma once

#include "app/report.h"

#include <string>

// A generated graph shows nothing yet. The first column gives its categories and a second one without numbers its
// series. The last column of numbers is added up; without one the rows are counted. The headings of a report that shows
// the rows themselves name its axes.
void fillGraph(Report& report, const Report& rows, const std::string& title);
