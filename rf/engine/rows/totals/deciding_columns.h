#pragma once

#include "rf/engine/expr/node.h"

#include <optional>
#include <span>
#include <vector>

// The columns whose items in a row give expressions their values for it. Nothing when something else takes part: other
// rows, totals, computed fields, the host, or how the row is shown.
std::optional<std::vector<int>> rfDecidingColumns(std::span<const RFExprNode* const> expressions);
