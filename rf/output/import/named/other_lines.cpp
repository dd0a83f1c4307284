/*
 * Tells records from headings, rulers, remarks and sums, by whether the texts of a row suit the
 * columns that its fields fill. Both questions look at the row that the reader stands on, and
 * share one test for a word in the place of a number or a day. Where a single row does not show
 * enough, the file is read again for the line where its records end, and that line is kept for the
 * rows that follow.
 */
#include "rf/output/import/named/other_lines.h"

#include "rf/output/import/named/row_facts.h"
#include "runtime/text/characters.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>

using Kind = RFNamedValue::Kind;

bool RFOtherLines::isForTexts(size_t field) const {
    const int column = m_facts.fields[field].column;
    return column > 0 && !rfIsNumeric(m_items.typeOf(column)) && !rfIsDateTime(m_items.typeOf(column));
}

// A field that no column takes is neither for texts nor for values, so its words are never
// misfits.
bool RFOtherLines::isForValues(size_t field) const {
    return m_facts.fields[field].column > 0 && !isForTexts(field);
}

// A word in the place of a number or a day.
bool RFOtherLines::isMisfit(size_t field) const {
    if (!isForValues(field) || field >= m_rows.values.size() || m_rows.values[field].kind != Kind::text)
        return false;
    const int column = m_facts.fields[field].column;
    const RFValueType type = m_items.typeOf(column);
    const std::u16string_view text = m_rows.trimmed(field);
    // The first letter or digit decides: "12 pcs" is no misfit, nor is "-", which has neither. A
    // word is still a value if it is a code of the column, if the type may read it, or if it is a
    // yes for a number.
    const auto first = std::ranges::find_if(text, [](char16_t c) { return ShrIsAlphabetic(c) || ShrIsDigit(c); });
    return first != text.end() && !ShrIsDigit(*first) && !m_items.isCode(column, text) && !m_values.mayBe(type, text) &&
           !(rfIsNumeric(type) && shrReadYesOrNo(text) == true);
}

// "----+----", or "|---:|:---|"
static bool isRuler(const RFNamedRows& rows) {
    // A single "-" is not enough, as it may stand in a record for no value.
    const auto isLine = [](const RFNamedValue& value) {
        const std::u16string_view text = ShrTrim(value.text);
        return text.size() > 1 && text.find_first_not_of(u"-=+:") == text.npos;
    };
    const auto isBlank = [](const RFNamedValue& value) { return ShrTrim(value.text).empty(); };
    return std::ranges::any_of(rows.values, isLine) &&
           std::ranges::all_of(rows.values, [&](const RFNamedValue& value) { return isBlank(value) || isLine(value); });
}

bool RFOtherLines::isHeading() const {
    if (isRuler(m_rows))
        return true;
    constexpr size_t kFewest = 2;
    std::set<std::u16string_view> words; // "unknown" may stand in several fields of a record
    // A value, a digit or a repeated word in one field for values settles that this is no heading:
    // "Datum;Betrag" gives two words and is one, "unknown;unknown" is not. Blank fields and those
    // for texts are passed over.
    for (size_t field = 0; field < m_facts.fields.size(); ++field)
        if (const std::u16string_view text = m_rows.trimmed(field);
            isForValues(field) && !text.empty() &&
            (!isMisfit(field) || std::ranges::any_of(text, ShrIsDigit) || !words.insert(text).second))
            return false;
    return words.size() >= kFewest;
}

bool RFOtherLines::isRemark() {
    constexpr size_t kFewestFields = 3; // a record with less may have a name alone
    if (m_rows.values.size() == 1 && m_rows.names.size() > 1 && m_rows.trimmed(0).starts_with(u"# "))
        return true;
    // With a name in a field for texts, a misfit alone does not make the row a remark: it may be a
    // record with a mistake.
    bool hasName = false, hasValue = false;
    for (size_t field = 0; field < m_facts.fields.size(); ++field) {
        const std::u16string_view text = m_rows.trimmed(field);
        hasName |= isForTexts(field) && std::ranges::any_of(text, ShrIsAlphabetic);
        hasValue |= isForValues(field) && !text.empty() && !isMisfit(field);
    }
    // A misfit that names a sum is enough, even beside a number. Another word needs a row without
    // any fitting value, and a field for which the select lists no parts.
    for (size_t field = 0; field < m_facts.fields.size() && !hasName; ++field)
        if (const RFSelectAnswer& answer = m_facts.fields[field].answer;
            !answer.isRight && isMisfit(field) &&
            (rfNamesSum(m_rows.trimmed(field)) || (!hasValue && answer.parts.empty()))) {
            if (m_misfit.empty())
                m_misfit = m_rows.place() + u" has \"" + ShrOnOneLine(m_rows.trimmed(field)) + u"\" for " +
                           m_items.nameOf(m_facts.fields[field].column);
            return true;
        }
    if (m_rows.names.size() < kFewestFields || isLikeRecord(m_rows))
        return false;
    // This costs another pass through the file, so it waits for the first row that is unlike a
    // record, and is done once.
    if (!m_remarksFrom)
        m_remarksFrom = findRemarks();
    return m_rows.at().number >= *m_remarksFrom;
}

// It has several values, and one of them is a number or a day where the table has a column for these.
bool RFOtherLines::isLikeRecord(const RFNamedRows& rows) const {
    size_t filled = 0;
    bool mayHaveValues = false, hasValue = false;
    for (size_t field = 0; field < m_facts.fields.size(); ++field) {
        const std::u16string_view text = rows.trimmed(field);
        filled += !text.empty();
        mayHaveValues |= isForValues(field);
        hasValue = hasValue || (isForValues(field) && !text.empty() &&
                                m_values.mayBe(m_items.typeOf(m_facts.fields[field].column), text));
    }
    // Where no column takes numbers or days, two filled fields are enough.
    return filled > 1 && (hasValue || !mayHaveValues);
}

// The line from which on none is like a record. The last ones may have a name alone, so there must be more: several
// values below a blank line, a sentence that is longer than its column, or "(3 rows)" for a number.
int64_t RFOtherLines::findRemarks() const {
    int64_t first = INT64_MAX;
    bool isRemark = false, hasRecords = false;
    m_facts.readAgain([&](const RFNamedRows& rows) {
        if (isLikeRecord(rows)) {
            first = INT64_MAX;
            isRemark = false;
            hasRecords = true;
            return;
        }
        first = std::min(first, rows.at().number);
        const auto isFilled = [](const RFNamedValue& value) { return !ShrTrim(value.text).empty(); };
        const bool isAlone = std::ranges::count_if(rows.values, isFilled) == 1;
        size_t misfits = 0; // a record may have one, by mistake, and is refused
        for (size_t field = 0; field < rows.values.size(); ++field)
            if (const std::u16string_view text = rows.trimmed(field); !text.empty()) {
                const int column = m_facts.fields[field].column;
                // A row with several values that gets here has none that suits its column, so each
                // filled field for values is a misfit.
                misfits += isForValues(field);
                isRemark |=
                    isAlone && (isForValues(field) ? rows.isBelowBlank || !m_values.mayBe(m_items.typeOf(column), text)
                                                   : isForTexts(field) && m_items.isTooLong(column, text));
            }
        isRemark |= !isAlone && rows.isBelowBlank && misfits != 1;
    });
    // Without a record there is no list that could end, and without proof the short rows stay: no
    // line reaches this number.
    return hasRecords && isRemark ? first : INT64_MAX;
}
