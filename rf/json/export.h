// The three kinds of export. Each writes one document, or nothing when there are no rows. Rows and columns count from
// 1. A smaller number means the first one as a start, and the last one as an end.
#pragma once

#include "rf/json/writer.h"

struct RFInstance;

enum class RFJsonForm {
    plain,     // an array of objects with the values
    withHeader // the columns, and each row with its buffer, status and original values
};

struct RFJsonExportRange {
    int buffer = 0;
    int firstRow = 1, lastRow = -1;
    int firstColumn = 1, lastColumn = -1;
    bool onlyChanged = false; // deleted rows always count as changed
};

struct RFJsonExportBuffers {
    bool primary = true, filtered = true, deleted = true;
    bool children = false; // the rows of the drop-down reports
    bool onlyChanged = false;
};

void rfJsonRowExportRow(CJsonSaxGenerator&, RFInstance&, int row, int buffer);
void rfJsonRowExportRange(CJsonSaxGenerator&, RFInstance&, const RFJsonExportRange&, RFJsonForm);
void rfJsonRowExportRangeWithChildren(CJsonSaxGenerator&, RFInstance&, const RFJsonExportBuffers&, RFJsonForm);
