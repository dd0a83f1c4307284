// A crosstab's columns are yet to come, one for each key. What it has before are their patterns.
#pragma once

#include "app/report.h"

#include <string>

void layOutCrosstab(Report& report, const std::string& title);
void fitCrosstabToPaper(Report& report); // once it has its rows

// Above whatever stands in the header.
void putTitleAbove(Report& report, const std::string& title);
