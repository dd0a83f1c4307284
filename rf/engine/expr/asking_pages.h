// Rows are laid out only when somebody looks at them. A host that asks for a page number or a page's total does.
#pragma once

#include "rf/engine/expr/property.h"

// To be called before the expression is evaluated for a host, whose code may run meanwhile.
void rfLayOutIfAskedForPages(RFInstance& instance, const RFPropertyExpr& expression);
