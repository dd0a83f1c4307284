// The values that a DISTINCT total has seen.
#pragma once

#include "rf/engine/expr/evaluate.h"

#include <string>
#include <unordered_set>

class RFDistinctValues {
public:
    explicit RFDistinctValues(const RFAggregate& total) : m_total(total) {}

    // True when the evaluator's row is the first with its values. A row with a null among them is never a repetition.
    bool add(RFExprEvaluator& evaluator);
    void forget() { m_seen.clear(); }

private:
    const RFAggregate& m_total;
    std::unordered_set<std::string> m_seen;
    std::string m_key; // of the current row
};
