// Who is read from the right: a text, and a whole report.
#pragma once

#include <string_view>

struct RFInstance;

// Its columns, or the labels before them, begin at the right, and there are letters of such a script. Then sheets and
// windows begin there, too.
bool rfRunsFromRight(const RFInstance&);

bool rfHasLettersFromRight(std::u16string_view text); // of Hebrew, Arabic or their kin; digits are none
// As its letters run. In a report that runs from the right, a text in both directions does as well.
bool rfReadsFromRight(const RFInstance&, std::u16string_view text);
