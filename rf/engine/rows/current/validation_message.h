// What a column has to say when it refuses a text.
#pragma once

#include "rf/engine/expr/property.h"
#include "runtime/value/value.h"

#include <optional>

struct RFInstance;

// The column's validationmsg for a row from 0: plain words, or an expression with or without a default before it.
std::u16string rfValidationMessage(RFInstance&, RFProperty message, int row);
// Asks the column's rule about a text that is to become the value of an item. Nothing when it may; else the column's
// message, which is empty when it has none.
std::optional<std::u16string> rfRuleObjection(RFInstance&, int row, int column, const std::u16string& text);
// What the rule reads of a text that is to become this value: the text, or that of the value where an expression, which
// knows nothing of the column, would read something else. "2.000" may be 2 to it, but not in a column of whole numbers.
std::u16string rfTextForRule(RFInstance&, std::u16string_view text, const RFValueView& value);
// The expression that rfValidationMessage evaluates.
RFProperty rfValidationMessageExpression(RFInstance&, RFProperty message);
