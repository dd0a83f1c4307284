// The rows of nested reports: their arguments come from a row of the parent, their connection from the owner.
#pragma once

class RFRowframe;
struct RFInstance;

// For the row of its parent that it shows just now. Throws when the host ends it.
void rfRetrieveChild(RFInstance& child);
// For all rows of a report that have none yet, however deep. False when a select failed.
bool rfRetrieveNestedReports(RFInstance& parent);
// Before the rows are saved, if there is a database to ask: also for the headers and footers of pages to come.
void rfRetrieveNestedReportsToKeep(RFInstance& parent);
// Without a database nobody knows which rows a child has.
bool rfHasDatabase(RFRowframe& report);
// Before a retrieve of the owner: what failed gets another chance, and its message again.
void rfForgetNestedFailures(RFInstance& owner);
