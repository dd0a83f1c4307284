// The criteria of query mode as SQL: cells of a row must all hold, and any of the rows, unless a cell says otherwise.
#pragma once

#include <optional>
#include <string>

class ShrSqlWriter;
struct RFInstance;

// The report's select in SQL, with its arguments by name and its criteria and order merged in. Nothing when a painted
// select does not follow its form, or the database has no safe way to write one of the values.
std::optional<std::u16string> rfSelectWithCriteria(const RFInstance&, const ShrSqlWriter&);
// The same for the report's transaction, in standard SQL when that has not met its database yet. Without a transaction
// the select is given as it is stored. Nothing for other sources.
std::optional<std::u16string> rfCurrentSelect(const RFInstance&);
bool rfHasCriteriaRows(const RFInstance&);
