// The report of a --select, and its rows.
#pragma once

#include "app/login.h"
#include "app/options.h"
#include "app/report.h"

// Whether its rows can go into their file, or to the next program, as they come, and be forgotten.
bool wantsRowsAlone(const Options&);
void passSelectedRows(const Options&, const Login&);

Report reportOfSelect(const Options& options, const Login& login);
