// Saves the rows of a report as they are stored, in the formats that hold a table.
#pragma once

#include "rf/engine/report/above/save_as.h"

struct RFColumnDef;
struct RFInstance;

// The writer of every type that has one. Gives the number of rows, 1 for xlsx and xlsb, or -1.
int rfSaveRowsAs(RFRowframe& report, const RFSaveAsInfo& info);

// What the files call a column: as a select of the user's does, else as the database, without its table.
std::u16string rfSavedName(const RFColumnDef&, int number);
