// Where the data of a chart are saved, or come from.
#pragma once

#include "rf/graph/model/graph_files.h"

// Nothing, and an empty name, when the user gives up or nobody is there.
std::optional<BGRSaveRequest> zivSaveGraphDataDialog(bool withHeadings);
std::u16string zivAskImportFile();
