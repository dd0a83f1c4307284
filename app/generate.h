// The report of --select.
#pragma once

#include "login.h"
#include "options.h"
#include "report.h"

// A definition for the select, as --style, --group-by and --title ask.
std::string generateDefinition(const Options&, const Login&);
