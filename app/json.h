// The rows of a report in files of JSON, in UTF-8. Both throw with what went wrong.
#pragma once

#include "report.h"

// An array of objects.
void saveJson(const Report& report, const std::string& file);
// Without names, values go to the columns by position.
void importJson(Report& report, const std::string& file, bool hasNames);
