// Rows that go into a file, or to the host, while a retrieve brings them.
#pragma once

#include "rf/engine/report/above/save_as.h"

#include <functional>

struct RFInstance;

// For the next retrieve of the report. False when the report or a file of this type needs to know all rows.
bool rfPassRowsTo(RFInstance& instance, const RFSaveAsInfo& info);
// The same for a function that is called for each portion, with a report that has these rows. False ends the retrieve.
bool rfPassRowsOn(RFInstance& instance, std::function<bool(RFInstance& rows)> take);
