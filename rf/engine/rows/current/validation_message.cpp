/*
 * Checks a text against a column's rule and, when the rule refuses it, works out the words to
 * show. rfRuleObjection keeps the text in instance.textBeingChecked while the rule and then the
 * message are evaluated. A constant message may first be compiled into an expression.
 * rfTextForRule settles beforehand which text fits a value; rfRuleObjection does not call it.
 */
#include "rf/engine/rows/current/validation_message.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/number_input.h"

#include <utility>

namespace {

std::optional<RFValue> readByExpressions(std::u16string_view text, RFValueType type, const ShrRegion& region) {
    if (rfIsDateTime(type)) {
        // Only a time is read as such; other moments are read with date and time, and get the
        // column's type afterwards.
        const auto kind = type == RFValueType::time ? ShrDateTimeKind::time : ShrDateTimeKind::dateTime;
        const std::optional<RFDateTime> moment = ShrDateTimeParse(text, kind, region);
        return moment ? std::optional<RFValue>(RFValueView::ofDateTime(*moment, type)) : std::nullopt;
    }
    const std::optional<std::u16string> number = ShrNumberTextStrip(text, region);
    return number ? RFValue::parse(*number, type) : std::nullopt;
}

} // namespace

RFProperty rfValidationMessageExpression(RFInstance& instance, RFProperty message) {
    // Without a tab, only quotes tell an expression from words that happen to be a column's name.
    if (message && message->isConstant() && message->source.find_first_of(u"'\"") != std::u16string::npos) {
        std::u16string ignored;
        // Words with an apostrophe, as in "Don't", come here too. When they don't compile, the
        // error is dropped and they stay a constant.
        if (auto whole = rfExprCompile(*instance.names, message->source, RFExprKind::text, RFExprForm::whole, ignored))
            message = std::move(whole);
    }
    return message;
}

std::u16string rfValidationMessage(RFInstance& instance, RFProperty message, int row) {
    message = rfValidationMessageExpression(instance, std::move(message));
    return std::u16string(rfInstanceEvalStringProperty(instance, row, message));
}

std::u16string rfTextForRule(RFInstance& instance, std::u16string_view text, const RFValueView& value) {
    if (value.isNull() || rfIsText(value.type))
        return std::u16string(text);
    const std::optional<RFValue> read = readByExpressions(text, value.type, instance.formats.region());
    // Values are compared, not characters, so another spelling of the same value stays as typed. A
    // text that can't be read gives way to the value's own.
    return read && rfCompareValues(*read, value) == 0 ? std::u16string(text) : rfInstanceValueDataText(instance, value);
}

std::optional<std::u16string> rfRuleObjection(RFInstance& instance, int row, int column, const std::u16string& text) {
    struct Scope {
        RFInstance& instance;
        const std::u16string* outer;
        ~Scope() { instance.textBeingChecked = outer; }
    };
    const RFColumnDef& definition = instance.columns->columns[size_t(column)];
    const RFProperty rule = definition.validation, message = definition.validationMessage;
    const RFRowPass pass(*instance.columns); // either may call the host
    // The outer pointer comes back on every return, so checks can nest.
    const Scope scope{instance, std::exchange(instance.textBeingChecked, &text)};
    // Any result other than 1 refuses the text.
    if (!rule || rfExprEvalBoolean(*rule, {instance, *instance.columns, row}) == 1)
        return std::nullopt;
    return message ? rfValidationMessage(instance, message, row) : std::u16string();
}
