/*
 * Sets up an empty property whose expected kind starts as its kind.
 */
#include "rf/engine/expr/property.h"

#include "rf/engine/expr/node.h"

RFPropertyExpr::RFPropertyExpr(RFExprKind kind, RFAxis axis) : kind(kind), expected(kind), axis(axis) {}
RFPropertyExpr::~RFPropertyExpr() = default;
