// A report as one page for a browser: to be looked at, since no server stands behind a file.
#pragma once

#include "app/report.h"

// The report stays set up for web pages afterwards. Its pictures are looked for in the folder.
void saveWebPage(Report&, const std::string& file, const std::string& folder);
