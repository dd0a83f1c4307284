// Which texts, and which whole reports, are read from the right.
#pragma once

#include <string_view>

struct RFInstance;

// True when the columns of the report, or the labels before them, begin at the right, and it has text in a
// right-to-left script. Its sheets and windows then begin at the right, too.
bool rfRunsFromRight(const RFInstance&);
// Whether its first column stands at the right in the definition, too. A mirrored tree is only painted so.
bool rfIsDefinedFromRight(const RFInstance&);

// of Hebrew, Arabic and other right-to-left scripts; digits do not count
bool rfHasLettersFromRight(std::u16string_view text);
// Each text has a direction of its own: that of its first letter, whatever stands around it.
bool rfReadsFromRight(std::u16string_view text);
