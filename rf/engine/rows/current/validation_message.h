// What a column has to say when it refuses a text.
#pragma once

#include "rf/engine/expr/property.h"

struct RFInstance;

// The column's validationmsg for a row from 0: plain words, or an expression with or without a default before it.
std::u16string rfValidationMessage(RFInstance&, RFProperty message, int row);
// What that evaluates.
RFProperty rfValidationMessageExpression(RFInstance&, RFProperty message);
