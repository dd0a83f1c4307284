// Which texts, and which whole reports, are read from the right.
#pragma once

#include <string_view>

struct RFInstance;

// The columns of the report, or the labels before them, begin at the right, and it has letters of such a script. Its
// sheets and windows begin there, too, then.
bool rfRunsFromRight(const RFInstance&);

bool rfHasLettersFromRight(std::u16string_view text); // of Hebrew, Arabic or their kin; digits are none
// Each text has a direction of its own: that of its first letter, whatever stands around it.
bool rfReadsFromRight(std::u16string_view text);
