#include "rf/engine/rows/current/validation_message.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/instance.h"

RFProperty rfValidationMessageExpression(RFInstance& instance, RFProperty message) {
    // Without a tab, only quotes tell an expression from words that happen to be a column's name.
    if (message && message->isConstant() && message->source.find_first_of(u"'\"") != std::u16string::npos) {
        std::u16string ignored;
        if (auto whole = rfExprCompile(*instance.names, message->source, RFExprKind::text, RFExprForm::whole, ignored))
            message = std::move(whole);
    }
    return message;
}

std::u16string rfValidationMessage(RFInstance& instance, RFProperty message, int row) {
    message = rfValidationMessageExpression(instance, std::move(message));
    return std::u16string(rfInstanceEvalStringProperty(instance, row, message));
}
