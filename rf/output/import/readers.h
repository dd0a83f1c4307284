// One reader for each format; readers.cpp holds their table.
#pragma once

#include "rf/output/import/import_data.h"

std::unique_ptr<RFImportData> rfMakeTextReader(RFImportSettings settings); // tabs or commas, as the flags say
std::unique_ptr<RFImportData> rfMakeDbaseReader(RFImportSettings settings);
std::unique_ptr<RFImportData> rfMakeXmlReader(RFImportSettings settings);
