// Saves the rows of a report as they are stored, in the formats that hold a table.
#pragma once

#include "rf/engine/report/above/save_as.h"

#include <functional>

class RFColumnTable;
class RFGob;
struct RFColumnDef;

// The writer of every type that has one. Gives the number of rows, 1 for xlsx and xlsb, or -1.
int rfSaveRowsAs(RFRowframe& report, const RFSaveAsInfo& info);
// The same for rows that come one portion after the other: as lines, or into a workbook.
bool rfSavePassingRows(RFInstance& instance, const RFColumnTable& rows, const std::function<bool()>& next,
                       const RFSaveAsInfo& info);
// Whether a workbook, with or without computed fields, has for each row what that row alone decides, and no total or
// chart of others.
bool rfHasRowsAloneInWorkbook(RFInstance& instance, bool hasFields);
char16_t rfDecimalPointOf(const RFInstance&); // of the numbers in files

// What the files call a column: as a select of the user's does, else as the database, without its table.
std::u16string rfSavedName(const RFColumnDef&, int number);
// What the report prints over or beside the field of a name: "city_t" belongs to "city". Where several share a name, it
// is the text that begins where the field does.
std::u16string rfPrintedHeading(const RFRowframe& report, const std::u16string& name, const RFGob* field);
