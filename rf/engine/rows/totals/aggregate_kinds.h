// The kinds of totals, such as SUM and MEDIAN. Each has a class that gets the rows one after the other, and entries in
// the tables at the end of aggregate_kinds.cpp. All other code reads those tables.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/aggregate.h"
#include "rf/engine/rows/totals/distinct.h"

#include <memory>
#include <optional>

class RFTotal {
public:
    explicit RFTotal(const RFAggregate& total);
    virtual ~RFTotal() = default;

    virtual void start() = 0;
    // The evaluator stands on the next row. False when later ones change nothing.
    virtual bool add(RFExprEvaluator& evaluator) = 0;
    virtual RFValue result(RFExprEvaluator& evaluator) = 0;
    virtual bool isOfNothing() const { return false; } // all values were null, and the result is not
    // Kinds that can be added up from stretches of rows: the result of the rows since the start, and a function that
    // adds such a part.
    virtual std::optional<RFTotalPart> part() const { return std::nullopt; }
    virtual void addPart(const RFTotalPart&) {}
    // Of a running sum: called after every row, also after those that were left out for a repeated value.
    virtual void endRow() {}
    virtual std::vector<RFValueView> rowValues(size_t) { return {}; }

    // The value of the argument. Plain columns are read as they stand, and numbers that were calculated are decimals as
    // long as they are exact.
    RFValueView value(RFExprEvaluator& evaluator) const {
        if (m_column)
            return evaluator.context.table.primary.item(evaluator.context.row, m_column);
        return rfIsNumeric(total.argument->type) ? evaluator.numeric(*total.argument).view()
                                                 : evaluator.value(*total.argument);
    }

    const RFAggregate& total;
    std::optional<RFDistinctValues> distinct;

private:
    const int m_column; // 0 when the argument is more than a column
};

struct RFTotalKind {
    using Maker = std::unique_ptr<RFTotal>(const RFAggregate&);
    Maker &ofNumbers, &ofDecimals; // by the type of the total
    bool isRanked = false;         // it has an order and a position
    bool isRunning = false;        // it has another value in each row
};

std::unique_ptr<RFTotal> rfMakeTotal(const RFAggregate& total);
