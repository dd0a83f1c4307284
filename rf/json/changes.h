// A document of all changes of a report (docs/json.md) also says who sends it, and who each row is there. Such changes
// are merged into the rows of another copy as those of a change blob are, and that can answer in the same way.
#pragma once

#include "rf/json/error_list.h"
#include "rf/json/placing.h"

struct RFInstance;

// Only then are the rows of one copy those of the other. By position, names do not count.
bool rfJsonHasColumnsOf(const RFInstance&, const JsonNode& root, bool byPosition);
// Gives the number of rows, or RF_FAILED when some or all could not be taken.
int rfJsonTakeChanges(RFInstance&, const JsonNode& root, RFJsonPlacing, RFJsonErrorList&);
// Where the document is taken as one of any rows.
void rfJsonTellLeftOut(const JsonNode& root, RFJsonErrorList&);
