/*
 * Holds the columns of a table by place and by name, merges lists of what is counted, and decides
 * whether two conditions can hold for one row. That decision is cautious: excludes compares only
 * conditions on the same column, and its false means "not proven". Values are compared by type,
 * and texts count as different only if letter case and outer blanks cannot explain it, or if both
 * are different dates.
 */
#include "rf/gen/pages/values/relation.h"

#include "runtime/database/select/sql_text.h"
#include "runtime/text/language.h"
#include "runtime/text/text.h"

namespace {

// As they are written, so that no collation tells them apart.
bool areSame(const RFValue& a, const RFValue& b) {
    return rfIsText(a.type()) ? a.view().text == b.view().text : a.view().decimal == b.view().decimal;
}

// Whether no database takes them for the same: 'A' may be 'a', '1' is '01' to a number, and 'a ' often is 'a'.
bool areDifferent(const RFValue& a, const RFValue& b, bool areTexts) {
    static const ShrCollation letters;
    if (!rfIsText(a.type()))
        return !areSame(a, b);
    const std::u16string first = ShrSqlWithoutQuotes(a.view().text), last = ShrSqlWithoutQuotes(b.view().text);
    if (areTexts)
        return !letters.haveSameLetters(ShrTrim(first), ShrTrim(last));
    const std::optional<RFValue> firstDay = RFValue::parse(first, RFValueType::date),
                                 lastDay = RFValue::parse(last, RFValueType::date);
    return firstDay && lastDay && rfCompareValues(*firstDay, *lastDay) != 0;
}

} // namespace

std::vector<RFCounted> rfTogether(const std::vector<RFCounted>& a, const std::vector<RFCounted>& b) {
    constexpr size_t kMost = 16;
    std::vector<RFCounted> all;
    // set_union needs both lists in order and keeps a common entry once. Beyond 16 entries the
    // list becomes the single entry for unknown: 10 and 8 different ones give one.
    std::ranges::set_union(a, b, std::back_inserter(all));
    return all.size() > kMost ? std::vector{RFCounted()} : all;
}

bool RFRequirement::excludes(const RFRequirement& other) const {
    constexpr std::pair<std::u16string_view, std::u16string_view> kOpposites[] = {
        {u"=", u"<>"}, {u"=", u"!="}, {u"<", u">="}, {u">", u"<="}};
    if (column != other.column || value.type() != other.value.type() || isArgument != other.isArgument)
        return false;
    if (operation == u"=" && other.operation == u"=")
        return !isArgument && areDifferent(value, other.value, isOfTexts);
    // Opposites count only at the same value: "< 5" excludes ">= 5", but "< 5" and "> 7" are not
    // recognised.
    return areSame(value, other.value) && std::ranges::any_of(kOpposites, [&](const auto& pair) {
               return (pair.first == operation && pair.second == other.operation) ||
                      (pair.second == operation && pair.first == other.operation);
           });
}

void RFRelation::add(std::u16string name, RFSelectValue value) {
    // The first of several columns with one name keeps it; later ones are reached only by their
    // place.
    m_places.try_emplace(ShrLower(name), m_columns.size());
    m_columns.push_back({std::move(name), std::move(value)});
}

std::optional<size_t> RFRelation::find(std::u16string_view name) const {
    const auto found = m_places.find(ShrLower(name));
    return found == m_places.end() ? std::nullopt : std::optional(found->second);
}
