#include "rf/engine/expr/shared_fields.h"

#include <utility>

namespace {
thread_local RFSharedFields* innermost = nullptr;
} // namespace

RFSharedFields::RFSharedFields(const RFInstance& instance, int row)
    : m_instance(instance), m_row(row), m_outer(std::exchange(innermost, this)) {}

RFSharedFields::~RFSharedFields() {
    innermost = m_outer;
}

RFSharedFields* RFSharedFields::of(const RFEvalContext& context) {
    const bool isOfRow = innermost && &innermost->m_instance == &context.instance && innermost->m_row == context.row &&
                         context.buffer == RFBufferKind::primary && !context.only;
    return isOfRow ? innermost : nullptr;
}

void RFSharedFields::forget() {
    for (RFSharedFields* fields = innermost; fields; fields = fields->m_outer)
        fields->m_values.clear();
}

const RFSharedFields::Value* RFSharedFields::find(const RFPropertyExpr& field) const {
    const auto found = m_values.find(&field);
    return found == m_values.end() ? nullptr : &found->second;
}

void RFSharedFields::keep(const RFPropertyExpr& field, Value value) {
    if (!m_hasRing)
        m_values.insert_or_assign(&field, std::move(value));
}
