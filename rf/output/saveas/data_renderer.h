// Saves the rows of a report as they are stored, in the formats that hold a table.
#pragma once

#include "rf/engine/report/above/save_as.h"
#include "runtime/export/exporter.h"

// The exporter's format for a save-as type; nothing for types that hold more than a table. Numbers that name no type
// give text.
std::optional<ShrExportFormat> rfExporterFormat(RFSaveAsFormat format);

// The writer of every type that has one. Gives the number of rows, 1 for xlsx and xlsb, or -1.
int rfSaveRowsAs(RFRowframe& report, const RFSaveAsInfo& info);
