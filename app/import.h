// --import: rows from a file, behind those that the report has.
#pragma once

#include <cstdint>
#include <string>

class Report;

// Throws when a value is refused, and names its row.
void importRows(Report& report, const std::string& file, bool hasHeadings);

// Takes the arguments of RF_ITEM_REFUSED. False when no import is running.
bool noteRefusedItem(const int64_t* arguments);
