// What the items of a new row hold, as the column's definition says.
#pragma once

#include "rf/engine/rows/store/column_table.h"

// Of a row that a person adds, an empty text is null when the column is edited that way. Imported rows keep it.
enum class RFEmptyInitial { isText, isNullWhenEditedSo };

// A new row at the end of a buffer, with the initial value of every column that is not calculated.
RFRow& rfTableAppendInitialRow(RFColumnTable& table, RFBufferKind buffer,
                               RFEmptyInitial empty = RFEmptyInitial::isNullWhenEditedSo);
