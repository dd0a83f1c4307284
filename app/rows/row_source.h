// Where the rows of a call come from.
#pragma once

#include "app/options.h"
#include "app/report.h"

// True when they must be retrieved, from the database or the report's web service. Otherwise the report has brought
// its rows, an import will, or nobody asks for any. Throws when there are none to be had.
bool mustRetrieve(const Report& report, const Options& options);
