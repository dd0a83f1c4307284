// How long the value of an expression may get, told from the expression alone. Hosts make room by it.
#pragma once

#include "rf/engine/expr/node.h"

class RFColumnTable;

// Characters of a text, bytes of any other value; at most 32,000.
int rfExprResultLength(const RFExprNode& tree, const RFColumnTable& table);
// A constant field has no tree: its text is counted.
int rfExprResultLength(const RFPropertyExpr& field, const RFColumnTable& table);
