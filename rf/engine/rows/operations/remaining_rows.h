// A retrieve as needed brings the rows that fill the view, and more as the user scrolls. Whoever looks at all rows asks
// for the others first.
#pragma once

#include <string>

struct RFInstance;

// False when some are missing, or the report is gone.
bool rfRetrieveRemainingRows(RFInstance&);

// Who ends a retrieve keeps the rows that had come. Pages say so, for their totals look like those of all. Empty when
// no rows are missing.
std::u16string rfMissingRowsNote(const RFInstance&);
// Before rows go into a file, or on paper: the user is asked whether a part will do, and without one it does not. False
// as well when the report is gone.
bool rfMayWriteRows(RFInstance&);
