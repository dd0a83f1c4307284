// Saves what a report shows instead of what it stores: formats, words of code tables, headings and totals, all as text.
#pragma once

#include "rf/engine/report/above/save_as.h"

// Asks the user when file or type is missing. Types that hold a table give 1 or -1, the others are saved as ever; XML
// and numbers that name no type give -3.
int rfSaveShownAs(RFRowframe& report, RFSaveAsInfo info, bool resolvesOnly);

struct RFPlainTextForm {
    std::u16string_view separator, quote, lineEnd; // the separator follows every text, the last of a line too
    bool keepsLineBreaks = false;                  // otherwise each becomes a blank
    ShrEncoding encoding = ShrEncoding::codePage;
};
// 1, or -1 with an older file as it was.
int rfSaveAsPlainText(RFRowframe& report, std::u16string_view file, const RFPlainTextForm&);
