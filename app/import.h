// --import: rows from a file, behind those that the report has.
#pragma once

#include <string>

class Report;

// Throws when a value is refused, and names its place.
void importRows(Report& report, const std::string& file, bool hasHeadings);

// What is refused then is told at the end.
bool isImporting();
