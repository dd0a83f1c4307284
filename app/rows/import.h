// --import: rows from a file, behind those that the report has.
#pragma once

#include <string>

class Report;

struct ImportedRows {
    std::string doubts; // what had to be guessed, a line each: it was said as a warning, too
    std::string sums;   // of each column of amounts, a line each
    std::string known;  // which of them the database has already, and what to do
};
// Throws when a value is refused, and names its place.
ImportedRows importRows(Report& report, const std::string& file, bool hasHeadings, bool asksIfKnown);

// What is refused then is told at the end.
bool isImporting();
