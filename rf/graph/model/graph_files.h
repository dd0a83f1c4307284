// The data of a chart as a table of series, category and value, with a row for each point: to files and from them.
#pragma once

#include "include/rowframe/files.h"
#include "runtime/export/exporter.h"

#include <string>

class BGRGRAPH;

// In the numbers of ZIV_SaveAs.
struct BGRSaveRequest {
    std::u16string file;
    int format;
    bool withHeadings;
    int encoding;
};

bool zivSaveData(const BGRGRAPH&, const BGRSaveRequest&); // a failure leaves an older file as it was
// As people write it who make a chart in a spreadsheet: a line for each category, and a column for each series. The
// points of a scatter graph stay one below the other.
ShrValueTable zivShownTable(const BGRGRAPH&);
// Gives the number of rows, or a code below 0. The rows before a wrong one stay.
int zivImportData(BGRGRAPH&, RFImportRequest&);
