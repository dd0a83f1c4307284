// Rows come into a report from files, texts, the clipboard and a host's arrays. Results are those of
// include/rowframe/files.h.
#pragma once

#include "include/rowframe/files.h"

#include <string_view>

class RFImportData;
class RFRowframe;
struct RFColumnDef;

// An import fills it: it is neither calculated nor a blob.
bool rfIsImportable(const RFColumnDef&);

std::u16string_view rfImportProblem(int result); // what a result below 0 means
// At the end of an import: nobody can cancel it any more. True when the user or another thread has; its rows are then
// only some of many.
bool rfIsImportCancelled(RFInstance& instance);
// Without a request the user is asked for a file; 0 when there is no answer.
int rfImportFile(RFRowframe& report, RFImportRequest* request);
// Appends what the reader gives, as new and modified rows, and gives their number. Rows before a failure stay.
int rfImportRun(RFRowframe& report, RFImportData& reader);

// typed_rows.cpp. The rows count as retrieved.
int rfLoadTypedRows(RFRowframe& report, const RFTypedRows& rows);
