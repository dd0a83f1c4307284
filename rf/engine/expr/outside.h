// Expressions that come from somebody who only may say how rows are sorted and filtered.
#pragma once

#include "rf/engine/expr/property.h"

// Whether the expression asks for more than the rows: settings, files, the definition or functions of the host.
bool rfExprReachesOutside(const RFProperty&);
