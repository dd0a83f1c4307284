/*
 * Decides whether an expression may be evaluated inside those already running on the same thread.
 * Each evaluation links itself to the one around it and is not allowed when the depths add up to
 * more than 2000, or when the same field already runs with the same row, buffer and only. The
 * destructor unlinks it, so evaluations must end in reverse order.
 */
#include "rf/engine/expr/nesting.h"

namespace {

// Enough for any real report, and less than a thread's stack of 1 MB holds.
constexpr int kMostLevels = 2000;

thread_local const RFNestedEvaluation* innermost = nullptr;

} // namespace

RFNestedEvaluation::RFNestedEvaluation(const RFPropertyExpr& field, const RFEvalContext& context)
    : m_field(field), m_only(context.only), m_row(context.row), m_buffer(context.buffer),
      m_levels((innermost ? innermost->m_levels : 0) + (field.tree ? field.tree->depth : 0)),
      m_isAllowed(m_levels <= kMostLevels), m_outer(innermost) {
    for (const RFNestedEvaluation* outer = m_outer; outer && m_isAllowed; outer = outer->m_outer)
        m_isAllowed = &outer->m_field != &field || outer->m_only != m_only || outer->m_row != m_row ||
                      outer->m_buffer != m_buffer;
    innermost = this;
}

RFNestedEvaluation::~RFNestedEvaluation() {
    innermost = m_outer;
}
