// Computed fields refer to each other, in rings when somebody changes one, and host functions can ask for any value
// again. A field that is already being evaluated for the same row is null there, and so is one that lies too deep.
#pragma once

#include "rf/engine/expr/evaluate.h"

class RFNestedEvaluation {
public:
    RFNestedEvaluation(const RFPropertyExpr& field, const RFEvalContext& context);
    ~RFNestedEvaluation();
    RFNestedEvaluation(const RFNestedEvaluation&) = delete;

    bool isAllowed() const { return m_isAllowed; }

private:
    const RFPropertyExpr& m_field;
    const RFRow* m_only;
    int m_row;
    RFBufferKind m_buffer;
    int m_levels; // of all trees that are being evaluated
    bool m_isAllowed;
    const RFNestedEvaluation* m_outer;
};
