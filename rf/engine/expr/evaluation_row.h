#pragma once

#include "rf/engine/report/instance.h"

#include <exception>

// Properties are evaluated for this row while it lives.
class RFEvaluationRow {
public:
    RFEvaluationRow(RFInstance& instance, int row) : m_instance(instance), m_before(instance.evaluationRow) {
        instance.evaluationRow = row;
    }
    ~RFEvaluationRow() {
        // A function of the host may have destroyed the report: an exception tells of it.
        if (std::uncaught_exceptions() == 0 || rfInstanceIsAlive(&m_instance))
            m_instance.evaluationRow = m_before;
    }
    RFEvaluationRow(const RFEvaluationRow&) = delete;

private:
    RFInstance& m_instance;
    int m_before;
};
