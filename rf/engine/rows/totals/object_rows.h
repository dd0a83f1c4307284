// The rows that the totals of a graph, a crosstab or an embedded object go over while this lives.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/totals.h"

class RFObjectRows {
public:
    explicit RFObjectRows(RFInstance& instance) : m_instance(instance) {}
    ~RFObjectRows() { moveTo({}); }
    RFObjectRows(const RFObjectRows&) = delete;

    // Wherever they stand. The list must last until the next one, or as long as this.
    void moveTo(std::span<const int> rows) { m_instance.totals->setObjectRows(rows); }

    // What an expression comes to for these rows. Where all that it adds up are nulls there is no value: its sum would
    // say 0 of months that are still to come.
    RFValueView value(RFExprEvaluator& evaluator, const RFExprNode& expression) {
        m_instance.totals->takeObjectAnswers();
        const RFValueView value = evaluator.value(expression);
        const RFTotals::ObjectAnswers answers = m_instance.totals->takeObjectAnswers();
        return answers.hadNothing && !answers.hadValues ? RFValueView() : value;
    }

private:
    RFInstance& m_instance;
};
