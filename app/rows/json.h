// The rows of a report in files of JSON, in UTF-8. They throw with what went wrong.
#pragma once

#include "app/report.h"

// An array of objects.
void saveJson(const Report& report, const std::string& file);

// Has a header, and the status of each row: its identity tells.
bool isDocument(const std::string& file);
// Without names, values go to the columns by position.
void importDocument(Report& report, const std::string& file, bool hasNames);
