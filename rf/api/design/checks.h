// What design tools ask about expressions.
#pragma once

#include "rf/engine/expr/context.h"

std::vector<std::u16string> rfFunctionTemplates(int level);
// Empty when the text is a condition that a filter can use; else what is wrong with it.
std::u16string rfFilterProblem(RFInstance&, std::u16string_view text);
