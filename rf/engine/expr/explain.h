// Why an expression does not compile, for people who write definitions.
#pragma once

#include "rf/engine/expr/context.h"

// What the compiler's message leaves out, if anything: ' Nothing is called "totl"; did you mean "total"?'
std::u16string rfExprRemark(RFInstance&, std::u16string_view text);
// A computed field that the expression names, and that has a mistake of its own. Empty without one.
std::u16string_view rfFaultyFieldIn(const RFInstance&, std::u16string_view text);
// Tells the user that a filter or a list of sort keys is refused; the log and the host's reason for the failure have
// the remark as well.
void rfExprRefuse(RFInstance& told, RFInstance& owner, std::u16string_view list, std::u16string_view message);
// The compiler's message with the remark behind it.
std::u16string rfExprExplain(RFInstance&, std::u16string_view attribute, const RFPropertyExpr& uncompiled);
