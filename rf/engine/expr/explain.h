// Why an expression does not compile, for people who write definitions.
#pragma once

#include "rf/engine/expr/context.h"

// ' Nothing is called "totl".', or an empty text when the fault is another one.
std::u16string rfExprUnknownName(RFInstance&, std::u16string_view text);
// Logs that for a filter or a list of sort keys that was refused, unless the report is quiet.
void rfExprTellUnknownName(RFInstance&, std::u16string_view list);
// The compiler's message, and that.
std::u16string rfExprExplain(RFInstance&, const RFPropertyExpr& uncompiled);
