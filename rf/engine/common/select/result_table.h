// Columns for a result that no definition describes, such as the source of a crosstab.
#pragma once

#include "rf/engine/common/store/column_table.h"
#include "runtime/database/statement.h"

#include <span>

// With several tables in the select their names stand before those of the columns. No two names are alike.
std::unique_ptr<RFColumnTable> rfInstanceCreateTableFromResultSet(RFInstance& instance,
                                                                  std::span<const ShrDbColumn> columns, int tableCount);
