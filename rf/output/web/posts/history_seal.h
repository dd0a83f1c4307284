// A page carries changes that the host made where nobody may edit, and brings them back to a fresh report. A seal tells
// that history from one that somebody else wrote. What people may edit is judged as if it was typed now, seal or not.
#pragma once

#include "rf/output/web/page_context.h"

// "(Seal '...')" for entries that the page shall bring back; nothing when no row changed. The key is HTMLContextKey
// under "DataStore Behavior" in the user's settings, for hosts of several processes; without it each process has its
// own.
std::u16string rfHistorySeal(const RFInstance&, std::u16string_view entries);
// Whether a page of a report with this table sealed the history.
bool rfIsSealed(const RFInstance&, const RFActionContext&);
