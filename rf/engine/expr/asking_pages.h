// Rows are laid out when somebody looks at them, or when a host asks for a page number or the total of a page. To be
// called before the expression is evaluated for a host, whose code may run meanwhile.
#pragma once

#include "rf/engine/expr/property.h"

// To be called before the expression is evaluated for a host, whose code may run meanwhile.
void rfLayOutIfAskedForPages(RFInstance& instance, const RFPropertyExpr& expression);
