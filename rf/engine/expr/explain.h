// Why an expression does not compile, for people who write definitions.
#pragma once

#include "rf/engine/expr/context.h"

// ' Nothing is called "totl".', or an empty text when the fault is another one.
std::u16string rfExprUnknownName(RFInstance&, std::u16string_view text);
// Tells the user that a filter or a list of sort keys is refused; whoever looks closer learns which name is unknown.
void rfExprRefuse(RFInstance& told, RFInstance& owner, std::u16string_view list, std::u16string_view message);
// The compiler's message, and that.
std::u16string rfExprExplain(RFInstance&, const RFPropertyExpr& uncompiled);
