// The page of all styles that show the columns of a select side by side: as a table or a grid, with groups and their
// totals, or as a tree.
#pragma once

#include "app/report.h"

#include <string>

void layOutRows(Report& report, const std::string& title);
