// The report of a --select, and its rows.
#pragma once

#include "app/login.h"
#include "app/options.h"
#include "app/report.h"

// The select alone, not retrieved yet: it has no page.
Report rowsOfSelect(const Options&, const Login&);
// With its rows, and the page that fits them.
Report reportOfSelect(const Options&, const Login&);
