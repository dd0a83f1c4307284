// For people who write expressions, in a dialog or a design tool: the functions as they pick them from a list, such as
// "sum( #x for all )", and the check of a filter.
#pragma once

#include <string>
#include <vector>

struct RFInstance;

std::vector<std::u16string> rfFunctionTemplates();
// The templates that hosts expect. Totals run over a group level from 1, -2 a page, -3 a crosstab; else over all rows.
std::vector<std::u16string> rfAgreedFunctionTemplates(int level);
// Empty when the text is a condition that a filter can use; else what is wrong with it.
std::u16string rfFilterProblem(RFInstance&, std::u16string_view text);
// The name in the text that means nothing, if that is what is wrong with it; else empty.
std::u16string_view rfUnknownName(RFInstance&, std::u16string_view text);
