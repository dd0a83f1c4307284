// The report of a --select, and its rows.
#pragma once

#include "login.h"
#include "options.h"
#include "report.h"

Report reportOfSelect(const Options& options, const Login& login);
