#include "rf/gen/pages/values/relation.h"

#include "runtime/text/folding.h"
#include "runtime/text/text.h"

namespace {

bool areEqual(const RFValue& a, const RFValue& b) {
    return rfIsText(a.type()) ? shrIsSameText(a.view().text, b.view().text) : a.view().decimal == b.view().decimal;
}

} // namespace

std::vector<RFCounted> rfTogether(const std::vector<RFCounted>& a, const std::vector<RFCounted>& b) {
    constexpr size_t kMost = 16;
    std::vector<RFCounted> all;
    std::ranges::set_union(a, b, std::back_inserter(all));
    return all.size() > kMost ? std::vector{RFCounted()} : all;
}

bool RFRequirement::excludes(const RFRequirement& other) const {
    constexpr std::pair<std::u16string_view, std::u16string_view> kOpposites[] = {
        {u"=", u"<>"}, {u"=", u"!="}, {u"<", u">="}, {u">", u"<="}};
    if (column != other.column || value.type() != other.value.type() || isArgument != other.isArgument)
        return false;
    if (operation == u"=" && other.operation == u"=")
        return !isArgument && !areEqual(value, other.value);
    return areEqual(value, other.value) && std::ranges::any_of(kOpposites, [&](const auto& pair) {
               return (pair.first == operation && pair.second == other.operation) ||
                      (pair.second == operation && pair.first == other.operation);
           });
}

void RFRelation::add(std::u16string name, RFSelectValue value) {
    m_places.try_emplace(ShrLower(name), m_columns.size());
    m_columns.push_back({std::move(name), std::move(value)});
}

std::optional<size_t> RFRelation::find(std::u16string_view name) const {
    const auto found = m_places.find(ShrLower(name));
    return found == m_places.end() ? std::nullopt : std::optional(found->second);
}
