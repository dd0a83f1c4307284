// A report as XSL-FO, from which a formatter makes pages. The renderer cuts the pages, objects.h writes what stands on
// them, writer.h holds the document. No formatter is ever started here.
#pragma once

#include "rf/engine/report/above/save_as.h"

// Empty for graphs, composite, OLE and rich-text reports, and for one without a named object.
std::u16string rfXslfoTextOf(const RFRowframe&);
// In UTF-16. Gives the number of rows, or -1.
int rfSaveAsXslfo(RFRowframe&, const RFSaveAsInfo&);
