#include "rf/gen/pages/values/relation.h"

#include "runtime/text/text.h"

void RFRelation::add(std::u16string name, RFSelectValue value) {
    m_places.try_emplace(ShrLower(name), m_columns.size());
    m_columns.push_back({std::move(name), std::move(value)});
}

std::optional<size_t> RFRelation::find(std::u16string_view name) const {
    const auto found = m_places.find(ShrLower(name));
    return found == m_places.end() ? std::nullopt : std::optional(found->second);
}
