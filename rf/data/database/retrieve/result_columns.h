// How the columns of a result meet those of the report that takes its rows.
#pragma once

#include "runtime/database/statement.h"
#include "runtime/database/transaction.h"

#include <optional>
#include <vector>

class RFColumnTable;
struct RFColumnDef;
struct RFInstance;

// Columns are bound by position, not by name. Further columns of the result are left out, missing ones stay null.
struct RFColumnMatch {
    std::vector<int> targets; // the report's column for each one of the result, 0 for none
    bool isComplete = true;   // nothing is left over on either side
};
// Nothing when a column cannot hold the values of its result column.
std::optional<RFColumnMatch> rfMatchColumns(const RFColumnTable& table, const std::vector<ShrDbColumn>& result,
                                            const ShrDbConnection& connection);
// "select *" gives the columns that the table has today. When they have changed since the report was made, all go by
// their names; without targets, one is gone. Nothing when they are the same.
std::optional<RFColumnMatch> rfMatchChangedTable(const RFColumnTable& table, const std::vector<ShrDbColumn>& result,
                                                 const ShrDbConnection& connection, std::u16string_view select);
bool rfAsksForAllColumns(std::u16string_view select); // by "*"
// Warns once for each report when the column names show that the order of the select is probably wrong.
void rfWarnOfOtherColumns(RFInstance& instance, const std::vector<RFColumnDef>& columns,
                          const std::vector<ShrDbColumn>& result, const RFColumnMatch& match);
// Warns once for each report when the database does not have the table that its changes go to, or has a key for its
// rows that the report does not use.
void rfWarnOfUpdatedTable(RFInstance& instance, const std::vector<ShrDbColumn>& result, CVTransaction& transaction);
bool rfColumnTakes(const RFColumnDef& column, const ShrDbColumn& result, const ShrDbConnection& connection);

// The types in which a statement should return its values.
ShrDbWanted rfWantedFor(const RFColumnDef& column);
std::vector<ShrDbWanted> rfWantedFor(const RFColumnTable& table, const std::vector<int>& columns);

// Columns that the last retrieve took from the table that is updated, under the names that they have there.
struct RFColumnsOfTable {
    std::vector<int> numbers;
};
