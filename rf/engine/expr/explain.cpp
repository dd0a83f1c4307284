#include "rf/engine/expr/explain.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/sql_text.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Answers like the report, and remembers what it was last asked for in vain.
class WatchedNames final : public RFExprContext {
public:
    explicit WatchedNames(RFInstance& instance) : RFExprContext(instance), m_names(*instance.names) {}

    int columnNumber(std::u16string_view name) const override {
        const int number = m_names.columnNumber(name);
        const auto isIt = [&](const RFRetrievalArgument& argument) {
            return ShrEqualsIgnoringCase(argument.name, name);
        };
        if (number == 0 && !instance.rowframe->FindObjectByName(name) && std::ranges::none_of(arguments(), isIt))
            unknown = name;
        return number;
    }
    const RFPropertyExpr* computedField(std::u16string_view name) const override { return m_names.computedField(name); }
    std::span<const RFRetrievalArgument> arguments() const override { return m_names.arguments(); }
    int groupCount() const override { return m_names.groupCount(); }

    mutable std::u16string unknown;

private:
    const RFExprContext& m_names;
};

} // namespace

std::u16string rfExprUnknownName(RFInstance& instance, std::u16string_view text) {
    WatchedNames names(instance);
    std::u16string message;
    if (!instance.rowframe || rfExprCompile(names, text, RFExprKind::any, RFExprForm::whole, message) ||
        names.unknown.empty())
        return {};
    return u" Nothing is called \"" + names.unknown + u"\".";
}

void rfExprRefuse(RFInstance& told, RFInstance& owner, std::u16string_view list, std::u16string_view message) {
    std::u16string remark;
    for (const std::u16string_view text : ShrSqlSplitList(list))
        if (remark.empty())
            remark = rfExprUnknownName(owner, text);
    const std::u16string reason = std::u16string(message) + remark;
    if (!remark.empty() && !told.isQuiet)
        ShrLog(ShrLogSeverity::error, ShrTrim(remark));
    rfShowMessage(told, message);
    ShrNoteReason(reason);
}

std::u16string rfExprExplain(RFInstance& instance, const RFPropertyExpr& property) {
    const bool isWhole = property.expected == RFExprKind::any || property.expected == RFExprKind::number ||
                         property.expected == RFExprKind::list;
    const size_t tab = isWhole ? std::u16string::npos : property.source.find(u'\t');
    std::u16string message;
    rfExprCompile(*instance.names, property.source, property.expected,
                  isWhole ? RFExprForm::whole : RFExprForm::defaultAndExpression, message);
    if (message.empty() || !message.ends_with(u'.'))
        message += message.empty() ? u"It is no value of this kind." : u".";
    return message + (isWhole || tab != std::u16string::npos
                          ? rfExprUnknownName(instance, property.source.substr(tab + 1))
                          : u"");
}
