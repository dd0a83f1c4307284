// What names mean in the expressions of a report: its columns, its computed fields, its groups.
#pragma once

#include "rf/engine/expr/context.h"

class RFReportNames final : public RFExprContext {
public:
    using RFExprContext::RFExprContext;

    int columnNumber(std::u16string_view name) const override;
    const RFPropertyExpr* computedField(std::u16string_view name) const override;
    int groupCount() const override;
    bool isGeneratedColumn(int column, int value) const override;
    bool isGeneratedColumn(int column, int value, int level, std::u16string_view text) const override;
};
