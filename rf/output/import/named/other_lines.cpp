#include "rf/output/import/named/other_lines.h"

#include "rf/output/import/named/row_facts.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>

using Kind = RFNamedValue::Kind;

static bool isForTexts(const RFFileField& field) {
    return !field.isBeside && !rfIsNumeric(field.type) && !rfIsDateTime(field.type);
}

static bool isForValues(const RFFileField& field) {
    return !field.isBeside && !isForTexts(field);
}

// A word in the place of a number or a day.
bool RFOtherLines::isMisfit(size_t number, const RFFileField& field) const {
    if (!isForValues(field) || number >= m_rows.values.size() || m_rows.values[number].kind != Kind::text)
        return false;
    const std::u16string_view text = m_rows.trimmed(number);
    const auto first = std::ranges::find_if(text, [](char16_t c) { return ShrIsAlphabetic(c) || ShrIsDigit(c); });
    return first != text.end() && !ShrIsDigit(*first) && !m_items.isCode(field.column, text) &&
           !m_unclear.mayBe(field.type, text) && !(rfIsNumeric(field.type) && shrReadYesOrNo(text) == true);
}

bool RFOtherLines::isHeading() const {
    constexpr size_t kFewest = 2;
    const auto isTag = [](const RFNamedValue& value) { return value.text.empty() || value.text.starts_with(u'#'); };
    std::set<std::u16string_view> words; // "unknown" may stand in several fields of a record
    for (const auto& [number, field] : m_unclear.fields())
        if (const std::u16string_view text = m_rows.trimmed(number); !isForValues(field) || text.empty())
            continue;
        else if (!isMisfit(number, field) || !words.insert(text).second)
            return false;
    return words.size() >= kFewest || (!words.empty() && std::ranges::all_of(m_rows.values, isTag));
}

bool RFOtherLines::isRemark() {
    constexpr size_t kFewestFields = 3; // a record with less may have a name alone
    const auto hasWord = [this](const auto& known) {
        return isForTexts(known.second) && std::ranges::any_of(m_rows.trimmed(known.first), ShrIsAlphabetic);
    };
    const auto hasValue = [this](const auto& known) {
        return isForValues(known.second) && !m_rows.trimmed(known.first).empty() &&
               !isMisfit(known.first, known.second);
    };
    const RFFileFields& fields = m_unclear.fields();
    const bool isNamed = std::ranges::any_of(fields, hasWord), hasValues = std::ranges::any_of(fields, hasValue);
    for (const auto& [number, field] : fields)
        if (const std::u16string_view text = m_rows.trimmed(number);
            !isNamed && !field.answer.isRight && isMisfit(number, field) &&
            (rfNamesSum(text) || (!hasValues && field.answer.parts.empty()))) {
            if (m_misfit.empty())
                m_misfit = m_rows.place() + u" has \"" + ShrOnOneLine(text) + u"\" for " + field.name;
            return true;
        }
    if (m_rows.names.size() < kFewestFields || isLikeRecord(m_rows))
        return false;
    if (!m_remarksFrom)
        m_remarksFrom = findRemarks();
    return m_rows.at().number >= *m_remarksFrom;
}

// It has several values, and one of them is a number or a day where the table has a column for these.
bool RFOtherLines::isLikeRecord(const RFNamedRows& rows) const {
    const auto isFilled = [](const RFNamedValue& value) { return !ShrTrim(value.text).empty(); };
    const auto isForValue = [](const auto& known) { return isForValues(known.second); };
    const auto hasValue = [&](const auto& known) {
        const std::u16string_view text = rows.trimmed(known.first);
        return isForValue(known) && !text.empty() && m_unclear.mayBe(known.second.type, text);
    };
    const RFFileFields& fields = m_unclear.fields();
    return std::ranges::count_if(rows.values, isFilled) > 1 &&
           (std::ranges::none_of(fields, isForValue) || std::ranges::any_of(fields, hasValue));
}

// The line from which on none is like a record, if it stands below a blank one, or if a text is longer than its column:
// the last record may have a name alone.
int64_t RFOtherLines::findRemarks() const {
    std::optional<int64_t> first;
    bool isRemark = false, hasRecords = false;
    m_unclear.readAgain([&](const RFNamedRows& rows) {
        if (isLikeRecord(rows)) {
            first.reset();
            isRemark = false;
            hasRecords = true;
            return;
        }
        first = first.value_or(rows.at().number);
        isRemark |= rows.isBelowBlank;
        for (const auto& [number, field] : m_unclear.fields())
            isRemark |= number < rows.values.size() && isForTexts(field) && rows.values[number].kind == Kind::text &&
                        m_items.isTooLong(field.column, rows.values[number].text);
    });
    return first && hasRecords && isRemark ? *first : INT64_MAX;
}
