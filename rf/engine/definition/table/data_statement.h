#pragma once

#include "rf/engine/definition/attributes/contexts.h"

class RFColumnTable;

// Rows that are stored with a definition: `data("a", 1, null "b", 2, 2024-01-31)`. They go into the primary buffer.
bool rfSyntaxParseData(RFCompileContext&);
void rfSyntaxWriteData(RFSyntaxWriter&);
std::u16string rfSyntaxDataInLines(const RFColumnTable&); // a row a line

// `sparse(names="region")`: columns that show repeated values once.
bool rfSyntaxParseSparse(RFCompileContext&);
