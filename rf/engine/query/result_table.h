// Columns for a result that no definition describes, such as the source of a crosstab.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/statement.h"

#include <span>

// With several tables in the select their names stand before those of the columns. No two names are alike.
std::unique_ptr<RFColumnTable> rfInstanceCreateTableFromResultSet(RFInstance& instance,
                                                                  std::span<const ShrDbColumn> columns, int tableCount);

// Where the database does not say what a column holds, as SQLite for computed ones, its first values decide: numbers
// unless there is a text among them. Unless the statement runs already and keeps its first rows, it must still be
// executed afterwards.
std::vector<ShrDbColumn> rfDescribeByValues(ShrDbStatement& statement, std::span<const ShrDbBind> values);
