// The report of --select.
#pragma once

#include "login.h"
#include "options.h"
#include "report.h"

// What --style says: a word, or a whole style string. The usual one when it says nothing.
std::string styleOf(const Options&);

// A definition for the select, as --style, --group-by and --title ask.
std::string generateDefinition(const Options&, const Login&);
