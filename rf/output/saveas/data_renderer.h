// Saves the rows of a report as they are stored, in the formats that hold a table.
#pragma once

#include "rf/engine/report/above/save_as.h"

// The writer of every type that has one. Gives the number of rows, 1 for xlsx and xlsb, or -1.
int rfSaveRowsAs(RFRowframe& report, const RFSaveAsInfo& info);
