// A retrieve as needed brings the rows that fill the view, and more as the user scrolls. Whoever looks at all rows asks
// for the others first.
#pragma once

#include "rf/engine/rows/store/row_store.h"

#include <string>

struct RFInstance;

// Whether the first rows are final before the others have come: nothing sorts or hides them, and nobody shares them.
bool rfRowsStayAsTheyCome(const RFInstance&);
// False when some are missing, or the report is gone.
bool rfRetrieveRemainingRows(RFInstance&);

// Of the rows that were retrieved; for a crosstab, of its source.
RFRowStore::Flaws& rfFlawsOfRows(const RFInstance&);
// Says that rows are missing, or that there are too many, because their retrieve or the filtering after it was ended.
// Pages show this note, for their totals look like those of the right rows. Empty when the rows are what they should
// be.
std::u16string rfMissingRowsNote(const RFInstance&);
// To be called before rows go into a file or on paper. When rows are missing the user is asked whether to go on; a yes
// holds until other rows are retrieved, for some files are written in portions. Where nobody can be asked the answer is
// no. False as well when the report is gone.
bool rfMayWriteRows(RFInstance&);
