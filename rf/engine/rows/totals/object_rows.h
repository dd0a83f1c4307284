// The rows that the totals of a graph, a crosstab or an embedded object go over while this lives.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/totals.h"

// Whether the expression has a total "for crosstab", "for graph" or "for object", which counts in their lists alone.
bool rfHasObjectTotal(const RFExprNode& expression);

class RFObjectRows {
public:
    explicit RFObjectRows(RFInstance& instance) : m_instance(instance) {}
    ~RFObjectRows() { moveTo({}); }
    RFObjectRows(const RFObjectRows&) = delete;

    // The rows may stand anywhere. Their list must last until the next call, or as long as this.
    void moveTo(std::span<const int> rows) { m_instance.totals->setObjectRows(rows); }

    // The value of an expression for these rows. It is null when its totals only had nulls to add up: a sum would be 0
    // for months that are still to come.
    RFValueView value(RFExprEvaluator& evaluator, const RFExprNode& expression) {
        m_instance.totals->takeObjectAnswers();
        const RFValueView value = evaluator.value(expression);
        const RFTotals::ObjectAnswers answers = m_instance.totals->takeObjectAnswers();
        return answers.hadNothing && !answers.hadValues ? RFValueView() : value;
    }

private:
    RFInstance& m_instance;
};
