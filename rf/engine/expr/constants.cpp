// Properties that are plain values. Texts that need the expression compiler do not compile here.
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/expr/context.h"

namespace {

// The kinds longInteger and number are parsed, and a text that is no number, such as "abc",
// becomes a null number instead of an error. Other kinds keep the text as it stands.
RFValue constantOf(std::u16string_view text, RFExprKind kind) {
    if (kind == RFExprKind::longInteger || kind == RFExprKind::number)
        return RFValue::parse(text, RFValueType::number).value_or(RFValueView(RFValueType::number));
    return RFValueView::ofText(text);
}

} // namespace

std::shared_ptr<RFPropertyExpr> rfExprCompile(RFExprContext&, std::u16string_view text, RFExprKind expected,
                                              RFExprForm form, std::u16string& message) {
    // A whole expression is refused, and so is a default with an expression behind a tab. What is
    // left is a plain value: "12" for a number kind keeps "12" as its source and gets 12 as its
    // fallback, and no tree is set.
    if (form == RFExprForm::whole || text.find(u'\t') != text.npos) {
        message = u"Expression is not valid.";
        return nullptr;
    }
    auto property = std::make_shared<RFPropertyExpr>(expected);
    property->source = text;
    property->fallback = constantOf(text, expected);
    return property;
}

bool rfExprRecompile(RFExprContext&, RFPropertyExpr&, RFExprForm, std::u16string&) {
    return false;
}

std::shared_ptr<RFPropertyExpr> rfExprMakeColumnReference(RFExprContext& context, int column) {
    auto property = std::make_shared<RFPropertyExpr>(RFExprKind::any);
    // The number indexes the table directly, so it must be a valid one, and the instance must have
    // its columns already.
    property->source = context.instance.columns->columns[column].name;
    return property;
}

int RFExprContext::columnNumber(std::u16string_view name) const {
    return instance.columns ? instance.columns->numberOf(name) : 0;
}

const RFPropertyExpr* RFExprContext::computedField(std::u16string_view) const {
    return nullptr;
}

std::span<const RFRetrievalArgument> RFExprContext::arguments() const {
    return instance.columns->arguments;
}

int RFExprContext::groupCount() const {
    return 0;
}
