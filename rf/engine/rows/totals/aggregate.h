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

// The result of a total for one stretch of rows.
struct RFTotalPart {
    RFValue value = {};
    int count = 0;
    RFValue before = {}; // of a running sum: the sum of all parts before this one
};
using RFTotalParts = std::vector<RFTotalPart>;

// Several totals in one pass: reading the rows takes longer than adding them up.
class RFTotalsPass {
public:
    // Long ranges are added up in stretches of so many rows, so that a change in one of them leaves the others as they
    // are.
    static constexpr int kStretch = 1024;

    RFTotalsPass(RFInstance& instance, std::span<const RFAggregate* const> totals);
    ~RFTotalsPass();

    // A list, as long as the range, names the rows in its stead.
    void run(RFRowRange rows, std::span<const int> list = {});
    // Of the last run. Null when there is no value to give.
    RFValue result(size_t total);
    bool isOfNothing(size_t total) const; // all values were null; only for rows that fit into one stretch
    // Of the last run, stretch by stretch; empty for kinds that need all rows at once.
    RFTotalParts& parts(size_t total) { return m_parts[total]; }
    RFValue addUp(size_t total, RFTotalParts& parts);
    // Of a running sum: the sums up to each row of the last run, from the beginning of the row's stretch. A row that is
    // about to be deleted has no sum, so that the others are in place once it is gone.
    std::vector<RFValueView>& rowValues(size_t total) { return m_rowValues[total]; }

private:
    bool runStretches(int first, int count, std::span<const int> list, int length);
    bool addRows(int first, int begin, int end, std::span<const int> list);

    RFExprEvaluator m_evaluator;
    RFReadAhead m_readAhead;
    RFRowRange m_range;
    std::vector<std::unique_ptr<RFTotal>> m_totals;
    std::vector<RFTotalParts> m_parts;
    std::vector<std::vector<RFValueView>> m_rowValues;
    bool m_hasRunningSum = false, m_hasRowsWithoutPlace = false;
};
