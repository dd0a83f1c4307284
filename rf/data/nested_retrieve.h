// The rows of nested reports: their arguments come from a row of the parent, their connection from the owner.
#pragma once

class RFRowframe;
struct RFInstance;

// Retrieves the rows of a nested report for the current row of its parent. Throws RFInvalidObjectException when the
// host ends the report.
void rfRetrieveChild(RFInstance& child);
// Called before a nested report is saved. The row of its parent may have got its key since new rows were entered here:
// these belong to it by that.
void rfFollowParentRow(RFInstance& child);
// Called before a report is saved. Rows that were deleted in the nested reports of its deleted rows go first: databases
// let nobody delete a row to which others belong.
void rfSaveNestedDeletions(RFInstance& parent);
// Then nothing else of the child is saved.
bool rfBelongsToDeletedRow(const RFInstance& child);
// Retrieves the nested reports of all rows that have none yet, at every level. False when a select failed.
bool rfRetrieveNestedReports(RFInstance& parent);
// Called before a report is saved with its rows: also retrieves nested reports of headers and footers that no page has
// shown yet. Does nothing without a database.
void rfRetrieveNestedReportsToKeep(RFInstance& parent);
// Whether the report has a transaction or a complete login.
bool rfHasDatabase(RFRowframe& report);
// Called before a retrieve of the owner, so that nested reports that have failed are retrieved again.
void rfForgetNestedFailures(RFInstance& owner);
