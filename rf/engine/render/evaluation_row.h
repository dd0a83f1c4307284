#pragma once

#include "rf/engine/common/instance.h"

// Properties are evaluated for this row while it lives.
class RFEvaluationRow {
public:
    RFEvaluationRow(RFInstance& instance, int row) : m_instance(instance), m_before(instance.evaluationRow) {
        instance.evaluationRow = row;
    }
    ~RFEvaluationRow() { m_instance.evaluationRow = m_before; }
    RFEvaluationRow(const RFEvaluationRow&) = delete;

private:
    RFInstance& m_instance;
    int m_before;
};
