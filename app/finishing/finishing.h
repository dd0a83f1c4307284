// What the program does to a generated report, by Modify, so that it reads well on paper. A whole style string is laid
// out as it says; the styles that have a word are finished.
#pragma once

#include "app/options.h"
#include "app/report.h"

void finishGenerated(Report& report, const Options& options, const Login& login);
void finishRetrieved(Report& report, const Options& options); // what depends on the rows
