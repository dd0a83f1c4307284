// A retrieve as needed brings the rows that fill the view, and more as the user scrolls. Whoever looks at all rows asks
// for the others first.
#pragma once

struct RFInstance;

// False when some are missing, or the report is gone.
bool rfRetrieveRemainingRows(RFInstance&);
