// Brings a report into the state that a browser shows.
#pragma once

class RFRowsAsRead;

#include "rf/output/web/page_context.h"

// The history first, when the page came from another generation of the report; then the changes. All of it, and the
// action, may only do what the page offered; a sealed history may hold anything. Gives 0; -1 when the row of a change
// is gone or somebody else has changed it, -5 for what is refused. All other changes are done, and the reason quotes
// what was typed into those rows. The context's action row becomes the row that its keys find.
int rfReplayContext(RFInstance&, RFActionContext&, RFWebKeyword action);
// The same for the history alone, of a report that had these changes before it read its rows anew. The context follows
// its new rows, by their numbers there.
int rfBringBackOwnChanges(RFInstance&, RFActionContext&, const RFRowsAsRead& before);
