// One reader for each format; readers.cpp holds their table.
#pragma once

#include "rf/output/import/import_data.h"

std::unique_ptr<RFImportData> rfMakeTextReader(RFImportSettings settings); // tabs or commas, as the flags say
std::unique_ptr<RFImportData> rfMakeDbaseReader(RFImportSettings settings);
std::unique_ptr<RFImportData> rfMakeXmlReader(RFImportSettings settings);

// Of CSV. Spreadsheets write semicolons where the comma is the decimal sign: the first line tells.
char16_t rfSeparatorOf(std::u16string_view text, const ShrRegion& region);
