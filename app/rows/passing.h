// Rows that go into a file or to the next program as they come: there may be more than fit into memory.
#pragma once

#include "app/options.h"
#include "app/report.h"

// Whether the call asks for nothing but the rows in a file or for the next program.
bool wantsRowsAlone(const Options&);
// For the retrieve that follows. False when the report needs all of its rows first.
bool passRows(Report&, const Options&);
