// Computes totals over ranges of rows. Rows marked as excluded, repeated values of a DISTINCT total and nulls take no
// part.
#pragma once

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/rows/operations/read_ahead.h"

#include <memory>
#include <span>
#include <vector>

class RFTotal;

struct RFRowRange {
    int first = 0;
    int end = 0; // one past the last
};

// Several totals in one pass: reading the rows takes longer than adding them up.
class RFTotalsPass {
public:
    RFTotalsPass(RFInstance& instance, std::span<const RFAggregate* const> totals);
    ~RFTotalsPass();

    // A list, as long as the range, names the rows in its stead.
    void run(RFRowRange rows, std::span<const int> list = {});
    // Of the last run. Null when there is no value to give.
    RFValue result(size_t total);
    // Of a running sum: the sums up to each row of the last run. A row about to be deleted takes no place, so that they
    // stand right once it is gone.
    std::vector<RFItem> rowValues(size_t total);

private:
    RFExprEvaluator m_evaluator;
    RFReadAhead m_readAhead;
    RFRowRange m_range;
    std::vector<std::unique_ptr<RFTotal>> m_totals;
};
