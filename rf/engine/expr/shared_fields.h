// While the objects of one row are shown or measured, they share the values of the computed fields that they name. In a
// chain of a thousand fields each is evaluated once, not once for every field behind it.
#pragma once

#include "rf/engine/expr/evaluate.h"

#include <string>
#include <unordered_map>

class RFSharedFields {
public:
    RFSharedFields(const RFInstance& instance, int row);
    ~RFSharedFields();
    RFSharedFields(const RFSharedFields&) = delete;

    // The innermost object of this class, if it is for the context's row.
    static RFSharedFields* of(const RFEvalContext& context);
    // To be called after anything that another value may depend on changed, such as by code of the host.
    static void forget();

    using Value = std::variant<std::monostate, RFNumeric, std::u16string, RFDateTime>; // none: a null text
    const Value* find(const RFPropertyExpr& field) const;
    void keep(const RFPropertyExpr& field, Value value);
    // A value is null because fields name each other in a ring. Values computed from it are not kept: they are valid
    // only within the ring.
    void noteRing() { m_hasRing = true; }

private:
    const RFInstance& m_instance;
    const int m_row;
    bool m_hasRing = false;
    std::unordered_map<const RFPropertyExpr*, Value> m_values;
    RFSharedFields* const m_outer;
};
