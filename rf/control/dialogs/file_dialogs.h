// What a user is asked when rows are saved or imported. Without one, every question counts as cancelled.
#pragma once

#include "rf/engine/report/above/save_as.h"

// Fills in file, type, headings and encoding.
bool rfSaveRowsAsDialog(RFInstance& instance, RFSaveAsInfo& info);
std::optional<std::u16string> rfImportDialog(RFInstance& instance);
bool rfAskToGoOn(RFInstance& instance, std::u16string_view question);
