// Rows of a select that go into a file while they come.
#pragma once

#include "rf/engine/report/above/save_as.h"

#include <functional>

struct RFInstance;

// For the next retrieves of the report. False for a type that needs to know all rows, or a page.
bool rfPassRowsTo(RFInstance& select, const RFSaveAsInfo& info);
// Calls the function for each portion, with a report that has these rows. False ends the retrieve.
void rfPassRowsOn(RFInstance& select, std::function<bool(RFInstance& rows)> take);
