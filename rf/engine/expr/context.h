// What the names in an expression mean while it is compiled.
#pragma once

#include "rf/engine/expr/property.h"

#include <memory>
#include <string>
#include <string_view>

class RFExprContext {
public:
    explicit RFExprContext(RFInstance& instance) : instance(instance) {}

    RFInstance& instance;
};

// How the text of a property is split: the whole text is the expression, or a default stands before a tab.
enum class RFExprForm { whole, defaultAndExpression };

// Null when the text does not compile; the message says why. An empty expression gives null without a message.
std::shared_ptr<RFPropertyExpr> rfExprCompile(RFExprContext& context, std::u16string_view text, RFExprKind expected,
                                              RFExprForm form, std::u16string& message);
