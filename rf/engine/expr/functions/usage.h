// How functions are called, for messages and the reference.
#pragma once

#include "rf/engine/expr/functions/operations.h"

#include <string>

// "number, [number]": what may be left out stands in brackets.
std::u16string rfExprOperandsOf(const RFExprOperation&);
// "a number", "a text"
std::u16string_view rfExprWordFor(RFExprType);
