// Reads a document of all changes of a report (docs/formats.md). It identifies the sender and each row, so that its
// changes are merged into the rows of another copy of the report, as those of a change blob are. That copy can answer
// in the same way.
#pragma once

#include "rf/json/error_list.h"
#include "rf/json/placing.h"

struct RFInstance;

// Whether the document has the columns of this report, which changes need. With `byPosition`, only types are compared.
bool rfJsonHasColumnsOf(const RFInstance&, const JsonNode& root, bool byPosition);
// Returns the number of rows, or RF_FAILED when some or all changes could not be merged.
int rfJsonTakeChanges(RFInstance&, const JsonNode& root, RFJsonPlacing, RFJsonErrorList&);
// Reports the changed blobs, which are lost when the document is imported like one without identities.
void rfJsonTellLeftOut(const JsonNode& root, RFJsonErrorList&);
