#include "rf/output/import/named/other_lines.h"

#include "rf/output/import/named/row_facts.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

using Kind = RFNamedValue::Kind;

// A word in the place of a number or a day.
bool RFOtherLines::isMisfit(const Field& field) const {
    if (field.type == RFValueType::none || field.number >= m_rows.values.size() ||
        m_rows.values[field.number].kind != Kind::text)
        return false;
    const std::u16string_view text = textOf(field);
    const auto first = std::ranges::find_if(text, [](char16_t c) { return ShrIsAlphabetic(c) || ShrIsDigit(c); });
    return first != text.end() && !ShrIsDigit(*first) && !m_items.isCode(field.column, text) &&
           !m_unclear.mayBe(field.type, text);
}

bool RFOtherLines::isHeading() const {
    constexpr size_t kFewest = 2;
    const auto isTag = [](const RFNamedValue& value) { return value.text.empty() || value.text.starts_with(u'#'); };
    std::set<std::u16string_view> words; // "unknown" may stand in several fields of a record
    for (const Field& field : m_fields)
        if (field.type == RFValueType::none || textOf(field).empty())
            continue;
        else if (!isMisfit(field) || !words.insert(textOf(field)).second)
            return false;
    return words.size() >= kFewest || (!words.empty() && std::ranges::all_of(m_rows.values, isTag));
}

bool RFOtherLines::isRemark() {
    constexpr size_t kFewestFields = 3; // a record with less may have a name alone
    const auto hasWord = [this](const Field& field) {
        return field.type == RFValueType::none && std::ranges::any_of(textOf(field), ShrIsAlphabetic);
    };
    const auto hasValue = [this](const Field& field) {
        return field.type != RFValueType::none && !textOf(field).empty() && !isMisfit(field);
    };
    const bool isNamed = std::ranges::any_of(m_fields, hasWord), hasValues = std::ranges::any_of(m_fields, hasValue);
    for (const Field& field : m_fields)
        if (!isNamed && !field.isAnswered && isMisfit(field) && (!hasValues || rfNamesSum(textOf(field)))) {
            if (m_misfit.empty())
                m_misfit = m_rows.place() + u" has \"" + ShrOnOneLine(textOf(field)) + u"\" for " + field.name;
            return true;
        }
    const auto isFilled = [](const RFNamedValue& value) { return !ShrTrim(value.text).empty(); };
    const auto alone = std::ranges::find_if(m_rows.values, isFilled);
    const auto field = std::ranges::find(m_fields, size_t(alone - m_rows.values.begin()), &Field::number);
    if (std::ranges::count_if(m_rows.values, isFilled) != 1 || field == m_fields.end() ||
        m_rows.names.size() < kFewestFields)
        return false;
    if (m_longRemark.empty() && alone->kind == Kind::text && m_items.isTooLong(field->column, alone->text))
        m_longRemark = m_rows.place() + u" has " + ShrIntegerText(int64_t(alone->text.size())) + u" characters for " +
                       field->name + u", which takes less";
    return !m_longRemark.empty();
}
